import type { WindowFrame } from './window-frames.ts'

const PREFETCH_MAX_AGE_MS = 5000
/** While the user types, a new read starts before the last one is too old, so that the ask finds one complete. */
const TYPING_REUSE_MS = 3000
const STORE_SETTLE_MS = 150
/** Two presses this close together are one press that fired twice. */
const PRESS_COALESCE_MS = 150

/** For these reasons, a new read starts only when the last one is older than this. The last one stands in meanwhile. */
const REUSE_MS = new Map<unknown, number>([
  ['typing', TYPING_REUSE_MS],
  // The screen may have changed while the user spoke.
  ['release', PRESS_COALESCE_MS],
])

export interface ScreenText {
  text: string
  app: string
  via: 'store' | 'dump'
}

export interface ScreenPrefetchDeps {
  /** Empty when unknown. */
  frontApp(): string
  /** The text of the live observation, which keeps only the beginning of an editor's document, without its lines. */
  storeText(): { text: string; app: string; complete: boolean; cutsDocument?: boolean } | null
  /** Resolves with true when the live observation became complete within the time. */
  storeSettle(ms: number): Promise<boolean>
  dumpText(): Promise<{ text: string; app: string } | null>
  windowFrame(): Promise<WindowFrame | null>
}

interface CachedRead<Value> {
  at: number
  app: string
  state: 'reading' | 'read' | 'empty'
  value: Promise<Value | null>
}

/** Caches one read, for as long as it is recent, has not come up empty and the same app is in front. */
function createSlot<Value>(read: () => Promise<Value | null>, frontApp: () => string) {
  let newest: CachedRead<Value> | undefined
  /** Stands in for the newest while that is under way. */
  let previous: CachedRead<Value> | undefined

  function open(standIn?: CachedRead<Value>): Promise<Value | null> {
    const value = read().catch(() => null)
    const opened: CachedRead<Value> = { at: Date.now(), app: frontApp(), state: 'reading', value }
    newest = opened
    previous = standIn
    void value.then((result) => {
      opened.state = result === null ? 'empty' : 'read'
    })
    return value
  }

  function ifUsable(cached: CachedRead<Value> | undefined, maxAgeMs: number) {
    if (!cached || cached.state === 'empty' || Date.now() - cached.at > maxAgeMs) return undefined
    const app = frontApp()
    return !app || !cached.app || app === cached.app ? cached : undefined
  }

  return {
    open: () => open(),
    get(maxAgeMs: number): Promise<Value | null> {
      const standIn = newest?.state === 'reading' ? ifUsable(previous, maxAgeMs) : undefined
      return (standIn ?? ifUsable(newest, maxAgeMs))?.value ?? open()
    },
    /** Reads again when the newest read is older than this. */
    renew(afterMs: number): void {
      if (!ifUsable(newest, afterMs)) void open(newest?.state === 'read' ? newest : undefined)
    },
    forget(): void {
      newest = undefined
      previous = undefined
    },
  }
}

/** Starts reading the user's window when they begin to ask, so that the planner's first turn need not wait. */
export function createScreenPrefetch(deps: ScreenPrefetchDeps) {
  function stored({ completeOnly, mayCut = false }: { completeOnly: boolean; mayCut?: boolean }) {
    const held = deps.storeText()
    return held?.text && (held.complete || !completeOnly) && (mayCut || !held.cutsDocument)
      ? ({ text: held.text, app: held.app, via: 'store' } as const)
      : null
  }

  async function readText(): Promise<ScreenText | null> {
    const held =
      stored({ completeOnly: true }) ?? stored({ completeOnly: !(await deps.storeSettle(STORE_SETTLE_MS)) })
    if (held) return held
    const dumped = await deps.dumpText().catch(() => null)
    return dumped?.text ? { ...dumped, via: 'dump' } : stored({ completeOnly: false, mayCut: true })
  }

  const texts = createSlot(readText, deps.frontApp)
  const frames = createSlot(deps.windowFrame, deps.frontApp)

  return {
    /**
     * Typing calls this at every key and reads once for each freshness window. A press and its release always read
     * again, but the ask does not wait for the second read.
     */
    start(reason: unknown, { text = true, frame = false } = {}): void {
      const reuseMs = REUSE_MS.get(reason)
      for (const slot of [text && texts, frame && frames]) {
        if (slot && reuseMs !== undefined) slot.renew(reuseMs)
        else if (slot) void slot.get(PRESS_COALESCE_MS)
      }
    },
    text: async () => stored({ completeOnly: true }) ?? texts.get(PREFETCH_MAX_AGE_MS),
    frame: () => frames.get(PREFETCH_MAX_AGE_MS),
    frameNow: frames.open,

    /** Call when Jarn may have changed the screen. */
    forget(): void {
      texts.forget()
      frames.forget()
    },
  }
}
