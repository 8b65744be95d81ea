import type { Modifiers } from '../../program/keys.ts'
import type { MacFunctions, MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'

const PRIVATE_SOURCE = -1
const HARDWARE_PLACE = 0

/** The field that is free for the sender, and what each process of the helper writes into it. */
const SENDER_FIELD = 42
const OWN_MARK = 0x4a61726e

export const FLAGS = { shift: 0x20000, ctrl: 0x40000, alt: 0x80000, cmd: 0x100000, fn: 0x800000 }

export const flagsOf = (held: Modifiers): number =>
  (['cmd', 'ctrl', 'alt', 'shift'] as const).reduce(
    (flags, name) => flags + (held[name] ? FLAGS[name] : 0),
    0,
  )

/** Whether the helper has sent the event, in this process or in another. */
export const isOwnEvent = (mac: MacFunctions, event: Ref): boolean =>
  Number(mac.CGEventGetIntegerValueField(event, SENDER_FIELD)) === OWN_MARK

export type PostEvent = ReturnType<typeof createPostEvent>

/** Returns a function that makes an event and sends it as if it came from the hardware, or to one process only. */
export function createPostEvent({ functions: mac }: MacSystem, objects: Objects) {
  // Its own source keeps the keys that the user holds out of the events.
  const source = mac.CGEventSourceCreate(PRIVATE_SOURCE)
  return function postEvent(create: (source: Ref) => Ref, flags: number, pid?: number): void {
    objects.release(() => {
      const event = objects.own(create(source))
      mac.CGEventSetFlags(event, flags)
      mac.CGEventSetIntegerValueField(event, SENDER_FIELD, OWN_MARK)
      if (pid) mac.CGEventPostToPid(pid, event)
      else mac.CGEventPost(HARDWARE_PLACE, event)
    })
  }
}
