import type { WorkerBlock } from '../../../../shared/backend/protocol/worker-turn.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import type { Conversation } from './messages.ts'

const CLIPPED_RESULT_MIN_CHARS = 4000
/** After a clip the conversation can grow a little before it is clipped again, which keeps the model's cache valid. */
const FILL = 0.9
const NOTE_ROOM = 300

/** A picture costs the model about as much as this many characters, however many bytes it has. */
const PICTURE_CHARS = 5000
/** In Base64, of all pictures together. The service takes 20 MB with everything else. */
const PICTURES_MAX_CHARS = 12_000_000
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

/** Returns the same list when no item has changed. */
function mapItems<Item>(items: readonly Item[], change: (item: Item) => Item): readonly Item[] {
  const changed = items.map(change)
  return changed.every((item, at) => item === items[at]) ? items : changed
}

/** Applies `change` to each part of the tool results, which is a text or a block. Unchanged blocks stay the same objects. */
function mapParts(messages: Conversation, change: (part: unknown) => unknown): Conversation {
  function mapResult(block: WorkerBlock): WorkerBlock {
    if (block.type !== 'tool_result') return block
    const content = Array.isArray(block.content) ? mapItems(block.content, change) : change(block.content)
    return content === block.content ? block : { ...block, content }
  }
  return mapItems(messages, (message) => {
    const { role, content } = message
    if (message === messages[0] || role !== 'user' || typeof content === 'string') return message
    const blocks = mapItems(content, mapResult)
    return blocks === content ? message : { role, content: [...blocks] }
  })
}

const mapTexts = (messages: Conversation, change: (text: string) => string): Conversation =>
  mapParts(messages, (part) => {
    if (typeof part === 'string') return change(part)
    const block = asObject(part)
    const text = block?.type === 'text' ? textOr(block.text, '') : ''
    const changed = change(text)
    return changed === text ? part : { ...block, text: changed }
  })

/** The lengths of the pictures in Base64, the oldest first. */
function pictureSizes(messages: Conversation): number[] {
  const sizes: number[] = []
  mapParts(messages, (part) => {
    if (asObject(part)?.type === 'image')
      sizes.push(textOr(asObject(asObject(part)?.source)?.data, '').length)
    return part
  })
  return sizes
}

/** The newest picture always stays. */
function dropOldestPictures(messages: Conversation, count: number): Conversation {
  let left = Math.min(count, pictureSizes(messages).length - 1)
  return mapParts(messages, (part) =>
    asObject(part)?.type === 'image' && left-- > 0 ? { type: 'text', text: DROPPED } : part,
  )
}

/** Leaves out half of the pictures at once, which keeps the model's cache valid for longer. */
function limitPictures(messages: Conversation): Conversation {
  const sizes = pictureSizes(messages)
  const size = sizes.reduce((sum, each) => sum + each, 0)
  if (size <= PICTURES_MAX_CHARS) return messages
  let count = 0
  for (let kept = size; kept > size / 2; count++) kept -= sizes[count]!
  return dropOldestPictures(messages, count)
}

/** Cuts the longest tool results to an equal share. */
function clipLongest(messages: Conversation, size: number, budget: number): Conversation {
  const big: number[] = []
  mapTexts(messages, (text) => {
    if (text.length > CLIPPED_RESULT_MIN_CHARS) big.push(sizeOf(text))
    return text
  })
  if (big.length === 0) return messages
  const rest = size - big.reduce((sum, length) => sum + length, 0)
  const share = Math.max(
    CLIPPED_RESULT_MIN_CHARS,
    Math.floor(((budget - rest) * FILL) / big.length) - NOTE_ROOM,
  )
  return mapTexts(messages, (text) => {
    const encoded = text.length > CLIPPED_RESULT_MIN_CHARS ? sizeOf(text) : 0
    if (encoded <= share) return text
    const keep = Math.max(CLIPPED_RESULT_MIN_CHARS, Math.floor((share * text.length) / encoded))
    return keep < text.length ? text.slice(0, keep) + note(keep, text.length) : text
  })
}

function dropOldest(messages: Conversation, excess: number): Conversation {
  let left = excess
  return mapTexts(messages, (text) => {
    if (left <= 0 || text.length <= DROPPED.length) return text
    left -= sizeOf(text) - DROPPED.length
    return DROPPED
  })
}

/**
 * Shortens tool results until the conversation fits the model's context and the service's limit. The first message stays
 * whole.
 */
export function clipResults(given: Conversation, budget: number): Conversation {
  const messages = limitPictures(given)
  const size = sizeOf(messages)
  if (size <= budget) return messages
  const clipped = clipLongest(messages, size, budget)
  const left = sizeOf(clipped)
  if (left <= budget) return clipped
  const dropped = dropOldest(clipped, left - budget * FILL)
  const excess = sizeOf(dropped) - budget
  return excess <= 0
    ? dropped
    : dropOldestPictures(dropped, Math.ceil((excess + budget * (1 - FILL)) / PICTURE_CHARS))
}
