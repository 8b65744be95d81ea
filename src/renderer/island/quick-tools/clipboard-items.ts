/*
 * Supplies the tab list, the filter and the age text for a view of copied entries. The functions
 * keep no state and take the current time as an argument, so the same input gives the same result.
 */
import type { ClipboardFilter, ClipboardItem } from '../../../shared/daily/clipboard.ts'

export type ClipboardTab = NonNullable<ClipboardFilter['category']>

export const CLIPBOARD_FILTER_TABS = [
  { value: 'all', label: 'All' },
  { value: 'pinned', label: 'Pinned' },
  { value: 'url', label: 'URL' },
  { value: 'code', label: 'Code' },
  { value: 'path', label: 'Path' },
] as const satisfies { value: ClipboardTab; label: string }[]

export const CATEGORY_LABELS = { url: 'URL', code: 'Code', path: 'Path', text: 'Text' }

/** The entries of a tab that match the query, pinned ones first, then the latest. */
export function filterClipboardItems(
  items: readonly ClipboardItem[],
  tab: ClipboardTab = 'all',
  query = '',
): ClipboardItem[] {
  // A blank query becomes '', which each string includes, so the second filter then lets the whole
  // tab through.
  const wanted = query.trim().toLowerCase()
  // filter returns a new array, so the sort leaves the caller's list in its order.
  return items
    .filter(({ pinned, category }) => tab === 'all' || (tab === 'pinned' ? pinned : category === tab))
    .filter(({ text, preview, category }) =>
      [text, preview, category].some((part) => part.toLowerCase().includes(wanted)),
    )
    .sort((one, other) => Number(other.pinned) - Number(one.pinned) || other.copiedAt - one.copiedAt)
}

export function formatClipboardAge(copiedAt: number, now: number): string {
  // A copy time ahead of now counts as 0 seconds, not as a negative age.
  const seconds = Math.max(0, Math.floor((now - copiedAt) / 1000))
  if (seconds < 60) return 'Just now'
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.floor(minutes / 60)
  // Each unit is rounded down: 25 hours give "1d ago".
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`
}
