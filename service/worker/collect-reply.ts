/*
 * Folds the event stream of one model reply into whole content blocks, token counts and a stop
 * reason. A start event opens a slot at its index, deltas add to that slot, and only after the
 * stream ends do the slots become blocks that can be sent back in a later request. Tool input
 * arrives as fragments of JSON, so it is parsed at the end and not along the way.
 */
import type Anthropic from '@anthropic-ai/sdk'
import { asObject, parseJson } from '../../src/shared/util/json.ts'
import type { TokenCounts } from './cost.ts'

export interface CollectedReply {
  content: Anthropic.ContentBlockParam[]
  /** The ids of the calls whose input is no JSON. */
  unreadable: string[]
  stopReason: string
  counts: TokenCounts
}

/** Puts a streamed reply together. A whole one would time out while a long text is written. */
export async function collectReply(
  events: AsyncIterable<Anthropic.RawMessageStreamEvent>,
): Promise<CollectedReply> {
  const blocks: { block: Anthropic.ContentBlock; text: string; signature: string }[] = []
  const unreadable: string[] = []
  const counts: TokenCounts = {
    input_tokens: 0,
    output_tokens: 0,
    cache_creation_input_tokens: 0,
    cache_read_input_tokens: 0,
  }
  let stopReason = ''
  for await (const event of events) {
    if (event.type === 'message_start') {
      const { usage } = event.message
      counts.input_tokens = usage?.input_tokens ?? 0
      counts.cache_creation_input_tokens = usage?.cache_creation_input_tokens ?? 0
      counts.cache_read_input_tokens = usage?.cache_read_input_tokens ?? 0
    } else if (event.type === 'content_block_start') {
      blocks[event.index] = { block: event.content_block, text: '', signature: '' }
    } else if (event.type === 'content_block_delta') {
      // A delta whose index no start event has opened is dropped.
      const open = blocks[event.index]
      if (open && event.delta.type === 'text_delta') open.text += event.delta.text
      if (open && event.delta.type === 'input_json_delta') open.text += event.delta.partial_json
      if (open && event.delta.type === 'thinking_delta') open.text += event.delta.thinking
      if (open && event.delta.type === 'signature_delta') open.signature = event.delta.signature
    } else if (event.type === 'message_delta') {
      // The usage here is a running total, so a later event replaces the count and does not add to
      // it.
      counts.output_tokens = event.usage?.output_tokens ?? 0
      stopReason = event.delta.stop_reason ?? ''
    }
  }
  const content = blocks.flatMap(({ block, text, signature }): Anthropic.ContentBlockParam[] => {
    if (block.type === 'text') return [{ type: 'text', text: block.text + text }]
    if (block.type === 'thinking') return [{ type: 'thinking', thinking: block.thinking + text, signature }]
    if (block.type === 'redacted_thinking') return [block]
    // Other kinds of block are left out of the reply.
    if (block.type !== 'tool_use') return []
    const { id, name } = block
    // Fragments such as `{"a":` and `1}` parse as one text. Without fragments the input of the
    // start event counts, so a call without arguments is still readable.
    const input = asObject(text ? parseJson(text) : block.input)
    if (!input) unreadable.push(id)
    return [{ type: 'tool_use', id, name, input: input ?? {} }]
  })
  return { content, unreadable, stopReason, counts }
}
