import type Anthropic from '@anthropic-ai/sdk'
import { MEMORY_REFERENCE_HEAD } from '../../src/shared/tasks/memory-reference.ts'
import { cached, textBlock } from '../model/blocks.ts'

const isReference = (block: Anthropic.ContentBlockParam | undefined): boolean =>
  block?.type === 'text' && block.text.startsWith(MEMORY_REFERENCE_HEAD)

/**
 * Marks where the model server may cache the conversation for the next turn: before the memory reference, which the
 * next turn does not repeat at this place.
 */
export function withCacheMark(messages: readonly Anthropic.MessageParam[]): Anthropic.MessageParam[] {
  const last = messages.at(-1)!
  const blocks = typeof last.content === 'string' ? [textBlock(last.content)] : [...last.content]
  const at = blocks.length - (isReference(blocks.at(-1)) ? 2 : 1)
  if (at >= 0) blocks[at] = cached(blocks[at]!)
  return [...messages.slice(0, -1), { role: last.role, content: blocks } as Anthropic.MessageParam]
}
