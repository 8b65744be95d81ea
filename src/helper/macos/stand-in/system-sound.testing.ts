import koffi from 'koffi'
import { vi } from 'vitest'
import type { Declaration } from '../../program/foreign-functions.ts'
import type { Recorders } from '../desktop/system-sound.ts'
import { DECLARATIONS, type MacSystem, MESSAGES, type Ref } from '../system/functions.ts'
import type { createDesk } from './desk.testing.ts'
import { throughC } from './memory.testing.ts'

const FIRST_OBJECT = 100
const NOT_PERMITTED = 0x6e6f7065
const NO_SUCH_OBJECT = 0x216f626a
const MICROPHONE = { name: 'MacBook Pro Microphone' }
/** Each sample that the microphone records. */
const ROOM = 9999
/** How long a read waits for a device that delivers nothing. */
const READ_MS = 1000

interface Tap {
  id: string
  /** What the program gave as audio objects of processes. */
  excluded: unknown[]
}

interface Device {
  name: unknown
  /** Undefined for one that delivers no sound of other processes. */
  tap?: Tap | undefined
}

/** Adds the sound of processes to a simulated macOS, with the recorder of its devices. */
export function withSystemSound({ system, memory }: ReturnType<typeof createDesk>) {
  const { find, make, text } = memory
  const state = {
    hasTaps: true,
    permission: 'granted' as 'granted' | 'silently denied' | 'denied',
    /** The processes that play. All samples of one have the same value, which is 0 for a muted one. */
    playing: [] as { pid: number; sample: number }[],
    /** What the recorder does with a new device: it lacks it in its list, or opens the microphone in its place. */
    recorderFault: undefined as 'not listed' | 'opens another' | undefined,
  }
  const taps = new Map<number, Tap>()
  const devices = new Map<number, Device>()
  let last = 1000
  /** The class of the taps belongs to CoreAudio, which is loaded for the first of its functions. */
  let isLoaded = false

  const contentOf = (ref: Ref | undefined) => ref && find(ref).content
  function fieldsOf(ref: Ref): Record<string, Ref> {
    const { content, members } = find(ref, 'dictionary')
    return Object.fromEntries((content as string[]).map((name, at) => [name, members[at]!]))
  }

  function property(object: number, address: bigint): Uint32Array {
    isLoaded = true
    const selector = Buffer.from(koffi.decode(address, 'uint8_t', 4) as number[])
      .reverse()
      .toString('latin1')
    const process = state.playing[object - FIRST_OBJECT]
    const values: Record<string, number[]> = {
      'prs#': state.playing.map((_, at) => FIRST_OBJECT + at),
      ppid: [process?.pid ?? 0],
      piro: [Number(Boolean(process))],
    }
    return Uint32Array.from(values[selector]!)
  }

  /** Adds the tap or the device, and writes its number. */
  function add<Thing>(things: Map<number, Thing>, thing: Thing, result: bigint): number {
    things.set(++last, thing)
    koffi.encode(result, 'uint32_t', last)
    return 0
  }

  const functions = {
    AudioObjectSetPropertyData: () => 0,
    AudioObjectGetPropertyDataSize(...call: [number, bigint, number, Ref, bigint]) {
      koffi.encode(call[4], 'uint32_t', property(call[0], call[1]).byteLength)
      return 0
    },
    AudioObjectGetPropertyData(...call: [number, bigint, number, Ref, bigint, bigint]) {
      const values = property(call[0], call[1])
      koffi.encode(call[5], 'uint32_t', [...values], values.length)
      return 0
    },
    AudioHardwareCreateProcessTap: (description: Ref, result: bigint) =>
      state.permission === 'denied' ? NOT_PERMITTED : add(taps, contentOf(description) as Tap, result),
    AudioHardwareDestroyProcessTap: (tap: number) => (taps.delete(tap) ? 0 : NO_SUCH_OBJECT),
    AudioHardwareCreateAggregateDevice(description: Ref, result: bigint) {
      const { name, taps: tapped, private: isPrivate, tapautostart: starts } = fieldsOf(description)
      const ids = (tapped ? find(tapped, 'list').members : []).map((tap) => contentOf(fieldsOf(tap).uid))
      const works = contentOf(isPrivate) && contentOf(starts)
      const tap = works ? [...taps.values()].find(({ id }) => ids.includes(id)) : undefined
      return add(devices, { name: contentOf(name), tap }, result)
    },
    AudioHardwareDestroyAggregateDevice: (device: number) => (devices.delete(device) ? 0 : NO_SUCH_OBJECT),
    objc_getClass: (name: string) =>
      name !== 'CATapDescription' || (state.hasTaps && isLoaded) ? text(name) : null,
  }
  const messages = {
    objectFor(ref: Ref, selector: Ref) {
      const message = contentOf(selector)
      if (message === 'alloc') return make('other', { id: `tap ${++last}`, excluded: [] } satisfies Tap)
      return message === 'UUIDString' ? text((contentOf(ref) as Tap).id) : ref
    },
    objectWith(tap: Ref, _selector: Ref, list: Ref) {
      Object.assign(contentOf(tap) as Tap, { excluded: find(list, 'list').members.map(contentOf) })
      return tap
    },
    setBoolean: (tap: Ref) => void find(tap),
  }
  const declared = { ...DECLARATIONS.CoreAudio, ...DECLARATIONS.AppKit, ...MESSAGES } as Record<
    string,
    Declaration
  >
  const callable = (answers: Record<string, (...args: never[]) => unknown>) =>
    Object.fromEntries(
      Object.entries(answers).map(([name, answer]) => [name, throughC(declared[name]!, answer)]),
    )

  /** What each sample of the device is; undefined while it delivers nothing. */
  function sampleOf({ tap }: Device): number | undefined {
    const objects = state.playing.map((_, at) => FIRST_OBJECT + at)
    if (!tap || state.permission !== 'granted') return 0
    if (!tap.excluded.every((each) => objects.includes(each as number))) return 0
    const heard = state.playing.filter((_, at) => !tap.excluded.includes(objects[at]))
    return heard.length > 0 ? heard.reduce((sum, { sample }) => sum + sample, 0) : undefined
  }

  const listed = (): Device[] => [
    MICROPHONE,
    ...(state.recorderFault === 'not listed' ? [] : devices.values()),
  ]
  const recorders: Recorders = class {
    static getAvailableDevices = () => listed().map(({ name }) => String(name))
    readonly sampleRate = 16_000
    readonly #length: number
    readonly #device: Device
    constructor(length: number, place: number) {
      this.#length = length
      this.#device = (state.recorderFault !== 'opens another' && listed()[place]) || MICROPHONE
    }
    getSelectedDevice = () => String(this.#device.name)
    start() {}
    stop() {}
    release() {}
    async read() {
      const sample = this.#device === MICROPHONE ? ROOM : sampleOf(this.#device)
      if (sample !== undefined) return new Int16Array(this.#length).fill(sample)
      vi.advanceTimersByTime(READ_MS)
      throw new Error('The device delivers nothing.')
    }
  }

  return {
    state,
    recorders,
    system: {
      ...system,
      functions: { ...system.functions, ...callable(functions) },
      messages: { ...system.messages, ...callable(messages) },
    } as MacSystem,
    /** How many taps and devices the program has left behind. */
    left: () => taps.size + devices.size,
  }
}
