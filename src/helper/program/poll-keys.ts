import type { KeyWatch, WatchedKey } from './back.ts'

const LOOK_EVERY_MS = 15

/** Reports the keys that are pressed or released from now on. `read` gets the keys that it returned last. */
export function pollKeys(
  read: (before: ReadonlySet<WatchedKey>) => ReadonlySet<WatchedKey>,
  changed: Parameters<KeyWatch['start']>[0],
): void {
  let held = read(new Set())
  setInterval(() => {
    const now = read(held)
    for (const key of held) if (!now.has(key)) changed(key, false)
    for (const key of now) if (!held.has(key)) changed(key, true)
    held = now
  }, LOOK_EVERY_MS)
}
