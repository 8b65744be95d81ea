import { on, type Release, targetOf } from '../kernel/events.ts'

/** Where the system looks for its own swipes. It is less than the padding of a sheet, whose controls still get their taps. */
const EDGE_ZONE = 16

/** Keeps touches that begin at the left or right edge of the window from the system, where `covers` the target. */
export const preventEdgeSwipe = (doc: Document, covers: (target: Node) => boolean): Release =>
  on(
    doc,
    'touchstart',
    (event) => {
      const x = event.touches[0]?.clientX
      if (!event.cancelable || x === undefined || !covers(targetOf(event))) return
      if (x <= EDGE_ZONE || x >= innerWidth - EDGE_ZONE) event.preventDefault()
    },
    { capture: true, passive: false },
  )
