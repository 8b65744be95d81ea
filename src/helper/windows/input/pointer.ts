/*
 * Moves, clicks, drags and scrolls with mouse events that carry absolute positions. A caller's
 * point is turned into pixels with the monitors as they are at that call, then scaled to the range
 * Windows expects, and the move leads the batch so that the button or wheel events after it happen
 * there. Clicks, presses and scrolls are refused when the window at the point blocks input; plain
 * moves and releases aren't checked.
 */
import type { Point } from '../../../shared/desktop/frame.ts'
import type { Button, Pointer } from '../../program/back.ts'
import { frameInPoints, placeMonitors, pointInPixels, readMonitors } from '../desktop/displays.ts'
import type { WindowsApi } from '../system/api.ts'
import { packPoint, RECT_SIZE, readRect } from '../system/places.ts'
import { modifierKeys } from './keys.ts'
import type { Rights } from './rights.ts'
import { type InputEvent, keyEvent, mouseEvent, sendInput } from './send-input.ts'

const MOVE = 1
const WHEEL = 0x800
const SIDEWAYS_WHEEL = 0x1000
const WHOLE_DESKTOP = 0x4000
const ABSOLUTE = 0x8000
const NOTCH = 120
const BUTTONS: Record<Button, { down: number; up: number }> = {
  left: { down: 2, up: 4 },
  right: { down: 8, up: 0x10 },
  middle: { down: 0x20, up: 0x40 },
}

/** The user's main button is the right one. */
const BUTTONS_SWAPPED = 23
const DESKTOP_LEFT = 76
const DESKTOP_TOP = 77
const DESKTOP_WIDTH = 78
const DESKTOP_HEIGHT = 79
/** The whole desktop measures so much in either direction. */
const ABSOLUTE_SIZE = 65_536

export function createPointer(api: WindowsApi, rights: Pick<Rights, 'checkWindow'>): Pointer {
  const monitors = () => placeMonitors(readMonitors(api))

  function moveTo({ x, y }: Point): InputEvent {
    // On a desktop 1920 pixels wide that starts at 0, pixel 1 gives 34.13, rounded up to 35.
    // Scaled back, 35 is 1.03 and still in pixel 1, while 34 would be 0.996 and fall into pixel 0.
    // The start is subtracted because a monitor left of the main one has negative pixels.
    const side = (at: number, start: number, size: number) =>
      Math.ceil(((at - api.GetSystemMetrics(start)) * ABSOLUTE_SIZE) / api.GetSystemMetrics(size))
    return mouseEvent(MOVE | ABSOLUTE | WHOLE_DESKTOP, {
      x: side(x, DESKTOP_LEFT, DESKTOP_WIDTH),
      y: side(y, DESKTOP_TOP, DESKTOP_HEIGHT),
    })
  }

  /** Events name the buttons by their places on the mouse, and callers by what they do. */
  function eventsOf(button: Button) {
    if (button === 'middle' || !api.GetSystemMetrics(BUTTONS_SWAPPED)) return BUTTONS[button]
    return BUTTONS[button === 'left' ? 'right' : 'left']
  }

  /** Sends the events to the window at the point. */
  function sendAt(at: Point, events: readonly InputEvent[]) {
    const pixel = pointInPixels(monitors(), at)
    // The check throws before the batch is sent, so a refused click doesn't move the pointer
    // either.
    rights.checkWindow(api.WindowFromPoint(packPoint(pixel)))
    sendInput(api, [moveTo(pixel), ...events])
  }

  // The modifiers go in the same batch as the events they apply to, and come up in reverse order.
  const holding = (keys: readonly number[], events: readonly InputEvent[]) => [
    ...keys.map((key) => keyEvent(api, key, true)),
    ...events,
    ...keys.toReversed().map((key) => keyEvent(api, key, false)),
  ]

  return {
    place() {
      // GetCursorPos fills in only x and y, which are read back as left and top. The rectangle
      // passed on is therefore an empty one at that place.
      const at = Buffer.alloc(RECT_SIZE)
      api.GetCursorPos(at)
      const { left, top } = readRect(at)
      const { x, y } = frameInPoints(monitors(), { left, top, right: left, bottom: top })
      return { x, y }
    },
    async move(to) {
      sendInput(api, [moveTo(pointInPixels(monitors(), to))])
    },
    async click(at, button, count, modifiers) {
      const { down, up } = eventsOf(button)
      // A count of 2 gives down, up, down, up in one batch, close enough together for a double
      // click.
      const clicks = Array.from({ length: count }, () => [mouseEvent(down), mouseEvent(up)]).flat()
      sendAt(at, holding(modifierKeys(modifiers), clicks))
    },
    async press(at, button) {
      sendAt(at, [mouseEvent(eventsOf(button).down)])
    },
    async release(at, button) {
      // The move comes first, so a drag ends at this point. Without a check, a button that is down
      // comes up over any window.
      sendInput(api, [moveTo(pointInPixels(monitors(), at)), mouseEvent(eventsOf(button).up)])
    },
    async scroll(at, by, modifiers) {
      // Half a notch down, 0.5, becomes 60 and is sent as -60, because Windows counts the wheel
      // upwards. Sideways, positive already means right. An amount that rounds to 0 sends no wheel
      // event.
      const [down, right] = [Math.round(by.y * NOTCH), Math.round(by.x * NOTCH)]
      sendAt(
        at,
        holding(modifierKeys(modifiers), [
          ...(down ? [mouseEvent(WHEEL, { data: -down })] : []),
          ...(right ? [mouseEvent(SIDEWAYS_WHEEL, { data: right })] : []),
        ]),
      )
    },
  }
}
