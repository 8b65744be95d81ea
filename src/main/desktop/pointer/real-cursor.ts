import type { Point } from '../../../platform/screen.ts'

const UNSEEN_CLICK_RADIUS_DIP = 8
const UNSEEN_CLICK_WINDOW_MS = 60_000
const USER_PAUSE_MAX_MS = 6000
const USER_PAUSE_POLL_MS = 100
const BORROW_IDLE_MS = 30_000
const LATE_REACTION_MS = 300
const LATE_REACTION_POLL_MS = 100

export const CURSOR_BORROW_LINE = 'I need your cursor for a moment.'
export const USER_ACTIVE_ERROR =
  'user-active: the user is using the mouse or keyboard, so their cursor was not taken and nothing was done. Wait, then try again.'

/** Remembers the last click that had no visible effect. A second click there uses the real cursor. */
export class UnseenClicks {
  #last: (Point & { at: number }) | undefined

  note(point: Point, now = Date.now()): void {
    this.#last = { ...point, at: now }
  }

  clear(): void {
    this.#last = undefined
  }

  repeats({ x, y }: Point, now = Date.now()): boolean {
    const last = this.#last
    if (!last || now - last.at > UNSEEN_CLICK_WINDOW_MS) return false
    return Math.hypot(last.x - x, last.y - y) <= UNSEEN_CLICK_RADIUS_DIP
  }
}

/** Resolves to false when the user stays busy with the keyboard or mouse, or the signal aborts. */
export async function waitForUserQuiet(deps: {
  userActive(): boolean
  sleep(ms: number): Promise<unknown>
  signal: AbortSignal
}): Promise<boolean> {
  if (!deps.userActive()) return true
  console.log('[jarn-pointer] the user is using the keyboard or mouse; the cursor borrow waits')
  for (let waited = 0; waited < USER_PAUSE_MAX_MS; waited += USER_PAUSE_POLL_MS) {
    await deps.sleep(USER_PAUSE_POLL_MS)
    if (deps.signal.aborted) return false
    if (!deps.userActive()) return true
  }
  console.log(`[jarn-pointer] the user stayed active for ${USER_PAUSE_MAX_MS}ms; nothing borrowed or clicked`)
  return false
}

/** Puts the cursor back after a borrow, unless the user has moved it meanwhile. */
export async function restoreRealCursor(
  origin: Point,
  deps: { userActive(): boolean; moveCursor(point: Point): Promise<{ ok: boolean }> },
): Promise<void> {
  if (deps.userActive())
    console.log(
      '[jarn-pointer] the user moved the mouse during the borrow; the cursor stays where they put it',
    )
  else if ((await deps.moveCursor(origin)).ok)
    console.log(`[jarn-pointer] real cursor put back at (${Math.round(origin.x)},${Math.round(origin.y)})`)
}

/** Groups uses of the real cursor that follow each other closely, so that the user is told once. */
export class CursorBorrow {
  #lastAt = Number.NEGATIVE_INFINITY

  /** Returns true when this use opens an episode. */
  use(now = Date.now()): boolean {
    const opens = now - this.#lastAt > BORROW_IDLE_MS
    this.#lastAt = now
    return opens
  }

  release(): void {
    this.#lastAt = Number.NEGATIVE_INFINITY
  }
}

/** Resolves whether the snapshot changes from `before` within a moment. Null stands for an unreadable one. */
export async function reactedLate(
  before: string | null,
  deps: { snapshot(): Promise<string | null>; sleep(ms: number): Promise<unknown> },
): Promise<boolean> {
  for (let waited = 0; before !== null; waited += LATE_REACTION_POLL_MS) {
    if (((await deps.snapshot()) ?? before) !== before) return true
    if (waited >= LATE_REACTION_MS) break
    await deps.sleep(LATE_REACTION_POLL_MS)
  }
  return false
}
