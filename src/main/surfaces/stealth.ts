import type { AppWindow } from '../../platform/windows.ts'
import { pause } from '../../shared/util/pause.ts'

/** A capture that takes this long is stuck. */
const STUCK_MS = 10_000
/** The system leaves a window out from the next frame that it draws. */
const NEXT_FRAME_MS = 40
/** A look at the screen is often several captures in a row, of which only the first then waits for that frame. */
const LINGER_MS = 500

type StealthWindow = Pick<AppWindow, 'isDestroyed' | 'setContentProtection' | 'on'>

export type Stealth = ReturnType<typeof createStealth>

/** Hides Jarn's own windows from screen captures while one is in progress. */
export function createStealth() {
  const windows = new Set<StealthWindow>()
  /** Captures in progress. */
  let depth = 0
  /** Incremented when the protection is forced off, so that older captures no longer affect it. */
  let generation = 0
  let watchdog: NodeJS.Timeout | undefined
  let protectedFrame = Promise.resolve()
  let lingering: NodeJS.Timeout | undefined

  function protect(on: boolean): void {
    for (const window of windows) {
      try {
        if (!window.isDestroyed()) window.setContentProtection(on)
      } catch {
        // The other windows are still processed.
      }
    }
  }

  /** Leaves the window out of Jarn's own screen captures. */
  function registerStealthWindow(window: StealthWindow): void {
    windows.add(window)
    window.on('closed', () => windows.delete(window))
    if (depth === 0 && !lingering) return
    window.setContentProtection(true)
    protectedFrame = pause(NEXT_FRAME_MS)
  }

  function unprotect(): void {
    clearTimeout(lingering)
    lingering = undefined
    protect(false)
  }

  function armWatchdog(): void {
    clearTimeout(watchdog)
    watchdog = setTimeout(() => {
      watchdog = undefined
      if (depth === 0) return
      console.warn(
        `[jarn-desktop] stealth: capture never settled after ${STUCK_MS / 1000}s (depth=${depth}) — force-clearing content protection`,
      )
      generation += 1
      depth = 0
      unprotect()
    }, STUCK_MS)
    watchdog.unref()
  }

  /** Runs a screen capture without Jarn's own windows in the picture. */
  async function withStealth<T>(capture: () => Promise<T>): Promise<T> {
    const mine = generation
    depth += 1
    if (depth === 1) {
      const isProtected = lingering !== undefined
      clearTimeout(lingering)
      lingering = undefined
      if (!isProtected) {
        protect(true)
        protectedFrame = windows.size > 0 ? pause(NEXT_FRAME_MS) : Promise.resolve()
      }
      armWatchdog()
    }
    try {
      await protectedFrame
      return await capture()
    } finally {
      if (mine === generation) {
        depth -= 1
        if (depth === 0) {
          clearTimeout(watchdog)
          lingering = setTimeout(unprotect, LINGER_MS)
          lingering.unref()
        }
      }
    }
  }

  return { registerStealthWindow, withStealth }
}
