/*
 * Asks a fast model what can be learned from a finished ask and returns it as two lists of
 * strings. The request's texts become labelled blocks, and the reply is held to a schema.
 */
import { z } from 'zod'
import { type LearnReply, LearnRequest } from '../../../src/shared/backend/protocol/asks.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { finished } from '../../http/streamed-reply.ts'
import { section, untrusted } from '../../model/blocks.ts'
import { openModel } from '../../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../../model/structured.ts'
import { LEARN_PROMPT } from '../../prompts/learn.ts'

const Lessons = z.object({ facts: z.array(z.string()), rules: z.array(z.string()) }).meta({ title: 'learn' })
const format = outputFormat(Lessons)

/** Proposes facts and standing rules from a finished ask. The application decides which to keep. */
export const POST = signedIn(async (call, service) => {
  const { ask, outputs, known, priorTurn } = readJson(call, LearnRequest)
  // Known facts, the prior turn and outputs are marked as untrusted, unlike the ask, which comes
  // last. A missing prior turn leaves no empty block.
  const content = [
    untrusted('known', known),
    ...(priorTurn ? [untrusted('prior_turn', priorTurn)] : []),
    untrusted('outputs', outputs),
    section('ask', ask),
  ]
  // The writer reports progress as it goes; here it's run to its end and only the final value is
  // used.
  const { value } = await finished(
    writeStructured(openModel(call, service, { tier: 'fast', ignoreUserTier: true, thinking: 'least' }), {
      system: [LEARN_PROMPT],
      messages: [{ role: 'user', content }],
      format,
      maxTokens: 600,
      read: readWith(Lessons),
    }),
  )
  return json(value satisfies LearnReply)
})
