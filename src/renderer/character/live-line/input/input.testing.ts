/*
 * Builds a line with its real input on top of fake devices, a fake audio graph and a fake clock.
 * The audio stubs go in first, then the fake services, then the line, whose input is opened and
 * given a sender. Tests steer the result through shared objects: the room's level is what the
 * analyser hears, and the track list grows with each device that opens. Time moves only when a
 * test passes it, and the globals are restored when the test finishes.
 */
import { onTestFinished, vi } from 'vitest'
import { summarizeInputs } from '../../../shared/microphone/choice/inputs.ts'
import type { MicChoice } from '../../../shared/microphone/choice/rules.ts'
import { fakeLine, memoryStorage } from '../line.testing.ts'
import { createLineInput } from './line-input.ts'

/**
 * Stopping changes the state without firing an ended event, as a real track does. A test that
 * needs the event dispatches it itself.
 */
export class FakeTrack extends EventTarget {
  label = 'Desk Microphone'
  enabled = true
  readyState = 'live'
  getSettings = () => ({ deviceId: 'desk' })

  stop(): void {
    this.readyState = 'ended'
  }
}

/**
 * Both getters return the same array, so every track counts as an audio track.
 */
export const streamOf = (...tracks: FakeTrack[]) =>
  ({ getTracks: () => tracks, getAudioTracks: () => tracks }) as unknown as MediaStream

export const inputsOf = (...ids: string[]) =>
  summarizeInputs(ids.map((deviceId) => ({ deviceId, label: deviceId }))).summary

export const choiceOf = (fields: Partial<MicChoice> = {}): MicChoice => ({
  deviceId: '',
  label: 'Desk Microphone',
  reason: 'system-default',
  inputs: inputsOf('desk'),
  bluetoothInput: false,
  bluetoothOutput: false,
  ...fields,
})

/** Installs a fake clock and an audio graph whose analyser hears `room.level`. */
function installFakeAudio() {
  // The stubs read this object at each call, so a test can change the level or make the source
  // fail midway.
  const room = { level: 0.1, sourceFails: false }
  vi.useFakeTimers()
  vi.stubGlobal('requestAnimationFrame', (step: () => void) => setTimeout(step, 17))
  // Takes the fake clearTimeout, because the fake timers are already installed. Stubbed earlier,
  // it would hold the real one and could not cancel a fake frame.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
  vi.stubGlobal(
    'AnalyserNode',
    class {
      getFloatTimeDomainData = (samples: Float32Array) => samples.fill(room.level)
    },
  )
  vi.stubGlobal(
    'AudioContext',
    class {
      state = 'running'
      async resume() {}
      async close() {}
      createMediaStreamSource() {
        if (room.sourceFails) throw new Error('no source')
        return { connect() {}, disconnect() {} }
      }
    },
  )
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  return room
}

/** Fake devices on a fake clock. `tracks` lists every track that was opened. */
export function fakeInputServices(choice = choiceOf()) {
  const room = installFakeAudio()
  const tracks: FakeTrack[] = []
  function openDevice(): MediaStream {
    tracks.push(new FakeTrack())
    return streamOf(tracks.at(-1)!)
  }
  const mediaDevices = Object.assign(new EventTarget(), { getUserMedia: vi.fn(async () => openDevice()) })
  const micChooser = {
    chooseMicDevice: async () => choice,
    describeMicInputs: vi.fn(async () => choice.inputs),
    noteInputOk: vi.fn(),
    noteInputFaint: vi.fn(() => false),
    noteInputSilent: vi.fn(() => false),
  }
  const jarn = { reportMicFailure: vi.fn(), setRealtimeMicKind: vi.fn() }
  const notePttLevel = vi.fn()
  const services = { mediaDevices, micChooser, jarn, notePttLevel, storage: memoryStorage() }
  return { services, tracks, room, openDevice }
}

/** A connected line with its real input, on fake devices. */
export async function connectedInput({ pttMode = true, lazy = false, choice = choiceOf() } = {}) {
  const { services, tracks, room, openDevice } = fakeInputServices(choice)
  const fake = fakeLine({ pttMode })
  const input = fake.use('input', createLineInput(fake.line, services))
  const sender = { replaceTrack: vi.fn(async (_track: unknown) => {}) }
  await input.open({ lazy })
  input.attachSender(sender as unknown as RTCRtpSender)
  // Passing 0 ms still lets pending promises and timers that are due run.
  const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

  return {
    ...fake,
    ...services,
    input,
    room,
    tracks,
    sender,
    pass,
    /** The next open of the device waits until the test settles it. */
    delayNextOpen() {
      const { promise, resolve, reject } = Promise.withResolvers<MediaStream>()
      // Applies to one call only; later opens succeed at once again. The track is created when the
      // test lets the open succeed, so it is absent from the list until then.
      services.mediaDevices.getUserMedia.mockReturnValueOnce(promise)
      return {
        succeed: () => resolve(openDevice()),
        fail: (name: string) => reject(new DOMException('', name)),
      }
    },
    async hold(ms = 1000) {
      input.beginPttCapture()
      await pass(ms)
      input.endPttCapture()
    },
    /** Acknowledges a commit and delivers its transcript. Resolves with whether the gate took it. */
    async transcribe(text: string) {
      const itemId = `item_${fake.line.turns.commitSeq + 1}`
      // The commit has to come before the settling: the gate takes a transcript only when the
      // commit number has risen and the item is the latest one committed.
      fake.line.turns.commit(itemId)
      fake.line.turns.land(text)
      const settled = input.settleTranscriptGate(text, itemId)
      await pass()
      return settled
    },
  }
}
