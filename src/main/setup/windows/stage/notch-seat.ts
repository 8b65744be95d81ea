import type { Point, Screen } from '../../../../platform/screen.ts'

const WATCH_MS = 250
/** The user's hand may still be on the pointer when the setup ends. */
const SEAT_GRACE_MS = 2500
const SEAT_MOVE_PX = 120

/** Keeps the character beside the notch from the end of the setup until the user turns to Jarn or to their work. */
export function createNotchSeat(screen: Pick<Screen, 'pointer'>) {
  let release: (() => void) | undefined
  let watch: NodeJS.Timeout | undefined

  function takeNotchSeatRelease(why: string): void {
    const taken = release
    release = undefined
    clearInterval(watch)
    if (!taken) return
    console.log(`[jarn-stage] the character leaves the notch (${why})`)
    taken()
  }

  return {
    holdJarnInNotchUntilFirstPress(next: () => void): void {
      release = next
      clearInterval(watch)
      const from: Point = screen.pointer()
      const since = Date.now()
      watch = setInterval(() => {
        if (Date.now() - since < SEAT_GRACE_MS) return
        const { x, y } = screen.pointer()
        if (Math.hypot(x - from.x, y - from.y) >= SEAT_MOVE_PX) takeNotchSeatRelease('pointer moved')
      }, WATCH_MS)
      watch.unref()
    },
    takeNotchSeatRelease,
  }
}
