import { perDocument } from '../../kit/kernel/per-document.ts'

/** The page must have been still for `after` before a picture of it is taken, and two pictures are `apart`. */
const SETTLE_MS = { after: 120, apart: 50 }

const pacing = perDocument(() => ({ movedAt: 0, freeFrom: 0 }))

export function noteMovement() {
  pacing().movedAt = performance.now()
}

/**
 * Takes a picture once the page is still, and not at the same time as another one. `hold` gets the timer that waits for
 * it, and 0 when none does any more.
 */
export function whenSettled(hold: (timer: number) => void, take: () => void) {
  const page = pacing()
  function check() {
    const now = performance.now()
    const wait = Math.max(page.freeFrom, page.movedAt + SETTLE_MS.after) - now
    if (wait > 0) {
      hold(window.setTimeout(check, wait))
      return
    }
    page.freeFrom = now + SETTLE_MS.apart
    hold(0)
    take()
  }
  hold(window.setTimeout(check, SETTLE_MS.after))
}
