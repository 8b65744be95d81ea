/*
 * Simulates event taps that only listen, and the run loop that serves them. Passing an event puts
 * it in the queue of each enabled tap that wants its type and process; nothing is reported until
 * the program runs the loop, which calls one callback for one event. A tap's queue is served only
 * while its source is in the loop.
 */
import koffi from 'koffi'
import type { Ref } from '../system/functions.ts'
import type { Memory } from './memory.testing.ts'

const CALLBACK = koffi.proto('void *', ['void *', 'uint32_t', 'void *', 'void *'])
const HANDLED_SOURCE = 4
const NOTHING_HANDLED = 1
const WITH_TARGET = 2
const TURNED_OFF = 0xfffffffe
const TARGET_PROCESS = 40
const KEY_DOWN = 10
const KEY_UP = 11

interface PassedEvent {
  type?: number
  key?: number
  down?: boolean
  fields?: Record<number, number>
}

interface Tap {
  /** Undefined for one that gets the events to every process. */
  pid: number | undefined
  types: number
  callback: bigint
  enabled: boolean
  waiting: { type: number; event?: PassedEvent }[]
}

/** The event taps of the simulated macOS, and the run loop of the thread. */
export function createEventTaps({ make, find, retain, release, holding }: Memory, isAllowed: () => boolean) {
  const taps = new Set<Tap>()
  /** The run loop's sources. */
  const sources: Ref[] = []
  const loop = make('other', {})
  // The source holds its port as its first member, and the port's content is the tap.
  const tapOf = (source: Ref) => find(find(source).members[0]!).content as Tap

  function open(pid: number | undefined, options: number, types: number, callback: bigint): Ref | null {
    // Option 1 is a tap that only listens; any other throws, and a lacking permission gives null.
    if (options !== 1) throw new Error('the tap holds up the user’s input')
    if (!isAllowed()) return null
    const tap: Tap = { pid, types, callback, enabled: true, waiting: [] }
    taps.add(tap)
    return make('other', tap)
  }

  return {
    functions: {
      CGEventTapCreate(place: number, _placement: number, options: number, types: number, callback: bigint) {
        if (place !== WITH_TARGET) throw new Error('the events have no target yet')
        return open(undefined, options, types, callback)
      },
      CGEventTapCreateForPid: (
        ...[pid, , options, types, callback]: [number, number, number, number, bigint]
      ) => open(pid, options, types, callback),
      CGEventTapEnable(port: Ref, enabled: boolean) {
        ;(find(port).content as Tap).enabled = enabled
      },
      CFMachPortCreateRunLoopSource: (_: null, port: Ref) => holding('other', {}, [retain(port)]),
      CFRunLoopGetCurrent: () => loop,
      CFRunLoopAddSource: (_loop: Ref, source: Ref) => void sources.push(retain(source)),
      CFRunLoopRemoveSource(_loop: Ref, source: Ref) {
        sources.splice(sources.indexOf(source), 1)
        release(source)
      },
      // Handles one event for each call, from the first source that has any, so a program repeats
      // it until nothing was handled.
      CFRunLoopRunInMode() {
        const tap = sources.map(tapOf).find(({ waiting }) => waiting.length > 0)
        if (!tap) return NOTHING_HANDLED
        const { type, event } = tap.waiting.shift()!
        const ref = make('other', event)
        koffi.decode(tap.callback, CALLBACK)(null, type, ref, null)
        // The event lives only during the callback, which has to read or retain what it needs.
        release(ref)
        return HANDLED_SOURCE
      },
    },

    /** Gives an event to the taps for the process that it goes to. They report it when the run loop runs. */
    pass(event: PassedEvent, pid: number): void {
      const type = event.type ?? (event.down ? KEY_DOWN : KEY_UP)
      const passed = { type, event: { ...event, fields: { ...event.fields, [TARGET_PROCESS]: pid } } }
      for (const tap of taps) {
        const isMeant = tap.pid === undefined || tap.pid === pid
        // Tests one bit by division, as shifts in JavaScript stop at 32 bits. For types 3072 and
        // type 10, 3072 / 1024 is 3, which is odd, so the tap wants it.
        if (tap.enabled && isMeant && Math.floor(tap.types / 2 ** type) % 2 === 1) tap.waiting.push(passed)
      }
    },

    /** What the system does with a tap whose program was slow. */
    turnOff(): void {
      // Events already waiting are still reported before this notice, and new ones are lost until
      // the tap is enabled again.
      for (const tap of taps) {
        tap.enabled = false
        tap.waiting.push({ type: TURNED_OFF })
      }
    },
  }
}
