import type { WorkerBlock } from '../../../../shared/backend/protocol/worker-turn.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import type { Conversation } from './messages.ts'

const CLIPPED_RESULT_MIN_CHARS = 4000
/** After a clip the conversation can grow a little before it is clipped again, which keeps the model's cache valid. */
const FILL = 0.9
const NOTE_ROOM = 300

/** A picture costs the model about as much as this many characters, however many bytes it has. */
const PICTURE_CHARS = 5000
const DROPPED = '[Left out to save room. Call the tool again if you need this.]'

const sizeOf = (value: unknown): number => {
  let pictures = 0
  const text = JSON.stringify(value, (key, member) => {
    if (key !== 'data' || typeof member !== 'string') return member
    pictures++
    return ''
  })
  return text.length + pictures * PICTURE_CHARS
}
const note = (kept: number, whole: number) =>
  `\n[Clipped to save room: the first ${kept} of ${whole} characters. Ask again for the part that you need.]`

/** Applies `change` to each text of a tool result. Unchanged blocks stay the same objects. */
function mapResult(block: WorkerBlock, change: (text: string) => string): WorkerBlock {
  if (block.type !== 'tool_result') return block
  const { content } = block
  if (typeof content === 'string') {
    const text = change(content)
    return text === content ? block : { ...block, content: text }
  }
  if (!Array.isArray(content)) return block
  const parts = content.map((part) => {
    const text = asObject(part)?.type === 'text' ? textOr(asObject(part)?.text, '') : ''
    const changed = change(text)
    return changed === text ? part : { ...part, text: changed }
  })
  return parts.every((part, at) => part === content[at]) ? block : { ...block, content: parts }
}

function mapResults(messages: Conversation, change: (text: string) => string): Conversation {
  return messages.map((message, index) => {
    const { role, content } = message
    if (index === 0 || role !== 'user' || typeof content === 'string') return message
    const blocks = content.map((block) => mapResult(block, change))
    return blocks.every((block, at) => block === content[at]) ? message : { role, content: blocks }
  })
}

/** Cuts the longest tool results to an equal share. */
function clipLongest(messages: Conversation, size: number, budget: number): Conversation {
  const big: number[] = []
  mapResults(messages, (text) => {
    if (text.length > CLIPPED_RESULT_MIN_CHARS) big.push(sizeOf(text))
    return text
  })
  if (big.length === 0) return messages
  const rest = size - big.reduce((sum, length) => sum + length, 0)
  const share = Math.max(
    CLIPPED_RESULT_MIN_CHARS,
    Math.floor(((budget - rest) * FILL) / big.length) - NOTE_ROOM,
  )
  return mapResults(messages, (text) => {
    const encoded = text.length > CLIPPED_RESULT_MIN_CHARS ? sizeOf(text) : 0
    if (encoded <= share) return text
    const keep = Math.max(CLIPPED_RESULT_MIN_CHARS, Math.floor((share * text.length) / encoded))
    return keep < text.length ? text.slice(0, keep) + note(keep, text.length) : text
  })
}

function dropOldest(messages: Conversation, excess: number): Conversation {
  let left = excess
  return mapResults(messages, (text) => {
    if (left <= 0 || text.length <= DROPPED.length) return text
    left -= sizeOf(text) - DROPPED.length
    return DROPPED
  })
}

/** Shortens tool results until the conversation fits the model's context. The first message stays whole. */
export function clipResults(messages: Conversation, budget: number): Conversation {
  const size = sizeOf(messages)
  if (size <= budget) return messages
  const clipped = clipLongest(messages, size, budget)
  const left = sizeOf(clipped)
  return left <= budget ? clipped : dropOldest(clipped, left - budget * FILL)
}
