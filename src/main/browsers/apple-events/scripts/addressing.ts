// Only an application's name and positive whole ids are written into a script. All else is a run argument.
import type { BrowserJsTarget, BrowserTabRef } from '../targets.ts'

export const quotedName = (name: string): string => `"${name.replace(/["\\]/g, '')}"`

/** Throws unless the id is positive after truncation. */
function checkedId(id: number, what: 'window id' | 'tab id'): number {
  const whole = Math.trunc(id)
  if (!(Number.isSafeInteger(whole) && whole > 0)) throw new Error(`invalid ${what}`)
  return whole
}

export const windowRef = (windowId: number): string => `window id ${checkedId(windowId, 'window id')}`

export function tabRef({ family, windowId, tabId }: BrowserTabRef): string {
  const [id, window] = [checkedId(tabId, 'tab id'), windowRef(windowId)]
  return family === 'safari' ? `tab ${id} of ${window}` : `(first tab of ${window} whose id is ${id})`
}

/** The property that serves as a tab's id. */
export const tabIdProperty = ({ family }: BrowserJsTarget): string => (family === 'safari' ? 'index' : 'id')

/** An AppleScript list of the valid ids, as texts: newer Chromium versions report ids as text. */
export const idList = (ids: readonly number[]): string =>
  `{${ids
    .map(Math.trunc)
    .filter((id) => Number.isSafeInteger(id) && id > 0)
    .map((id) => `"${id}"`)
    .join(', ')}}`

/**
 * A run handler that talks to the browser. It starts a closed browser only with `launches`. The lines may use
 * `sep` for the TAB character, because a browser takes the word "tab" for its own class.
 */
export function browserScript(
  { app }: BrowserJsTarget,
  lines: readonly string[],
  { launches = false } = {},
): string {
  const name = quotedName(app)
  return [
    'on run argv',
    'set sep to character id 9',
    ...(launches ? [] : [`if application ${name} is not running then error "no window" number -1728`]),
    `tell application ${name}`,
    ...lines,
    'end tell',
    'end run',
  ].join('\n')
}
