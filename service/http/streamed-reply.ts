import type { StreamLine } from '../../src/shared/backend/protocol/common.ts'
import { type Call, json, type Reply } from './endpoint.ts'
import { Refusal } from './refusal.ts'
import { refusalBody } from './refusal-reply.ts'

/** Yields text while it is written, and returns the finished value. */
export type Writing<Value> = AsyncGenerator<string, Value>

export async function finished<Value>(writing: Writing<Value>): Promise<Value> {
  let next = await writing.next()
  while (!next.done) next = await writing.next()
  return next.value
}

/**
 * Replies with one JSON object or, when the caller accepts "application/x-ndjson", with a line for each piece
 * of text and a final line. A refusal before the first piece becomes the HTTP status, a later one the final line.
 */
export async function streamedReply(call: Call, writing: Writing<object>): Promise<Reply> {
  if (!call.headers.accept?.includes('application/x-ndjson')) return json(await finished(writing))
  const line = (piece: StreamLine) => `${JSON.stringify(piece)}\n`
  let next = await writing.next()
  async function* lines() {
    try {
      for (; !next.done; next = await writing.next()) yield line({ d: next.value })
      yield line({ final: next.value, status: 200 })
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      yield line({ final: refusalBody(error), status: error.status })
    }
  }
  return { headers: { 'content-type': 'application/x-ndjson' }, body: lines() }
}
