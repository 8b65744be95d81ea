import koffi from 'koffi'
import type { PersonInput, WatchInput } from '../../program/back.ts'
import { EVENT_TAP_CALLBACK, type MacSystem, type Ref } from '../system/functions.ts'
import { runWaitingSources } from '../system/run-loop.ts'
import { isOwnEvent } from './events.ts'

const LOOK_EVERY_MS = 20

/** At this place, the events already have their target. */
const WITH_TARGET = 2
const LAST = 1
const LISTEN_ONLY = 1
const TARGET_PROCESS = 40

const KEY_DOWN = 10
/** The presses of all buttons and of the keys, and the wheel. */
const TYPES = [1, 3, 25, KEY_DOWN, 22].reduce((mask, type) => mask + 2 ** type, 0)
/** The system has turned the tap off, because this program was slow or another one asked for it. */
const FIRST_TYPE_OF_TURNED_OFF = 0xfffffffe

/** Returns a function that listens to the user's own input through event taps. */
export function createWatchInput(system: MacSystem): WatchInput {
  const { functions: mac, constant } = system

  /** Returns a function that closes the tap; undefined when the system gives none. */
  function openTap(pid: number | 'any', acted: (input: PersonInput) => void): (() => void) | undefined {
    let port: Ref | null = null
    const callback = koffi.register((_proxy: Ref, type: number, event: Ref) => {
      if (type >= FIRST_TYPE_OF_TURNED_OFF) mac.CGEventTapEnable(port!, true)
      else if (!isOwnEvent(mac, event))
        acted({
          kind: type === KEY_DOWN ? 'key' : 'pointer',
          at: Date.now(),
          pid: pid === 'any' ? Number(mac.CGEventGetIntegerValueField(event, TARGET_PROCESS)) : pid,
        })
      return event
    }, EVENT_TAP_CALLBACK)
    const how = [LAST, LISTEN_ONLY, TYPES, callback, null] as const
    port = pid === 'any' ? mac.CGEventTapCreate(WITH_TARGET, ...how) : mac.CGEventTapCreateForPid(pid, ...how)
    if (!port) {
      koffi.unregister(callback)
      return undefined
    }
    const source = mac.CFMachPortCreateRunLoopSource(null, port, 0)
    const place = [mac.CFRunLoopGetCurrent(), source, constant('kCFRunLoopDefaultMode')] as const
    mac.CFRunLoopAddSource(...place)
    return () => {
      mac.CGEventTapEnable(port, false)
      mac.CFRunLoopRemoveSource(...place)
      mac.CFRelease(source)
      mac.CFRelease(port)
      koffi.unregister(callback)
    }
  }

  return async function watchInput(pids, acted) {
    if (!mac.CGPreflightListenEventAccess()) return undefined
    const taps = pids === 'any' ? [openTap(pids, acted)] : pids.map((pid) => openTap(pid, acted))
    // A process that has ended gets no tap.
    const open = taps.filter((close) => close !== undefined)
    if (open.length === 0) return undefined
    const timer = setInterval(() => runWaitingSources(system), LOOK_EVERY_MS)
    return () => {
      clearInterval(timer)
      for (const close of open) close()
    }
  }
}
