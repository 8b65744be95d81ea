/*
 * Turns a user's prompt, and a picture of the screen if there is one, into a rewritten prompt. The
 * system prompt comes with the request, unlike the endpoints that import a fixed one.
 */
import { z } from 'zod'
import { type EnhanceReply, EnhanceRequest } from '../../../src/shared/backend/protocol/enhance.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { finished } from '../../http/streamed-reply.ts'
import { imageFromAddress, textBlock } from '../../model/blocks.ts'
import { openModel } from '../../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../../model/structured.ts'

/**
 * The same schema shapes the model's output and checks it on reading.
 */
const Prompt = z.object({ text: z.string() }).meta({ title: 'enhanced_prompt' })
const format = outputFormat(Prompt)

/** Writes a better prompt for a coding tool. */
export const POST = signedIn(async (call, service) => {
  const { systemPrompt, userPrompt, screenContext } = readJson(call, EnhanceRequest)
  // The picture goes before the text. Without one, the message holds the text block alone.
  const { value } = await finished(
    writeStructured(openModel(call, service, { tier: 'balanced', thinking: 'little' }), {
      system: [systemPrompt],
      messages: [
        {
          role: 'user',
          content: [...(screenContext ? [imageFromAddress(screenContext)] : []), textBlock(userPrompt)],
        },
      ],
      format,
      maxTokens: 3000,
      read: readWith(Prompt),
    }),
  )
  return json(value satisfies EnhanceReply)
})
