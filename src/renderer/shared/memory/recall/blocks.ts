/*
 * Formats recalled items as lines of text under a size cap. `memoryBlock` lists the hits in the
 * order given, while `recentBlock` splits them by work session and adds each item's age. Both
 * build their lines with `lineOf` and cut them with `leadingLines`.
 */
import { isFresh, type MemoryItem, type MemoryKind } from '../../../../shared/memory/item.ts'
import { isFailure, type RecallHit } from './recall.ts'

/** The source label of an answer that no source backed. */
export const MODEL_MEMORY_LABEL = "Answered from the model's own knowledge"

const TAGS: Partial<Record<MemoryKind, string>> = {
  preference: 'prefers: ',
  fact: 'fact: ',
  artifact: 'made: ',
  outcome: 'earlier reply, unverified: ',
}

export function agoLabel(time: number, now = Date.now()): string {
  // A time in the future counts as now. Each unit is rounded from the one before: 90 minutes
  // become 2 hours, 35 hours "yesterday" and 18 days "3 weeks ago".
  const minutes = Math.round(Math.max(0, now - time) / 60_000)
  const hours = Math.round(minutes / 60)
  const days = Math.round(hours / 24)
  if (minutes < 2) return 'just now'
  if (minutes < 60) return `${minutes} minutes ago`
  if (hours < 2) return 'about an hour ago'
  if (hours < 24) return `${hours} hours ago`
  if (days < 2) return 'yesterday'
  return days < 14 ? `${days} days ago` : `${Math.round(days / 7)} weeks ago`
}

function lineOf(item: MemoryItem, now: number): string {
  const fromModel = item.kind === 'outcome' && item.sourceLabel === MODEL_MEMORY_LABEL
  // Failure is tested first, so a failed item is marked as such whatever its kind.
  const tag = isFailure(item)
    ? 'FAILED: '
    : fromModel
      ? 'earlier reply from model memory, unverified: '
      : (TAGS[item.kind] ?? '')
  const place = item.entities.project || item.entities.app
  return `- ${tag}${item.text}${place ? ` (${place})` : ''}${isFresh(item, now) ? '' : ', not rechecked since'}`
}

/** The first lines that fit, counting a line break for each. */
function leadingLines(lines: readonly string[], cap: number): string[] {
  let size = 0
  return lines.filter((line) => {
    // Dropped lines count too. Once one overflows, all later ones go as well, which keeps an
    // unbroken start of the list.
    size += line.length + 1
    return size <= cap
  })
}

export const memoryBlock = (hits: readonly RecallHit[], cap = 900, now = Date.now()): string =>
  leadingLines(
    hits.map(({ item }) => lineOf(item, now)),
    cap,
  ).join('\n')

/** The block for an ask about what was just done. With a thread, that work session's asks form the first section. */
export function recentBlock(
  hits: readonly RecallHit[],
  { cap = 1200, now = Date.now(), threadId = '' } = {},
): string {
  const items = hits.map(({ item }) => item)
  // Without a thread id nothing is own, and all items fall under the plain "newest first:"
  // heading.
  const own = items.filter((item) => threadId && item.threadId === threadId)
  const others = items.filter((item) => !own.includes(item))
  const earlier =
    new Set(others.map((item) => item.threadId)).size > 1 ? 'earlier sittings, ' : 'earlier sitting, '
  const sections: [string, MemoryItem[]][] = [
    ['this sitting, newest first:', own],
    [`${threadId ? earlier : ''}newest first:`, others],
  ]
  let block: string[] = []
  for (const [heading, section] of sections) {
    const lines = section.map((item) => `${lineOf(item, now)}, ${agoLabel(item.createdAt, now)}`)
    const longer = leadingLines([...block, heading, ...lines], cap)
    // More than one added line means that the heading has an item below it. An empty section, or
    // one with room for its heading alone, is left out.
    if (longer.length > block.length + 1) block = longer
  }
  return block.join('\n')
}
