/*
 * Finds the processes that record by walking down COM objects: from the device enumerator to the
 * connected inputs, from each input to its session manager, and from there to the sessions. Active
 * sessions yield process ids. Each level opens its objects inside `usingObjects` and returns plain
 * numbers, so no object is used after its callback has ended. The final answer separates whether a
 * microphone is in use at all from who uses it besides the helper.
 */
import type { MicrophoneUse } from '../../program/back.ts'
import { out } from '../system/api.ts'
import { type ComObject, comMethod, usingObjects } from '../system/com.ts'
import { type ComLibrary, idBytes } from '../system/com-library.ts'

const DEVICES_CLASS = 'bcde0395-e52f-467c-8e3d-c4579291692e'
const DEVICES_INTERFACE = 'a95664d2-9614-4f35-a746-de8db63617e6'
const SESSIONS_INTERFACE = '77aa99a0-1bd6-484f-8bc7-2c654c9a9b6f'
const OWNED_SESSION_INTERFACE = 'bfb7ff88-7239-4fc9-8fa2-07c950be9c6d'

const INPUT = 1
const CONNECTED = 1
const ANY_CONTEXT = 23
/** The state of a session that records now. */
const ACTIVE = 1

const FOUND = out('void *')

/**
 * The first number is the method's position in the object's table. Positions 0 to 2 belong to the
 * base interface of all COM objects, so an interface's own methods start at 3.
 */
const devices = { list: comMethod(3, 'int', 'uint32_t', FOUND) }
const deviceList = { length: comMethod(3, out('uint32_t')), at: comMethod(4, 'uint32_t', FOUND) }
const device = { activate: comMethod(3, 'void *', 'uint32_t', 'void *', FOUND) }
const sessionManager = { list: comMethod(5, FOUND) }
const sessionList = { length: comMethod(3, out('int')), at: comMethod(4, 'int', FOUND) }
const session = { queryInterface: comMethod(0, 'void *', FOUND), state: comMethod(3, out('int')) }
const ownedSession = { pid: comMethod(14, out('uint32_t')) }

type Method = ReturnType<typeof comMethod>

/**
 * The method writes its result into the one-element array. If that stays null, the number is 0: an
 * empty list, or a session that isn't active.
 */
function numberOf(object: ComObject, method: Method): number {
  const number: [number | null] = [null]
  method.call(object, number)
  return number[0] ?? 0
}

/** A device may be unplugged, and a session may end, while they are read. */
function unlessGone(read: () => number[]): number[] {
  try {
    return read()
  } catch {
    return []
  }
}

const numbersBelow = (length: number) => Array.from({ length }, (_, at) => at)

/** Tells which processes record, by the sessions of all microphones. */
export function createMicrophoneUse(
  com: Pick<ComLibrary, 'create'>,
  /** The program file of a process. */
  pathOf: (pid: number) => string | undefined,
  helper = process.execPath,
): MicrophoneUse {
  // Gives one process id, or none for a session that isn't recording.
  const recorderOf = (list: ComObject, at: number) =>
    usingObjects((next) => {
      const found = next((object) => sessionList.at.call(list, at, object))
      if (numberOf(found, session.state) !== ACTIVE) return []
      // The process id is not on the session's basic interface, so the same session is asked for
      // the extended one.
      const owned = next((object) =>
        session.queryInterface.call(found, idBytes(OWNED_SESSION_INTERFACE), object),
      )
      return [numberOf(owned, ownedSession.pid)]
    })

  const recordersOf = (input: ComObject) =>
    usingObjects((next) => {
      const manager = next((object) =>
        device.activate.call(input, idBytes(SESSIONS_INTERFACE), ANY_CONTEXT, null, object),
      )
      const list = next((object) => sessionManager.list.call(manager, object))
      const places = numbersBelow(numberOf(list, sessionList.length))
      return places.flatMap((at) => unlessGone(() => recorderOf(list, at)))
    })

  return async () => {
    const enumerator = com.create(DEVICES_CLASS, DEVICES_INTERFACE)
    if (!enumerator) return { device: false }
    const pids = usingObjects((next) => {
      // The enumerator exists already; storing it here puts it in the care of `usingObjects`, like
      // the objects that the calls below return.
      next((object) => (object[0] = enumerator))
      const list = next((object) => devices.list.call(enumerator, INPUT, CONNECTED, object))
      return numbersBelow(numberOf(list, deviceList.length)).flatMap((at) =>
        unlessGone(() =>
          usingObjects((open) => recordersOf(open((object) => deviceList.at.call(list, at, object)))),
        ),
      )
    })
    // The process that records for push-to-talk is another one of this program.
    const isHelper = (pid: number) => pathOf(pid)?.toLowerCase() === helper.toLowerCase()
    // A process that records from two microphones is listed once. One whose path is unknown
    // doesn't match the helper and stays in the list.
    const recorders = [...new Set(pids)].filter((pid) => !isHelper(pid))
    // `device` counts the helper too: if only the helper records, it is true and `recorders` is
    // empty.
    return { device: pids.length > 0, recorders: recorders.map((pid) => ({ pid, ancestors: [] })) }
  }
}
