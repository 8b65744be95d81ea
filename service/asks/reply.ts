/*
 * Maps what a user said to one of a question's choices, using the same model setting as the
 * reading of orders. The model answers with an index, or null when no choice fits, and
 * readReplyChoice checks that index against the list before returning it.
 */
import { z } from 'zod'
import { type ReplyReading, ReplyRequest } from '../../src/shared/backend/protocol/reply.ts'
import { check, json } from '../http/endpoint.ts'
import type { ModeHandler } from '../http/modes.ts'
import { finished } from '../http/streamed-reply.ts'
import { section } from '../model/blocks.ts'
import { type Model, openModel } from '../model/model.ts'
import { outputFormat, readWith, writeStructured } from '../model/structured.ts'
import { REPLY_PROMPT } from '../prompts/reply.ts'
import { READING_MODEL } from './orders.ts'

const Choice = z.object({ choice: z.int().nullable() }).meta({ title: 'reply' })
const format = outputFormat(Choice)

export async function readReplyChoice(
  model: Model,
  { question, choices, said }: Omit<z.output<typeof ReplyRequest>, 'mode'>,
): Promise<ReplyReading> {
  const { value } = await finished(
    writeStructured(model, {
      system: [REPLY_PROMPT],
      messages: [
        {
          role: 'user',
          content: [
            section('question', question),
            section('choices', Object.fromEntries(choices.entries())),
            section('said', said),
          ],
        },
      ],
      format,
      maxTokens: 200,
      read: readWith(Choice),
    }),
  )
  // The schema admits any whole number, so the range is checked here. The choices Red and Blue are
  // shown as 0 and 1: an answer of 1 is kept, while 2 or -1 becomes null.
  return { choice: value.choice !== null && value.choice in choices ? value.choice : null }
}

/** Reads which of a question's choices the user's words mean. */
export const readReply: ModeHandler = async (body, call, service) =>
  json({
    success: true,
    ...(await readReplyChoice(openModel(call, service, READING_MODEL), check(ReplyRequest, body))),
  })
