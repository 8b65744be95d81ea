/*
 * Turns timeline states into single lines of text, and a recently skipped private window into a
 * note. Both take the present as an argument, so one answer can use the same moment throughout.
 */
import type { ScreenTimelineEntry } from '../../../../shared/desktop/screen-timeline.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { countOf } from '../../../../shared/util/words.ts'

const DIGEST_ITEM_MAX = 60
const PRIVATE_NOTE_MS = 10 * 60_000

/**
 * The first five characters of a local time such as "14:29:30 GMT…" are hours and minutes.
 */
const timeOfDay = (at: number) => new Date(at).toTimeString().slice(0, 5)

function howLongAgo(at: number, now: number): string {
  // A time in the future counts as 0 s. Each unit is rounded from the one before, so 59.6 s
  // becomes 1 min and 90 min become 2 h.
  const seconds = Math.max(0, Math.round((now - at) / 1000))
  if (seconds < 60) return `${seconds} s ago`
  const minutes = Math.round(seconds / 60)
  return minutes < 60 ? `${minutes} min ago` : `${Math.round(minutes / 60)} h ago`
}

type DescribedState = Omit<ScreenTimelineEntry, 'count' | 'key' | 'sketch'>

export function formatEntry(entry: DescribedState, now: number, digestItems = 8): string {
  const { id, at, lastSeen, seen, app, window = '', url = '', change, digest } = entry
  const again = seen > 1 ? `, seen ${seen}x until ${timeOfDay(lastSeen)}` : ''
  const title = oneLine(window, 70)
  const place = [app || '?', title && `"${title}"`, url && `(${url})`].filter(Boolean).join(' ')
  const shown = digest.slice(0, digestItems).map((item) => oneLine(item, DIGEST_ITEM_MAX))
  return [
    `[${timeOfDay(at)}, ${howLongAgo(at, now)}${again}] id=${id} ${place}`,
    ...(change ? [`change: ${change}`] : []),
    ...(shown.length > 0 ? [`shows: ${shown.join('; ')}`] : []),
  ].join(' | ')
}

/** Explains a gap in the timeline while it may still be asked about. */
export function privateSkipNote(skip: { at: number; app: string } | undefined, now: number): string {
  // Without a skip this is NaN, which fails both comparisons below and so gives no note.
  const elapsed = now - (skip?.at ?? Number.NaN)
  if (!(elapsed >= 0 && elapsed <= PRIVATE_NOTE_MS)) return ''
  // The name goes into a sentence, so markup and line breaks are stripped: "<>" leaves nothing and
  // falls back to "the browser".
  const app = skip?.app.replace(/[^\p{L}\p{N} ._-]/gu, '').slice(0, 40) || 'the browser'
  const minutes = Math.max(1, Math.round(elapsed / 60_000))
  return `PRIVATE WINDOW: a private browsing window in ${app} was in front about ${countOf(minutes, 'minute')} ago. Jarn never records private windows, so there is no history of what it showed. If the user asks about it, say that plainly.`
}
