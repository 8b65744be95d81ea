/*
 * Compares a remembered tab or terminal session with fresh readings of the screen to say whether
 * it is in front now. Null stands for readings that cannot settle the question. Both checks try
 * the strongest evidence of identity first and fall back to weaker clues: a tab goes from its
 * index to its address, a session from its tty to its position.
 */
import { redactUrl } from '../../../../../shared/redaction/redact.ts'
import type { SessionHandle, TabHandle } from '../../../names/handles.ts'
import { changedTab } from './changed-tab.ts'
import { tabUrl } from './inventory-order.ts'
import { sameAppName, titleTarget, ttyKey } from './matching.ts'
import type { ProbeReaders, TerminalTab } from './target-probe.ts'

export async function tabInFront(handle: TabHandle, readers: ProbeReaders): Promise<boolean | null> {
  const [front, inventory] = await Promise.all([readers.front(), readers.inventory()])
  if (!front?.pid || !inventory) return null
  const browser = inventory.browsers.find(({ pid, window }) => pid === handle.pid && window === handle.window)
  const selected = browser?.tabs.find((tab) => tab.selected)
  // Being the front window of its browser is not enough, since the browser itself may be behind
  // another app; hence the pid comparison as well.
  if (front.pid !== handle.pid || !browser?.frontmost || !selected) return false
  // Another tab may have the title that this one had.
  const index = changedTab(handle, inventory.browsers) ?? titleTarget(browser.tabs, handle.tab, handle.title)
  if (index !== undefined) return selected.index === index
  // The page changed its title, so only its address can still identify the tab.
  const url = tabUrl(browser, selected)
  return !!handle.url && !!url && redactUrl(handle.url) === redactUrl(url)
}

/**
 * A known pid decides alone, so two running copies of one app are not confused. The name counts
 * when the owner has no pid.
 */
const belongsTo = (tab: TerminalTab, owner: { pid?: number; app?: string }): boolean =>
  owner.pid ? tab.pid === owner.pid : sameAppName(tab.app, owner.app)

export async function sessionInFront(handle: SessionHandle, readers: ProbeReaders): Promise<boolean | null> {
  const { tty, pid, window, tab } = handle
  const hasPosition = pid !== undefined && window !== undefined && tab !== undefined
  if (!tty && !hasPosition) return null
  // The direct question is put when the session's app is in front. An empty answer falls through
  // to the list of terminal tabs.
  if (tty && readers.frontTty && sameAppName((await readers.front())?.app, handle.app)) {
    const frontTty = await readers.frontTty(handle.app)
    if (frontTty) return ttyKey(frontTty) === ttyKey(tty)
  }

  const [front, tabs] = await Promise.all([readers.front(), readers.termTabs()])
  if (!front || !tabs) return null
  let row = tty ? tabs.find((each) => each.tty && ttyKey(each.tty) === ttyKey(tty)) : undefined
  if (tty && !row) {
    // The app reports ttys but not this one, so the session is in none of its tabs. Without such
    // rows the position is the clue left.
    if (tabs.some((each) => each.tty && belongsTo(each, handle))) return false
    if (!hasPosition) return null
  }
  row ??= tabs.find((each) => each.pid === pid && each.window === window && each.tab === tab)
  return !!row?.selected && row.window === 0 && belongsTo(row, front)
}
