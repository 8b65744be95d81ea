import type { Point } from '../../../shared/desktop/frame.ts'
import type { Button, Pointer } from '../../program/back.ts'
import type { MacSystem } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import { flagsOf, type PostEvent } from './events.ts'

const MOVED = 5
const CLICK_COUNT = 1
const LINES = 1
const LINES_A_NOTCH = 3

/** Their numbers, and the types of their events. */
const BUTTONS: Record<Button, { number: number; down: number; up: number; dragged: number }> = {
  left: { number: 0, down: 1, up: 2, dragged: 6 },
  right: { number: 1, down: 3, up: 4, dragged: 7 },
  middle: { number: 2, down: 25, up: 26, dragged: 27 },
}

export function createPointer(
  { functions: mac }: MacSystem,
  objects: Objects,
  postEvent: PostEvent,
): Pointer {
  const send = (type: number, at: Point, button: Button = 'left', { flags = 0, count = 1 } = {}) =>
    postEvent((source) => {
      const { x, y } = at
      const event = mac.CGEventCreateMouseEvent(source, type, { x, y }, BUTTONS[button].number)
      if (type !== MOVED) mac.CGEventSetIntegerValueField(event, CLICK_COUNT, count)
      return event
    }, flags)

  return {
    place: () => objects.release(() => mac.CGEventGetLocation(objects.own(mac.CGEventCreate(null)))),
    move: async (to, held) => send(held ? BUTTONS[held].dragged : MOVED, to, held),
    async click(at, button, count, modifiers) {
      const { down, up } = BUTTONS[button]
      const flags = flagsOf(modifiers)
      for (let click = 1; click <= count; click++) {
        send(down, at, button, { flags, count: click })
        send(up, at, button, { flags, count: click })
      }
    },
    press: async (at, button) => send(BUTTONS[button].down, at, button),
    release: async (at, button) => send(BUTTONS[button].up, at, button),
    // The system's positive values scroll up and to the left.
    scroll: async (_at, { x, y }, modifiers) =>
      postEvent((source) => {
        const [vertical, horizontal] = [-y, -x].map((notches) => Math.round(notches * LINES_A_NOTCH))
        return mac.CGEventCreateScrollWheelEvent2(source, LINES, 2, vertical!, horizontal!, 0)
      }, flagsOf(modifiers)),
  }
}
