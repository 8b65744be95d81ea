import { isTtyPath } from './listings.ts'
import { FIELD_SEPARATOR } from './scripts.ts'
import type { ListedTab } from './tab-row.ts'

const FIELDS_AFTER_TITLE = 5

interface TerminalListEntry {
  /** The name of its window. */
  title: string
  tty: string
  /** Absent in a listing that stops after the tty. Both indexes count from 0. */
  place?: { window: number; tab: number; selected: boolean; tabs: number }
}

/** Reads the output of `TERMINAL_TABS_SCRIPT`. */
export function parseTerminalTabList(listing: string): TerminalListEntry[] {
  return listing.split(/\r?\n/).flatMap((line) => {
    const fields = line.split(FIELD_SEPARATOR)
    // Any program can set the title, so a separator in it must not supply the other fields.
    const title = fields.splice(0, Math.max(1, fields.length - FIELDS_AFTER_TITLE)).join(FIELD_SEPARATOR)
    const [tab, tty = '', window = '', selected = '', tabs] = fields
    if (!title || !tab || !isTtyPath(tty.trim())) return []
    const place = /^\s*\d+\s*$/.test(window) && {
      window: Number(window) - 1,
      tab: Number(tab) - 1 || 0,
      selected: selected.trim().toLowerCase() === 'true',
      tabs: Number(tabs) || 1,
    }
    return { title, tty: tty.trim(), ...(place && { place }) }
  })
}

export const terminalRowsFromList = (list: readonly TerminalListEntry[], pid: number): ListedTab[] =>
  list.map(({ title, tty, place }, position) => ({
    app: 'Terminal',
    pid,
    window: place?.window ?? position,
    tab: place && place.tabs > 1 ? place.tab : -1,
    // Terminal tells only the window's title, which is that of the selected tab.
    title: place?.selected === false ? '' : title,
    selected: place?.selected ?? position === 0,
    tty,
  }))
