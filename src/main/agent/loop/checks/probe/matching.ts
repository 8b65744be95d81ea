import { sameApp } from '../../../../desktop/focus/same-app.ts'
import { fold } from '../reading.ts'
import type { InventoryTab } from './target-probe.ts'

/** Shorter targets occur in too many titles by chance. */
const TITLE_PART_MIN = 4

export const sameAppName = (a = '', b = ''): boolean =>
  sameApp({ name: a, bundle: '' }, { name: b, bundle: '' })

export const titleEquals = (title: string | undefined, target: string): boolean =>
  fold(title ?? '') === fold(target)

export const titleMatches = (title: string | undefined, target: string): boolean =>
  titleEquals(title, target) || (target.length >= TITLE_PART_MIN && fold(title ?? '').includes(fold(target)))

/** "/dev/ttys003" and "ttys003" are the same terminal. */
export const ttyKey = (tty: string): string =>
  tty
    .trim()
    .toLowerCase()
    .replace(/^\/dev\//, '')

function pageOf(address = ''): string | undefined {
  const url = URL.parse(address)
  return url && /^https?:$/.test(url.protocol) ? url.origin + url.pathname.replace(/\/+$/, '') : undefined
}

/** Whether two addresses are the same web page. Query and fragment do not count. */
export function sameHttpUrl(a: string | undefined, b: string | undefined): boolean {
  const page = pageOf(a)
  return page !== undefined && page === pageOf(b)
}

/** The index at which a remembered tab stands now; tabs move when others open or close. */
export function titleTarget(tabs: readonly InventoryTab[], index: number, title: string): number | undefined {
  if (!title || index < 0 || !tabs.some((tab) => tab.title)) return index
  return tabs
    .filter((tab) => tab.title === title)
    .toSorted((a, b) => Math.abs(a.index - index) - Math.abs(b.index - index))[0]?.index
}
