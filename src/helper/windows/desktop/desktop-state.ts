import type { Facts } from '../../program/back.ts'
import type { WindowsApi } from '../system/api.ts'
import { readText } from '../system/text.ts'
import type { OpenWindows } from './open-windows.ts'
import type { Integrity, Processes } from './processes.ts'

const READ_OBJECTS = 1
const NAME = 2
const NAME_ROOM = 256
const USER_DESKTOP = 'Default'

interface DesktopStateDeps {
  api: WindowsApi
  windows: OpenWindows
  processes: Processes
  own: Integrity
  blocksInput(pid: number): boolean
}

const isElevated = (integrity: Integrity | undefined) =>
  integrity && { elevated: integrity === 'high' || integrity === 'system' }

/** Tells why input may not arrive: a locked screen, a program with more rights, a program that hangs. */
export function createDesktopState({ api, windows, processes, own, blocksInput }: DesktopStateDeps) {
  /** The desktop that gets the input; undefined when Windows refuses its name, as for the secure desktop. */
  function inputDesktop(): string | undefined {
    const desktop = api.OpenInputDesktop(0, 0, READ_OBJECTS)
    if (!desktop) return undefined
    const name = readText((text) => {
      const size: [number | null] = [null]
      // The size counts bytes and the closing zero.
      return api.GetUserObjectInformationW(desktop, NAME, text, NAME_ROOM, size) ? (size[0] ?? 2) / 2 - 1 : 0
    }, NAME_ROOM)
    api.CloseDesktop(desktop)
    return name
  }

  function factsOf(hwnd: number, pid: number) {
    const integrity = pid ? processes.integrityOf(pid) : undefined
    const blocked = pid !== 0 && blocksInput(pid)
    return {
      hwnd,
      pid,
      ...(integrity && { integrity }),
      ...isElevated(integrity),
      hung: hwnd !== 0 && windows.isHung(hwnd),
      blocksInput: blocked,
      ...(blocked && { reason: 'it runs as administrator' }),
    }
  }

  return (about: { hwnd?: number; pid?: number }): Facts<'desktopstate'> => {
    const started = performance.now()
    const front = windows.front()
    const desktop = inputDesktop()
    const target =
      about.hwnd ?? (about.pid && windows.list().find(({ pid }) => pid === about.pid)?.id) ?? undefined
    return {
      locked: desktop !== USER_DESKTOP,
      ...(desktop && { inputDesktop: desktop }),
      self: { pid: process.ppid, integrity: own, ...isElevated(own) },
      foreground: factsOf(front, front && windows.pidOf(front)),
      ...(target ? { target: factsOf(target, windows.pidOf(target)) } : {}),
      ms: Math.round(performance.now() - started),
    }
  }
}
