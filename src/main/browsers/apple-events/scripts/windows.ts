// Scripts that make, list and close a browser's windows and tabs. Those that load a page take its address.
import type { BrowserJsTarget, BrowserTabRef } from '../targets.ts'
import { browserScript, idList, tabIdProperty, tabRef, windowRef } from './addressing.ts'

const NEW_TAB = 'set t to make new tab at end of tabs with properties {URL:(item 1 of argv)}'

/**
 * Prints "window id TAB tab id". With `behind`, the user's window of the browser stays in front, so that what is typed
 * still goes there.
 */
export function newWindowScript(target: BrowserJsTarget, { behind = false } = {}): string {
  const safari = [
    'set known to id of every window',
    'make new document with properties {URL:(item 1 of argv)}',
    'set madeIds to ""',
    'repeat with w in windows',
    'if madeIds is "" and known does not contain (id of w) then set madeIds to ((id of w) as text) & sep & ((index of current tab of w) as text)',
    'end repeat',
    'if madeIds is "" then error "no new window" number -1728',
  ]
  const chromium = [
    'set w to make new window',
    'set URL of active tab of w to (item 1 of argv)',
    'set madeIds to ((id of w) as text) & sep & ((id of active tab of w) as text)',
  ]
  const make = target.family === 'safari' ? safari : chromium
  const isMinimized = target.family === 'safari' ? 'miniaturized' : 'minimized'
  const lines = behind
    ? [
        'set frontId to missing value',
        // Behind another application it takes no keys, and a minimized window would open.
        'try',
        `if frontmost and (count of windows) > 0 and not (${isMinimized} of front window) then set frontId to id of front window`,
        'end try',
        ...make,
        'if frontId is not missing value then set index of window id frontId to 1',
      ]
    : make
  return browserScript(target, [...lines, 'return madeIds'], { launches: true })
}

/** Prints left, top, width and height. With `set` it takes the same four as arguments first. */
export const windowBoundsScript = (target: BrowserJsTarget, windowId: number, set = false): string =>
  browserScript(target, [
    ...(set
      ? [
          'set {x, y} to {(item 1 of argv) as integer, (item 2 of argv) as integer}',
          `set bounds of ${windowRef(windowId)} to {x, y, x + ((item 3 of argv) as integer), y + ((item 4 of argv) as integer)}`,
        ]
      : []),
    `set {x1, y1, x2, y2} to bounds of ${windowRef(windowId)}`,
    'return (x1 as text) & " " & y1 & " " & (x2 - x1) & " " & (y2 - y1)',
  ])

export const navigateTabScript = (tab: BrowserTabRef): string =>
  browserScript(tab, [`set URL of ${tabRef(tab)} to (item 1 of argv)`, 'return "ok"'])

/** Prints the new tab's id. */
export const newTabScript = (target: BrowserJsTarget, windowId: number): string =>
  browserScript(target, [
    `tell ${windowRef(windowId)} to ${NEW_TAB}`,
    `return (${tabIdProperty(target)} of t) as text`,
  ])

/** Adds a tab to the user's first ordinary window. Prints "window id TAB tab id", or "none". */
export function frontWindowTabScript(target: BrowserJsTarget, skip: readonly number[] = []): string {
  if (target.family !== 'chromium') throw new Error('front-window tabs are Chromium only')
  return browserScript(target, [
    'repeat with w in windows',
    `set usable to ${idList(skip)} does not contain ((id of w) as text)`,
    ...['try', 'if minimized of w then set usable to false', 'end try'],
    ...['try', 'if mode of w is "incognito" then set usable to false', 'end try'],
    'if usable then',
    `tell w to ${NEW_TAB}`,
    'return ((id of w) as text) & sep & ((id of t) as text)',
    'end if',
    'end repeat',
    'return "none"',
  ]).replace('\n', '\n-- jarn:front-window-tab\n')
}

export const closeTabScript = (tab: BrowserTabRef): string =>
  browserScript(tab, [`close ${tabRef(tab)}`, 'return "ok"'])

/** Prints id, address and title of each tab, with U+001F between the fields and U+001E between the tabs. */
export const listTabsScript = (target: BrowserJsTarget, windowId: number): string =>
  browserScript(target, [
    'set listing to ""',
    `repeat with t in tabs of ${windowRef(windowId)}`,
    'if listing is not "" then set listing to listing & (character id 30)',
    `set listing to listing & (${tabIdProperty(target)} of t) & (character id 31) & (URL of t) & (character id 31) & (${target.family === 'safari' ? 'name' : 'title'} of t)`,
    'end repeat',
    'return listing',
  ])

/** Shows the tab in its window, which stays where it is. Prints the id of the tab that the window shows then. */
export function showTabScript(tab: BrowserTabRef): string {
  const window = windowRef(tab.windowId)
  if (tab.family === 'safari') {
    return browserScript(tab, [
      ...['try', `set current tab of ${window} to ${tabRef(tab)}`, 'end try'],
      `return (index of current tab of ${window}) as text`,
    ])
  }
  return browserScript(tab, [
    `set wantedId to (id of ${tabRef(tab)}) as text`,
    'set tabPlace to 0',
    `repeat with t in tabs of ${window}`,
    'set tabPlace to tabPlace + 1',
    'if ((id of t) as text) is wantedId then exit repeat',
    'end repeat',
    ...['try', `set active tab index of ${window} to tabPlace`, 'end try'],
    `return (id of active tab of ${window}) as text`,
  ])
}

/** Prints the ids of the browser's windows, with TAB between them. */
export const windowIdsScript = (target: BrowserJsTarget): string =>
  browserScript(target, [
    'set listing to ""',
    'repeat with w in windows',
    'set listing to listing & ((id of w) as text) & sep',
    'end repeat',
    'return listing',
  ])

export const windowCountScript = (target: BrowserJsTarget): string =>
  browserScript(target, ['return (count of windows) as text'])

export const closeWindowScript = (target: BrowserJsTarget, windowId: number): string =>
  browserScript(target, [`close ${windowRef(windowId)}`, 'return "closed"'])

export const raiseWindowScript = (target: BrowserJsTarget, windowId: number): string =>
  browserScript(target, [`set index of ${windowRef(windowId)} to 1`, 'return "ok"'])
