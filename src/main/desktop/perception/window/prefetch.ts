import type { WindowFrame } from './window-frames.ts'

const PREFETCH_MAX_AGE_MS = 5000
const STORE_SETTLE_MS = 150
/** Two presses this close together are one press that fired twice. */
const PRESS_COALESCE_MS = 150

export interface ScreenText {
  text: string
  app: string
  via: 'store' | 'dump'
}

export interface ScreenPrefetchDeps {
  /** Empty when unknown. */
  frontApp(): string
  /** The text of the live observation. */
  storeText(): { text: string; app: string; complete: boolean } | null
  /** Resolves with true when the live observation became complete within the time. */
  storeSettle(ms: number): Promise<boolean>
  dumpText(): Promise<{ text: string; app: string } | null>
  windowFrame(): Promise<WindowFrame | null>
}

/** Caches one read, for as long as it is recent, has not come up empty and the same app is in front. */
function createSlot<Value>(read: () => Promise<Value | null>, frontApp: () => string) {
  let slot: { at: number; app: string; empty: boolean; value: Promise<Value | null> } | undefined

  function open(): Promise<Value | null> {
    const opened = { at: Date.now(), app: frontApp(), empty: false, value: read().catch(() => null) }
    slot = opened
    void opened.value.then((value) => {
      opened.empty = value === null
    })
    return opened.value
  }

  function get(maxAgeMs: number): Promise<Value | null> {
    const app = frontApp()
    if (!slot || slot.empty || Date.now() - slot.at > maxAgeMs) return open()
    return !app || !slot.app || app === slot.app ? slot.value : open()
  }

  function forget(): void {
    slot = undefined
  }

  return { open, get, forget }
}

/** Starts reading the user's window when they begin to ask, so that the planner's first turn need not wait. */
export function createScreenPrefetch(deps: ScreenPrefetchDeps) {
  function stored({ completeOnly }: { completeOnly: boolean }): ScreenText | null {
    const held = deps.storeText()
    return held?.text && (held.complete || !completeOnly)
      ? { text: held.text, app: held.app, via: 'store' }
      : null
  }

  async function readText(): Promise<ScreenText | null> {
    const held =
      stored({ completeOnly: true }) ?? stored({ completeOnly: !(await deps.storeSettle(STORE_SETTLE_MS)) })
    if (held) return held
    const dumped = await deps.dumpText().catch(() => null)
    return dumped?.text ? { ...dumped, via: 'dump' } : stored({ completeOnly: false })
  }

  const texts = createSlot(readText, deps.frontApp)
  const frames = createSlot(deps.windowFrame, deps.frontApp)

  return {
    /** Typing calls this at every key and reads once for each freshness window; a press always reads again. */
    start(reason: unknown, { text = true, frame = false } = {}): void {
      const reuseMs = reason === 'typing' ? PREFETCH_MAX_AGE_MS : PRESS_COALESCE_MS
      if (text) void texts.get(reuseMs)
      if (frame) void frames.get(reuseMs)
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
