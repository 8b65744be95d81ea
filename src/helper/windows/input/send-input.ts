import { Refusal } from '../../program/commands/command.ts'
import type { WindowsApi } from '../system/api.ts'

const INPUT_SIZE = 40
const KEYBOARD = 1
const EXTENDED_KEY = 1
const KEY_UP = 2
const UNICODE = 4
const SCAN_CODE_EXTENDED = 4

/** One event of the keyboard or the mouse, as Windows takes it. */
export type InputEvent = Buffer

export function mouseEvent(
  flags: number,
  { x = 0, y = 0, data = 0 }: { x?: number; y?: number; data?: number } = {},
): InputEvent {
  const event = Buffer.alloc(INPUT_SIZE)
  event.writeInt32LE(x, 8)
  event.writeInt32LE(y, 12)
  event.writeInt32LE(data, 16)
  event.writeUInt32LE(flags, 20)
  return event
}

function keyboardEvent(key: number, scanCode: number, flags: number): InputEvent {
  const event = Buffer.alloc(INPUT_SIZE)
  event.writeUInt32LE(KEYBOARD)
  event.writeUInt16LE(key, 8)
  event.writeUInt16LE(scanCode, 10)
  event.writeUInt32LE(flags, 12)
  return event
}

/** A press or release of a key, by its virtual key code. Games and remote desktops read only the scan code. */
export function keyEvent(api: Pick<WindowsApi, 'MapVirtualKeyW'>, key: number, down: boolean): InputEvent {
  const scanCode = api.MapVirtualKeyW(key, SCAN_CODE_EXTENDED)
  const extended = scanCode > 0xff ? EXTENDED_KEY : 0
  return keyboardEvent(key, scanCode & 0xff, extended | (down ? 0 : KEY_UP))
}

/** A press or release of a key that only types this code unit. */
export const unitEvent = (unit: number, down: boolean): InputEvent =>
  keyboardEvent(0, unit, UNICODE | (down ? 0 : KEY_UP))

/** Sends the events as one, so that nothing else gets in between. */
export function sendInput(api: Pick<WindowsApi, 'SendInput'>, events: readonly InputEvent[]): void {
  if (api.SendInput(events.length, Buffer.concat(events), INPUT_SIZE) !== events.length)
    throw new Refusal('input-refused')
}
