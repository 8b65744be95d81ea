import type { Modifiers } from '../../program/keys.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'

const PRIVATE_SOURCE = -1
const HARDWARE_PLACE = 0

export const FLAGS = { shift: 0x20000, ctrl: 0x40000, alt: 0x80000, cmd: 0x100000, fn: 0x800000 }

export const flagsOf = (held: Modifiers): number =>
  (['cmd', 'ctrl', 'alt', 'shift'] as const).reduce(
    (flags, name) => flags + (held[name] ? FLAGS[name] : 0),
    0,
  )

export type PostEvent = ReturnType<typeof createPostEvent>

/** Returns a function that makes an event and sends it as if it came from the hardware. */
export function createPostEvent({ functions: mac }: MacSystem, objects: Objects) {
  // Its own source keeps the keys that the user holds out of the events.
  const source = mac.CGEventSourceCreate(PRIVATE_SOURCE)
  return function postEvent(create: (source: Ref) => Ref, flags: number): void {
    objects.release(() => {
      const event = objects.own(create(source))
      mac.CGEventSetFlags(event, flags)
      mac.CGEventPost(HARDWARE_PLACE, event)
    })
  }
}
