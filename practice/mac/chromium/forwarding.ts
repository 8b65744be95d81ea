import { contains } from '../../../src/main/surfaces/rectangles.ts'
import type { Point } from '../../../src/platform/screen.ts'
import type { DevTools } from './devtools.ts'
import type { Frame } from './frame.ts'

const outside = { x: -1, y: -1 }

/** Lets the pages of click-through frames see the pointer that passes over them. */
export function forwardPointer(devtools: DevTools, frames: Iterable<Frame>) {
  /** The last position sent to each page. Only the latest move is queued while one is in flight. */
  const told = new WeakMap<Frame, { at: Point; busy: boolean; next?: Point }>()

  function placeIn({ state }: Frame, { x, y }: Point): Point {
    const { bounds, visible, forwardMoves } = state
    return visible && forwardMoves && contains(bounds, { x, y })
      ? { x: x - bounds.x, y: y - bounds.y }
      : outside
  }

  async function tell(frame: Frame, place: Point) {
    const state = told.get(frame) ?? { at: outside, busy: false }
    told.set(frame, state)
    if (state.busy) {
      state.next = place
      return
    }
    if (!frame.session || (place.x === state.at.x && place.y === state.at.y)) return
    state.busy = true
    state.at = place
    await devtools
      .send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...place }, frame.session)
      .catch(() => {})
    state.busy = false
    const { next } = state
    state.next = undefined
    if (next) void tell(frame, next)
  }

  return {
    moved(pointer: Point) {
      for (const frame of frames) {
        const { clickThrough, bounds } = frame.state
        if (clickThrough) void tell(frame, placeIn(frame, pointer))
        // The others get real events, but Chromium sends no leave for a pointer that entered by a forwarded move.
        else if (!contains(bounds, pointer)) void tell(frame, outside)
      }
    },
  }
}
