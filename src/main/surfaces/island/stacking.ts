import type { Point } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { contains } from '../rectangles.ts'

const BLUR_CHECK_MS = 180
const WATCH_DELAY_MS = 50
/** The island hides and shows several times in a conversation, and each start of the helper blocks the main thread. */
export const WATCH_LINGER_MS = 30_000
export const CLICK_CHECK_MS = 80
/** After a focus change of the island's own, the system may need this long to settle. */
export const SELF_FOCUS_MS = 500
/** The helper may report the click that summoned the island, or closed a dialog, this much later. */
const SUMMONS_GRACE_MS = 300

export interface StackingDeps {
  canBackground(): boolean
  otherJarnFocused(): boolean
  ownSurfaceAt(point: Point): boolean
  /** Whether the menu bar shows through the window at this point. */
  menuBarShowsAt(point: Point): boolean
  selfFocusAt(): number
  summonedAt(): number
  /** When the user was last in a file dialog of Jarn's. */
  fileDialogAt(): number
  /** True when the island itself gave up the keyboard. */
  gaveUpKeyboard(): boolean
  /** Called at each click outside Jarn's windows, also while the island may not fall behind. */
  notePressElsewhere(): void
  background(): void
  /** Starts reporting every click on the screen. Returns a function that stops it. */
  watchClicks(onClick: (point: Point) => void): () => void
}

export const applyIslandLevel = (window: AppWindow) => window.setAlwaysOnTop(true, 'screen-saver')

/** Retracts the island when the user turns to another app. Returns the function that re-checks eligibility. */
export function installIslandStacking(window: AppWindow, deps: StackingDeps): () => void {
  let timer: NodeJS.Timeout | undefined
  let clickCheckAt = 0
  let stopWatching: (() => void) | undefined
  let lingering: NodeJS.Timeout | undefined

  const eligible = () => window.isVisible() && deps.canBackground()

  function schedule(delayMs: number, afterClick: boolean, causedAt = Date.now()): void {
    clearTimeout(timer)
    timer = setTimeout(check, delayMs, afterClick, causedAt)
  }

  function check(afterClick: boolean, causedAt: number): void {
    // A click on the tray's menu is an outside click too.
    if (causedAt < Math.max(deps.summonedAt(), deps.fileDialogAt()) + SUMMONS_GRACE_MS) return
    if (!eligible() || (!afterClick && window.isFocused()) || deps.otherJarnFocused()) return
    const settlesInMs = deps.selfFocusAt() + SELF_FOCUS_MS - Date.now()
    if (settlesInMs > 0) {
      schedule(settlesInMs, afterClick, causedAt)
      return
    }
    const cause = afterClick ? 'an outside click' : 'losing the focus'
    console.log(
      `[jarn-island] retracts after ${cause}, ${causedAt - deps.summonedAt()} ms after its last show`,
    )
    deps.background()
  }

  function onClick(point: Point): void {
    const isInside = contains(window.bounds(), point) && !deps.menuBarShowsAt(point)
    if (isInside || deps.ownSurfaceAt(point)) return
    deps.notePressElsewhere()
    if (!eligible()) return
    // Further clicks must not postpone the check.
    const now = performance.now()
    if (clickCheckAt <= now) clickCheckAt = now + CLICK_CHECK_MS
    schedule(clickCheckAt - now, true)
  }

  /** Starting the helper blocks the main thread, so what has just called for it, such as an answer, is handled first. */
  function watchClicks(): () => void {
    let stop: (() => void) | undefined
    const starting = setTimeout(() => {
      stop = deps.watchClicks(onClick)
    }, WATCH_DELAY_MS)
    return () => {
      clearTimeout(starting)
      stop?.()
    }
  }

  function endWatch(): void {
    clearTimeout(lingering)
    stopWatching?.()
    stopWatching = undefined
  }

  function endWatchLater(): void {
    clearTimeout(lingering)
    if (stopWatching && !eligible()) lingering = setTimeout(endWatch, WATCH_LINGER_MS)
  }

  function refresh(): void {
    if (eligible()) stopWatching ??= watchClicks()
    else clearTimeout(timer)
    endWatchLater()
  }

  window.on('blur', () => {
    // The island stays open then, and would cover the dialog. It comes back to the front with the keyboard.
    if (Date.now() <= deps.fileDialogAt()) window.setAlwaysOnTop(false)
    // Sending an ask gives up the keyboard. That must not retract an answer that arrives right after it.
    if (!deps.gaveUpKeyboard()) schedule(BLUR_CHECK_MS, false)
  })
  window.on('focus', () => {
    clearTimeout(timer)
    applyIslandLevel(window)
    // The watch then runs when the answer shows.
    stopWatching ??= watchClicks()
    endWatchLater()
  })
  for (const event of ['show', 'hide'] as const) window.on(event, refresh)
  window.on('closed', () => {
    clearTimeout(timer)
    endWatch()
  })
  refresh()
  return refresh
}
