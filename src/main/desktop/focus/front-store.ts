import { isId } from '../helper/system-id.ts'
import type { AppRef } from './same-app.ts'

/** A front that changes with a key press or a click comes up to a few hundred milliseconds after it. */
export const FOCUS_CACHE_INPUT_SETTLE_MS = 500
/** How long a window that Jarn raises, or an action opens, may take to come forward. */
const FRONT_STORE_HOLD_MS = 1000

/** The front application as last reported by the live feed. */
export interface PerceptionFront {
  app: string
  bundle: string
  pid: number
  /** When a person last used the keyboard or the pointer; 0 before that. */
  lastInputAt: number
  /** Whether the feed receives input events at all. */
  inputAvailable: boolean
  /** Only increases. */
  seq: number
}

/** Returns null while the feed has no answer. It is called often and must be cheap. */
export type FrontStore = () => PerceptionFront | null

/** Reads the store, which may throw. Returns null for an answer without a process. */
export function readStore(store: FrontStore): PerceptionFront | null {
  try {
    const front = store()
    return front?.app && isId(front.pid) ? front : null
  } catch {
    return null
  }
}

/** Serves the front application from the feed, unless a recent event may have changed it. */
export function createFrontStore(now: () => number) {
  let store: FrontStore = () => null
  let holdUntil = 0

  return {
    setFrontmostStore(next: FrontStore): void {
      store = next
    },

    /** Call when something may be coming forward that the feed has not reported yet. */
    noteFrontmostDisturbed(): void {
      holdUntil = now() + FRONT_STORE_HOLD_MS
    },

    frontAppViaStore(): AppRef | null {
      const front = readStore(store)
      if (!front?.bundle || !front.inputAvailable || now() < holdUntil) return null
      const { app: name, bundle, lastInputAt } = front
      const settled = lastInputAt === 0 || Math.abs(now() - lastInputAt) >= FOCUS_CACHE_INPUT_SETTLE_MS
      return settled ? { name, bundle } : null
    },
  }
}
