/*
 * Hands shortcut registration straight to Electron's globalShortcut, whose shortcuts work
 * system-wide; the result of register tells whether it succeeded.
 */
import { globalShortcut } from 'electron'
import type { Shortcuts } from '../shortcuts.ts'

export function createShortcuts(): Shortcuts {
  return {
    register: (keys, pressed) => globalShortcut.register(keys, pressed),
    isRegistered: (keys) => globalShortcut.isRegistered(keys),
    unregister: (keys) => globalShortcut.unregister(keys),
    unregisterAll: () => globalShortcut.unregisterAll(),
  }
}
