import { randomUUID } from 'node:crypto'
import type { PvRecorder } from '@picovoice/pvrecorder-node'
import { Refusal, shows } from '../../program/commands/command.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Messages } from '../system/messages.ts'
import type { Objects } from '../system/objects.ts'
import type { AudioObjects } from './audio-objects.ts'
import { SETTING_IS_OFF, type SystemSound } from './sound-capture.ts'

const IS_PLAYING = 0x7069726f
const NOT_PERMITTED = 0x6e6f7065

const FRAME_LENGTH = 512
const DEVICE_MS = 1000
/** The first sound may come late. */
const SPARE_MS = 1000

type Recorder = Pick<PvRecorder, 'start' | 'stop' | 'release' | 'read' | 'getSelectedDevice' | 'sampleRate'>

/** Lists the devices by their names. A recorder is given its device's place in that list. */
export interface Recorders {
  getAvailableDevices(): string[]
  new (frameLength: number, place: number): Recorder
}

const loadRecorders = async (): Promise<Recorders> => (await import('@picovoice/pvrecorder-node')).PvRecorder

interface SystemSoundDeps {
  system: MacSystem
  objects: Objects
  messages: Messages
  audio: AudioObjects
}

/**
 * Records through a private device that delivers what other processes play. macOS keeps it from all other programs, and
 * removes it when this one ends.
 */
export function createSystemSound(
  { system: { functions: mac }, objects, messages, audio }: SystemSoundDeps,
  recorders = loadRecorders,
): SystemSound {
  const { text, yes } = objects

  function check(status: number): void {
    if (status === NOT_PERMITTED) throw new Refusal('inaudible', { message: `${SETTING_IS_OFF}.` })
    if (status !== 0)
      throw new Refusal('no-device', { message: `macOS gave no device for the sound (${status}).` })
  }

  /** Returns a tap on the sound of all processes but those with these audio objects. */
  function createTap(excluded: readonly number[]): { tap: number; id: Ref } {
    // The class comes with CoreAudio, which the read of the processes has loaded.
    const tapClass = messages.classOf('CATapDescription')
    if (!tapClass)
      throw new Refusal('unsupported', {
        message: 'Hearing what the computer plays needs macOS 14.2 or later.',
      })
    const list = objects.own(objects.createList(excluded.map(objects.number)))
    const empty = messages.object(tapClass, 'alloc')!
    const description = objects.own(
      messages.objectWith(empty, 'initStereoGlobalTapButExcludeProcesses:', list)!,
    )
    messages.setBoolean(description, 'setPrivate:', true)
    const tap: [number | null] = [null]
    check(mac.AudioHardwareCreateProcessTap(description, tap))
    return { tap: tap[0]!, id: messages.object(messages.object(description, 'UUID')!, 'UUIDString')! }
  }

  /** Returns a function that removes the device. */
  function createDevice(name: string, excluded: readonly number[]): () => void {
    return messages.pooled(() =>
      objects.release(() => {
        const { tap, id } = createTap(excluded)
        const device: [number | null] = [null]
        // With the user's own output in it, the device could disturb the sound of wireless headphones.
        const tapped = objects.dictionary([
          [text('uid'), id],
          [text('drift'), yes()],
        ])
        const description = objects.dictionary([
          [text('uid'), text(randomUUID())],
          [text('name'), text(name)],
          [text('private'), yes()],
          [text('tapautostart'), yes()],
          [text('taps'), objects.own(objects.createList([tapped]))],
        ])
        try {
          check(mac.AudioHardwareCreateAggregateDevice(description, device))
        } catch (error) {
          mac.AudioHardwareDestroyProcessTap(tap)
          throw error
        }
        return () => {
          mac.AudioHardwareDestroyAggregateDevice(device[0]!)
          mac.AudioHardwareDestroyProcessTap(tap)
        }
      }),
    )
  }

  /** Never opens another device, which could be the microphone. */
  async function openRecorder(name: string, signal: AbortSignal) {
    const Recorder = await recorders()
    let place = -1
    const isListed = async () => {
      place = Recorder.getAvailableDevices().indexOf(name)
      return place >= 0
    }
    const recorder = (await shows(isListed, DEVICE_MS, signal))
      ? new Recorder(FRAME_LENGTH, place)
      : undefined
    if (recorder?.getSelectedDevice() === name) return recorder
    recorder?.release()
    throw new Refusal('no-device', { message: 'The device for the sound of this computer did not appear.' })
  }

  async function readSound(recorder: Recorder, seconds: number, signal: AbortSignal) {
    const rate = recorder.sampleRate
    const samples = new Int16Array(Math.round(seconds * rate))
    const end = performance.now() + seconds * 1000 + SPARE_MS
    let filled = 0
    recorder.start()
    while (filled < samples.length && performance.now() < end) {
      signal.throwIfAborted()
      // While nothing plays, the device may deliver nothing, and a read then fails after a second.
      const frame = await recorder.read().catch(() => new Int16Array())
      const fitting = frame.subarray(0, samples.length - filled)
      samples.set(fitting, filled)
      filled += fitting.length
    }
    recorder.stop()
    return { samples: samples.subarray(0, filled), rate }
  }

  return {
    async record(seconds, own, signal) {
      const excluded = (audio.processes() ?? []).filter(({ pid }) => pid && own.has(pid))
      const name = `Jarn ${randomUUID()}`
      const removeDevice = createDevice(
        name,
        excluded.map(({ object }) => object),
      )
      try {
        const recorder = await openRecorder(name, signal)
        try {
          return await readSound(recorder, seconds, signal)
        } finally {
          recorder.release()
        }
      } finally {
        removeDevice()
      }
    },

    isPlaying: (own) =>
      (audio.processes() ?? []).some(
        ({ object, pid }) => pid && !own.has(pid) && audio.numberOf(object, IS_PLAYING) === 1,
      ),
  }
}
