import type { SystemName } from '../../../platform/operating-system.ts'
import { comboIsBlocked } from '../../../shared/desktop/blocked-combos.ts'
import { comparableText } from '../../../shared/desktop/label-match.ts'
import { clearsViewOnly } from '../../../shared/safety/press/clears-view.ts'
import { isSerious, pressEffect } from '../../../shared/safety/press/press-effect.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

const MAX_DEPTH = 8
const MAX_TITLE = 200

/** "Exit Full Screen" and the like quit nothing. */
const QUIT_TITLE_RE =
  /^(?:quit|force quit|log ?out|sign ?out|shut ?down|restart|sleep|lock screen)\b|^exit\b(?!.*\b(?:screen|mode|view|preview|presentation|slide ?show|group)\b)/i

/** Whether the helper returned a path. */
export const isPath = (value: unknown): value is string[] =>
  Array.isArray(value) && value.length > 0 && value.every((title) => typeof title === 'string')

function cleanTitle(title: unknown): string {
  if (typeof title !== 'string') return ''
  const trimmed = title.trim()
  const clean = /\p{Cc}/u.test(trimmed) ? '' : oneLine(trimmed)
  return clean.length <= MAX_TITLE ? clean : ''
}

/** Normalises the titles from the menu bar down to a command. Returns null for an invalid path. */
export function cleanMenuPath(path: unknown): string[] | null {
  if (!Array.isArray(path) || path.length < 2 || path.length > MAX_DEPTH) return null
  const titles = path.map(cleanTitle)
  return titles.every(Boolean) ? titles : null
}

const isDangerous = (label: string) => isSerious(pressEffect({ label, tag: 'menuitem' }))

function menuPathIsDangerous(path: readonly string[]): boolean {
  if (path.some(isDangerous)) return true
  // Clearing a view is allowed, unless its menu implies that more is removed.
  const judged = clearsViewOnly(path.at(-1) ?? '') ? path.slice(0, -1) : path
  return isDangerous(judged.join(' '))
}

/** Returns why a menu command is refused, judging by its titles. */
export function menuPathRefusal(path: readonly string[]): 'quit-item' | 'dangerous-item' | null {
  if (QUIT_TITLE_RE.test(oneLine(path.at(-1) ?? ''))) return 'quit-item'
  return menuPathIsDangerous(path) ? 'dangerous-item' : null
}

/** Whether a command's shortcut shows that it quits or ends the session, in any language. */
export const menuKeysAreQuit = (keys: string | undefined, system: SystemName): boolean =>
  keys !== undefined && comboIsBlocked(keys, system)

/** Returns the same key for all spellings of a command's path. */
export const pathKey = (path: readonly string[]): string =>
  JSON.stringify(path.map((title) => comparableText(title).replace(/ ?\.{3}$/, '')))
