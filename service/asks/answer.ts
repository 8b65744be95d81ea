/*
 * Answers an ask with a structured text that is streamed while the model writes it. The request is
 * checked and turned into content blocks, writeStructured passes on the pieces, and the checked
 * value closes the stream as the final reply.
 */
import { z } from 'zod'
import { type AnswerReply, AskRequest } from '../../src/shared/backend/protocol/asks.ts'
import { check } from '../http/endpoint.ts'
import type { ModeHandler } from '../http/modes.ts'
import { streamedReply, type Writing } from '../http/streamed-reply.ts'
import { imageFromAddress, section, textBlock, untrusted } from '../model/blocks.ts'
import { openModel } from '../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../model/structured.ts'
import { ANSWER_PROMPT } from '../prompts/answer.ts'

const Request = AskRequest.extend({
  attached: z
    .object({
      text: z.string().default(''),
      images: z.array(z.string()).default([]),
      pointing: z.string().optional(),
    })
    .optional(),
})

/**
 * Only "answer" must hold more than spaces. The other texts and lists are required but may be
 * empty, so a section without code has an empty "code".
 */
const Answer = z
  .object({
    say: z.string(),
    title: z.string(),
    answer: z.string().trim().min(1),
    sections: z.array(
      z.object({
        heading: z.string(),
        text: z.string(),
        steps: z.array(z.string()),
        code: z.string(),
        language: z.string(),
      }),
    ),
  })
  .meta({ title: 'answer' })
const format = outputFormat(Answer)

/** Answers an ask in words, without tools. */
export const answerAsk: ModeHandler = (body, call, service) => {
  // Every other field of the request stays in "context" and reaches the model as such.
  const { ask, attached, ...context } = check(Request, body)
  const model = openModel(call, service, { tier: 'balanced', thinking: 'little' })
  // The ask comes last, after all the material that it may refer to.
  const content = [
    untrusted('context', { ...context, attached: attached?.text || undefined }),
    ...(attached?.images ?? []).map(imageFromAddress),
    ...(attached?.pointing
      ? [textBlock('The user points at this:'), imageFromAddress(attached.pointing)]
      : []),
    section('ask', ask),
  ]
  async function* answer(): Writing<AnswerReply> {
    const { value } = yield* writeStructured(model, {
      system: [ANSWER_PROMPT],
      messages: [{ role: 'user', content }],
      format,
      maxTokens: 8000,
      read: readWith(Answer),
    })
    return { success: true, ...value }
  }
  // The generator's body starts only when it is read, so check and openModel have already thrown
  // any refusal before a stream begins.
  return streamedReply(call, answer())
}
