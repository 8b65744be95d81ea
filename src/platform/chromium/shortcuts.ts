/*
 * Keeps the callbacks of registered shortcuts in a map, tells the Mac of each addition and
 * removal, and routes its key presses back through that map.
 */
import type { Shortcuts } from '../shortcuts.ts'
import type { Mac } from './mac.ts'

export function createShortcuts(mac: Mac): Shortcuts {
  const registered = new Map<string, () => void>()
  mac.answer({ shortcutPressed: ({ keys }) => registered.get(keys)?.() })

  function unregister(keys: string) {
    // `delete` is false for keys that aren't registered, so the Mac hears of a removal only once.
    if (registered.delete(keys)) mac.tell('unregisterShortcut', { keys })
  }
  return {
    register(keys, pressed) {
      if (registered.has(keys) || mac.state.takenShortcuts?.includes(keys)) return false
      registered.set(keys, pressed)
      mac.tell('registerShortcut', { keys })
      return true
    },
    isRegistered: (keys) => registered.has(keys),
    unregister,
    unregisterAll() {
      for (const keys of [...registered.keys()]) unregister(keys)
    },
  }
}
