import { clamp } from '../../shared/util/clamp.ts'
import type { KeyWatch, WatchedKey } from './back.ts'

const LOOK_EVERY_MS = 15
/** Shorter than a quick tap of two keys, so that the first one after a pause is noticed too. */
const IDLE_LOOK_EVERY_MS = 50
/** How long without a key until the pause between two looks is the longest. */
const IDLE_AFTER_MS = 60_000

/**
 * Reports the keys that are pressed or released from now on. `read` gets the keys that it returned last. It is called
 * less and less often while no key is pressed, because each call wakes the processor.
 */
export function pollKeys(
  read: (before: ReadonlySet<WatchedKey>) => ReadonlySet<WatchedKey>,
  changed: Parameters<KeyWatch['start']>[0],
): void {
  let held = read(new Set())
  let usedAt = performance.now()

  function look(): void {
    const now = read(held)
    for (const key of held) if (!now.has(key)) changed(key, false)
    for (const key of now) if (!held.has(key)) changed(key, true)
    if (held.size > 0 || now.size > 0) usedAt = performance.now()
    held = now
    const idle = (performance.now() - usedAt) / IDLE_AFTER_MS
    setTimeout(look, clamp(IDLE_LOOK_EVERY_MS * idle, LOOK_EVERY_MS, IDLE_LOOK_EVERY_MS))
  }

  setTimeout(look, LOOK_EVERY_MS)
}
