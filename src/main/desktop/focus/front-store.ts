import { isId } from '../helper/system-id.ts'
import type { AppRef } from './same-app.ts'

/** A front that changes with a key press or a click comes up to a few hundred milliseconds after it. */
export const FOCUS_CACHE_INPUT_SETTLE_MS = 500
/** How long a window that Jarn raises, or an action opens, may take to come forward. */
const FRONT_STORE_HOLD_MS = 1000

/** The application in front as the stream of the screen's changes last told it. */
export interface PerceptionFront {
  app: string
  bundle: string
  pid: number
  /** When a person last used the keyboard or the pointer; 0 before that. */
  lastInputAt: number
  /** Whether the stream hears of input at all. */
  inputAvailable: boolean
  /** Only rises. */
  seq: number
}

/** Null while the stream can't tell. It is asked often and must cost next to nothing. */
export type FrontStore = () => PerceptionFront | null

/** Reads the store, which may throw; null for an answer that names no process. */
export function readStore(store: FrontStore): PerceptionFront | null {
  try {
    const front = store()
    return front?.app && isId(front.pid) ? front : null
  } catch {
    return null
  }
}

/** Answers who is in front from the stream, as long as nothing has just happened that may change it. */
export function createFrontStore(now: () => number) {
  let store: FrontStore = () => null
  let holdUntil = 0

  return {
    setFrontmostStore(next: FrontStore): void {
      store = next
    },

    /** Something may be coming forward that the stream hasn't told of yet. */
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
