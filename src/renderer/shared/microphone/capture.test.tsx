/*
 * Runs the capture code in a real browser against a synthetic tone, from the PCM conversion to the
 * tap and the recorder. The shared set-up feeds an oscillator into a media stream and wraps it in
 * the dependencies that a capture asks for, so no physical microphone is involved. The tests watch
 * the sound that comes through and the state of the track, which shows whether the device was
 * closed.
 */
import { expect, it, onTestFinished } from 'vitest'
import { userEvent } from 'vitest/browser'
import { soon } from '../../../../tests/soon.testing.ts'
import { summarizeInputs } from './choice/inputs.ts'
import { micChoiceFor } from './choice/rules.ts'
import type { MicrophoneDeps } from './open-microphone.ts'
import { floatInputRms, prebufferToWav, SAMPLE_RATE, toBase64Pcm16 } from './pcm.ts'
import { createPcmTap } from './pcm-tap.ts'
import { startMic } from './recording.ts'

/** A microphone that hears a steady tone. */
async function toneMicrophone() {
  // Audio runs only after a gesture.
  await userEvent.keyboard('a')
  const context = new AudioContext()
  onTestFinished(() => context.close())
  const destination = context.createMediaStreamDestination()
  const tone = new OscillatorNode(context)
  tone.connect(destination)
  tone.start()
  const { stream } = destination
  const switches = { allowBluetoothMic: false, overrideSuspended: false }
  const deps: MicrophoneDeps = {
    media: { getUserMedia: async () => stream },
    // An empty list has no labels, so this choice is the system default with an empty device id.
    chooseMicDevice: async () => micChoiceFor(summarizeInputs([]), null, switches),
    reportMicFailure() {},
  }
  return { deps, stream, track: stream.getAudioTracks()[0]! }
}

it('makes a WAV file that the browser decodes to the same samples, clipped to full scale', async () => {
  // The uneven chunks must be joined in order, and 2 and -2 must come back as 1 and -1.
  const chunks = [Float32Array.of(0, 0.5), Float32Array.of(-0.25, 2, -2)].map(toBase64Pcm16)
  const { buffer } = prebufferToWav({ chunks })
  // Decoding resamples to the context's rate, so another rate here would change the samples.
  const decoded = await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(buffer)
  expect([...decoded.getChannelData(0)]).toEqual(
    [0, 0.5, -0.25, 1, -1].map((sample) => expect.closeTo(sample, 3)),
  )
})

it("delivers the microphone's samples until it is aborted, and then closes the device", async () => {
  const { deps, track } = await toneMicrophone()
  const tap = new AbortController()
  let rms = 0
  await createPcmTap(deps)((samples) => {
    rms = floatInputRms(samples)
  }, tap.signal)
  // A full-scale sine has an RMS of 1/√2, about 0.707.
  await soon(() => rms).toBeCloseTo(Math.SQRT1_2, 1)
  tap.abort()
  expect(track.readyState).toBe('ended')
})

it('closes a device that opens after the abort', async () => {
  const { deps, stream, track } = await toneMicrophone()
  const tap = new AbortController()
  // The abort comes while the device is opening, so the stream arrives for a caller that has
  // already gone.
  deps.media.getUserMedia = async () => {
    tap.abort()
    return stream
  }
  await expect(createPcmTap(deps)(() => {}, tap.signal)).rejects.toThrow()
  expect(track.readyState).toBe('ended')
})

it.each([
  ['its own device', false, 'ended'],
  ['a borrowed stream', true, 'live'],
])('keeps what it has recorded from %s when the track stays muted', async (_, borrows, readyState) => {
  const { deps, stream, track } = await toneMicrophone()
  const levels: number[] = []
  const recording = await startMic(deps, {
    stream: borrows ? stream : undefined,
    onLevel: (rms) => levels.push(rms),
  })
  await soon(() => levels.at(-1)).toBeGreaterThan(0.5)
  // Only the event is faked: the tone goes on sounding, so the recording has to react to the event
  // and not to silence.
  track.dispatchEvent(new Event('mute'))
  // One silent reading alone is no sign of the end, since a busy machine's audio has gaps.
  await soon(() => [levels.at(-1), track.readyState]).toEqual([0, readyState])
  const blob = await recording.stop()
  expect(blob?.type).toContain('audio/webm')
  expect(blob?.size).toBeGreaterThan(0)
})
