import { centreOf } from '../../../shared/desktop/frame.ts'
import type { ElementActions, Elements, Windows } from '../../program/back.ts'
import { type Command, numbersOf, Refusal, requestOf } from '../../program/commands/command.ts'
import type { WindowsApi } from '../system/api.ts'
import { readText } from '../system/text.ts'
import type { OpenWindows } from './open-windows.ts'

const READ_AND_WRITE = 0xc0000000
const SHARED = 3
const OPEN_EXISTING = 3

const SCREEN_INFO_SIZE = 22
const CURSOR_ROW_AT = 6
const LAST_SHOWN_ROW_AT = 16

const EVENT_SIZE = 20
const KEY_EVENT = 1
const ENTER = 0x0d
/** More events at once may not fit into the console's queue. */
const UNITS_AT_ONCE = 500

const ROOT_OWNER = 3

interface ConsolesDeps {
  api: WindowsApi
  openWindows: Pick<OpenWindows, 'titleOf' | 'pidOf'>
  windows: Pick<Windows, 'raise'>
  elements: Pick<Elements, 'dump'>
  elementActions: ElementActions
}

/** A press or release of a key that types the code unit. */
function keyRecord(unit: number, down: boolean): Buffer {
  const record = Buffer.alloc(EVENT_SIZE)
  record.writeUInt16LE(KEY_EVENT)
  record.writeInt32LE(Number(down), 4)
  record.writeUInt16LE(1, 8)
  record.writeUInt16LE(unit === ENTER ? ENTER : 0, 10)
  record.writeUInt16LE(unit, 14)
  return record
}

/**
 * Reads, types into and brings forward the console of a process. The helper leaves its own console for it, so each
 * command needs a process of its own.
 */
export function createConsoleCommand(deps: ConsolesDeps): Command {
  const { api, openWindows, windows, elements, elementActions } = deps

  function withPart<T>(name: 'CONIN$' | 'CONOUT$', use: (part: number) => T): T {
    const part = api.CreateFileW(name, READ_AND_WRITE, SHARED, null, OPEN_EXISTING, 0, 0)
    if (part <= 0) throw new Refusal('no-console')
    try {
      return use(part)
    } finally {
      api.CloseHandle(part)
    }
  }

  const read = (lines: number) =>
    withPart('CONOUT$', (screen) => {
      const info = Buffer.alloc(SCREEN_INFO_SIZE)
      if (!api.GetConsoleScreenBufferInfo(screen, info)) throw new Refusal('no-console')
      const width = info.readInt16LE()
      const last = Math.max(info.readInt16LE(CURSOR_ROW_AT), info.readInt16LE(LAST_SHOWN_ROW_AT))
      const first = Math.max(0, last - lines + 1)
      const rows = Array.from({ length: last - first + 1 }, (_, at) =>
        readText((text) => {
          const length: [number | null] = [null]
          // The place is passed as its column and row in one number.
          return api.ReadConsoleOutputCharacterW(screen, text, width, (first + at) << 16, length)
            ? length[0]!
            : 0
        }, width).trimEnd(),
      )
      return { ok: true, text: rows.join('\n').trimEnd() }
    })

  function write({ text = '', enter = false }: { text?: string; enter?: boolean }) {
    const typed = text.replace(/\r?\n/g, '\r') + (enter ? '\r' : '')
    withPart('CONIN$', (input) => {
      for (let at = 0; at < typed.length; at += UNITS_AT_ONCE) {
        const units = [...Array(Math.min(UNITS_AT_ONCE, typed.length - at)).keys()].map((next) =>
          typed.charCodeAt(at + next),
        )
        const records = units.flatMap((unit) => [keyRecord(unit, true), keyRecord(unit, false)])
        const written: [number | null] = [null]
        if (!api.WriteConsoleInputW(input, Buffer.concat(records), records.length, written))
          throw new Refusal('write-failed')
      }
    })
    return { ok: true }
  }

  /** A console within a terminal has a hidden window, which the terminal's window owns. */
  async function focus(title: string | undefined, signal: AbortSignal) {
    const id = api.GetAncestor(api.GetConsoleWindow(), ROOT_OWNER)
    if (!id) throw new Refusal('no-window')
    await windows.raise({ id, pid: openWindows.pidOf(id) })
    if (!title || openWindows.titleOf(id).includes(title)) return { ok: true }
    const rows = (await elements.dump({ window: id, focusedWindow: true }, signal)).elements
    const tab = rows.find(({ tag, label }) => tag === 'tab' && label.includes(title))
    if (!tab) throw new Refusal('no-tab')
    await elementActions.act(centreOf(tab), { kind: 'select' })
    return { ok: true }
  }

  return async ({ args, input, signal }) => {
    const [word, pid, more] = args
    const [process] = numbersOf([pid]) as [number]
    api.FreeConsole()
    if (!api.AttachConsole(process)) throw new Refusal('no-console')
    if (word === 'read') return read(numbersOf([more])[0]!)
    if (word === 'write') return write(requestOf(input))
    if (word === 'focus') return focus(more, signal)
    throw new Refusal('usage')
  }
}
