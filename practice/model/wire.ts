/** Writes a reply in the format of "/v1/messages", whole or as server-sent events. */
import { randomUUID } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { ModelReply, QueuedReply } from './replies.ts'
import type { MessagesBody } from './request.ts'
import { prefixSignatures, shownThinking } from './rules/thinking.ts'

/**
 * The "u" flag counts whole code points, so no piece ends in the middle of an emoji's surrogate
 * pair.
 */
const PIECE = /[\s\S]{1,48}/gu
const CHARS_PER_TOKEN = 4
/** What thinking takes of a reply's limit. */
const THINKING_TOKENS = 1000

/**
 * A status that is not listed here is sent as "api_error".
 */
const ERROR_TYPES: Record<number, string> = {
  400: 'invalid_request_error',
  401: 'authentication_error',
  404: 'not_found_error',
  429: 'rate_limit_error',
  529: 'overloaded_error',
}

export function sendError(
  response: ServerResponse,
  status: number,
  message: string,
  retryAfterSeconds?: number,
): void {
  response.writeHead(status, {
    'content-type': 'application/json',
    ...(retryAfterSeconds !== undefined && { 'retry-after': String(retryAfterSeconds) }),
  })
  response.end(
    JSON.stringify({ type: 'error', error: { type: ERROR_TYPES[status] ?? 'api_error', message } }),
  )
}

/**
 * A reply with `json` and no text gets the JSON as its text. With neither, there is no text block.
 */
export function messageOf(
  { json, text = JSON.stringify(json), calls = [], inputTokens, outputTokens, stop }: ModelReply,
  body: MessagesBody,
  requestChars: number,
) {
  const shown = shownThinking(body)
  // When the request has thinking on and allows 1000 tokens or fewer, thinking takes them all:
  // text and calls are left out, and the stop reason is "max_tokens" unless the reply sets one.
  const isUsedUp = shown !== undefined && body.max_tokens <= THINKING_TOKENS
  // With thinking on, text that accompanies calls gets no text block. It becomes the thinking if
  // that is summarized, and is dropped otherwise.
  const isNote = shown !== undefined && calls.length > 0
  const thinking = isNote && shown === 'summarized' ? (text ?? '') : ''
  const content = [
    ...(shown ? [{ type: 'thinking' as const, thinking, signature: prefixSignatures(body).at(-1)! }] : []),
    ...(text && !isNote && !isUsedUp ? [{ type: 'text' as const, text }] : []),
    ...(isUsedUp ? [] : calls).map(({ name, input, toolset }) => ({
      type: 'tool_use' as const,
      id: `toolu_${randomUUID()}`,
      name,
      input,
      toolset_name: toolset,
    })),
  ]
  // Counts that the reply doesn't set are estimated at four characters a token, rounded up: a
  // request of 10 characters counts as 3 tokens.
  const usage = {
    input_tokens: inputTokens ?? Math.ceil(requestChars / CHARS_PER_TOKEN),
    output_tokens: outputTokens ?? Math.ceil(JSON.stringify(content).length / CHARS_PER_TOKEN),
  }
  const stop_reason = stop ?? (isUsedUp ? 'max_tokens' : calls.length > 0 ? 'tool_use' : 'end_turn')
  const { model } = body
  return { id: `msg_${randomUUID()}`, type: 'message', role: 'assistant', model, content, stop_reason, usage }
}
type Message = ReturnType<typeof messageOf>
type ContentBlock = Message['content'][number]

const deltaOf = ({ type }: ContentBlock, piece: string) =>
  type === 'text'
    ? { type: 'text_delta', text: piece }
    : type === 'thinking'
      ? { type: 'thinking_delta', thinking: piece }
      : { type: 'input_json_delta', partial_json: piece }

/** Returns the block as it begins, and the text that follows in pieces. */
function openBlock(block: ContentBlock): { start: object; text: string } {
  // A block starts out empty because the caller puts it together from the deltas. Sending the text
  // here as well would double it.
  if (block.type === 'text') return { start: { ...block, text: '' }, text: block.text }
  if (block.type === 'thinking')
    return { start: { ...block, thinking: '', signature: '' }, text: block.thinking }
  return { start: { ...block, input: {} }, text: JSON.stringify(block.input) }
}

export async function sendWhole(
  response: ServerResponse,
  message: Message,
  { fault, holdUntil }: QueuedReply,
): Promise<void> {
  // Nothing is written before this settles, not even the headers.
  await holdUntil
  if (fault === 'cut') response.destroy()
  // After "cut" the connection is gone. Any other fault leaves it open without an answer, so the
  // caller keeps waiting.
  if (fault) return
  response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(message))
}

export async function sendEvents(
  response: ServerResponse,
  message: Message,
  { fault, holdUntil, breaksOff = false }: QueuedReply,
): Promise<void> {
  const send = (type: string, data: object) =>
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`)
  const { content, stop_reason, usage } = message
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  // The start has no content, no stop reason and no output tokens yet. The blocks and the closing
  // "message_delta" bring them.
  send('message_start', {
    message: { ...message, content: [], stop_reason: null, usage: { ...usage, output_tokens: 0 } },
  })

  // A stop reason such as "max_tokens" means that the reply was cut short, so its last block is
  // sent by half: 50 of 100 characters. For a tool call that leaves incomplete JSON.
  const endsEarly = breaksOff || !['tool_use', 'end_turn'].includes(stop_reason)
  for (const [index, block] of content.entries()) {
    const isLast = index === content.length - 1
    const { start, text } = openBlock(block)
    send('content_block_start', { index, content_block: start })
    const written = isLast && endsEarly ? text.slice(0, text.length / 2) : text
    const pieces = written.match(PIECE) ?? []
    for (const [position, piece] of pieces.entries()) {
      // Holds back just the final piece of the last block, so the caller has already received the
      // rest when the wait begins.
      if (isLast && position === pieces.length - 1) await holdUntil
      send('content_block_delta', { index, delta: deltaOf(block, piece) })
      // Leaves after one piece without ending the response, so the stream stays open and silent.
      if (fault === 'stall') return
      // Gives the event loop a turn, so that other work, such as noticing a closed connection, can
      // happen between pieces.
      await nextTurn()
    }
    // `openBlock` has blanked the signature, so it follows here, after the thinking and before the
    // block stops.
    if (block.type === 'thinking')
      send('content_block_delta', {
        index,
        delta: { type: 'signature_delta', signature: block.signature },
      })
    send('content_block_stop', { index })
  }
  // A "cut" stream still ends as a complete HTTP response, but lacks the stop reason and
  // "message_stop". That is how a caller can tell it from a finished reply.
  if (fault !== 'cut') {
    send('message_delta', { delta: { stop_reason }, usage: { output_tokens: usage.output_tokens } })
    send('message_stop', {})
  }
  response.end()
}
