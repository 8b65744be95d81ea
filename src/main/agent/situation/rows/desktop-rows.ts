/*
 * Turns the desktop's inventory into the situation's rows for the front app, windows, tabs and
 * running apps. Windows and tabs get their ids from the Handles passed in, and windowRows marks
 * the front window by comparing ids, so frontId must come from the same Handles. Titles are cut to
 * one limit, and addresses go through redactUrl before they enter a row.
 */
import type { Situation, TabRow, WindowRow } from '../../../../shared/loop/situation.ts'
import { redactUrl } from '../../../../shared/redaction/redact.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import {
  tabHandleOf,
  tabsFrontFirst,
  tabUrl,
  windowHandleOf,
} from '../../loop/checks/probe/inventory-order.ts'
import { isWorkingWindow } from '../../loop/checks/probe/user-top-window.ts'
import type { Handles } from '../../names/handles.ts'
import { LIMITS } from '../limits.ts'
import type { LoopFront, LoopInventory, LoopWindow } from '../readers.ts'

const cutTitle = (title: string | undefined) => trimmedText(title, LIMITS.title)

/**
 * The comparisons are strict, so windows that only share an edge do not overlap: one from x 0 to
 * 100 and one that starts at 100 are apart.
 */
const overlaps = (a: LoopWindow, b: LoopWindow) =>
  a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h
/**
 * Equal edges count, so a window of the same size and place hides the one below it.
 */
const covers = (a: LoopWindow, b: LoopWindow) =>
  a.x <= b.x && a.y <= b.y && a.x + a.w >= b.x + b.w && a.y + a.h >= b.y + b.h

function visibilityOf(window: LoopWindow, above: readonly LoopWindow[]): WindowRow['vis'] {
  // Only a single window can hide another completely. Two that each cover one half leave it
  // "partial", though nothing of it shows.
  if (!window.onScreen || above.some((other) => covers(other, window))) return undefined
  return above.some((other) => overlaps(other, window)) ? 'partial' : 'visible'
}

export function frontRow(front: LoopFront | undefined, handles: Handles): Situation['front'] {
  if (!front) return { app: '' }
  const { app, pid, windowId, title, url } = front
  // Without both a process id and a window id there is no handle to ask for; zero counts as
  // missing.
  const window = !!pid && !!windowId && handles.idFor('w', { kind: 'window', app, pid, windowId })
  return { app, ...presentFields({ window, title: cutTitle(title), url: url && redactUrl(url) }) }
}

/** The user's windows, those on screen first and from front to back. */
export function windowRows(
  { windows }: LoopInventory,
  frontId: string | undefined,
  handles: Handles,
): WindowRow[] {
  // Jarn's own windows and overlays go before the order is made, so they neither get a row nor
  // count as covering another window. An untitled window stays only if isWorkingWindow accepts it.
  // The filter makes a new array, so the sort leaves the inventory as it was.
  const ordered = windows
    .filter(
      (window) => window.pid !== process.pid && !window.overlay && (window.title || isWorkingWindow(window)),
    )
    .sort((a, b) => Number(b.onScreen) - Number(a.onScreen) || a.z - b.z)
  return ordered.map((window, index) => {
    // The windows before this index are those above it. As the ones on screen come first, a window
    // on screen is never compared with one that is off screen.
    const id = handles.idFor('w', windowHandleOf(window))
    const front = id === frontId
    return {
      id,
      app: window.app,
      title: cutTitle(window.title),
      on_screen: window.onScreen,
      ...presentFields({
        front,
        screen_top: index === 0 && window.onScreen,
        vis: front && window.onScreen ? ('front' as const) : visibilityOf(window, ordered.slice(0, index)),
      }),
    }
  })
}

export function tabRows(inventory: LoopInventory, handles: Handles): TabRow[] {
  return tabsFrontFirst(inventory).map(({ browser, tab }) => {
    const url = tabUrl(browser, tab)
    return {
      id: handles.idFor('t', tabHandleOf(browser, tab)),
      app: browser.app,
      window: browser.window,
      title: cutTitle(tab.title),
      active: !!tab.selected,
      ...(url && { url: redactUrl(url) }),
    }
  })
}

/** Splits the running apps by whether they have a window. */
export function appLists({ apps, windows }: LoopInventory): Pick<Situation, 'apps' | 'bg_apps'> {
  // Several processes can share a name, which is listed once. Apps and windows are joined by this
  // name alone, so it must be spelled alike in both lists.
  const names = [...new Set(apps.map(({ name }) => name))]
  const withWindow = new Set(windows.map(({ app }) => app))
  // Without any window the list may just be unreadable.
  if (withWindow.size === 0) return { apps: names }
  return {
    apps: names.filter((name) => withWindow.has(name)),
    ...presentFields({ bg_apps: names.filter((name) => !withWindow.has(name)) }),
  }
}
