import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { fromWav } from '../../../../practice/speech/pcm.ts'
import { createDesk } from '../stand-in/desk.testing.ts'
import { withSystemSound } from '../stand-in/system-sound.testing.ts'
import { createMessages } from '../system/messages.ts'
import { createObjects } from '../system/objects.ts'
import { createAudioObjects } from './audio-objects.ts'
import { createSoundCaptureCommand } from './sound-capture.ts'
import { createSystemSound } from './system-sound.ts'

const folder = mkdtempSync(join(tmpdir(), 'jarn-system-sound-'))
afterAll(() => rmSync(folder, { recursive: true }))
afterEach(() => void vi.useRealTimers())

/**
 * Louder than the music, 5000 against 300, so a capture that failed to leave out pid 71 would show
 * in the samples and in the peak.
 */
const JARN = { pid: 71, sample: 5000 }
const MUSIC = { pid: 80, sample: 300 }

function setUp(playing = [JARN, MUSIC]) {
  const { state, recorders, system, left } = withSystemSound(createDesk([]))
  state.playing = playing
  const objects = createObjects(system)
  const [messages, audio] = [createMessages(system), createAudioObjects(system)]
  const command = createSoundCaptureCommand(
    createSystemSound({ system, objects, messages, audio }, async () => recorders),
  )
  const path = join(folder, 'played.wav')
  // The tests share this path, and a file from an earlier one would break the check that a refusal
  // writes none.
  rmSync(path, { force: true })
  return {
    state,
    left,
    path,
    // 72 is a process of Jarn that uses no sound.
    capture: async () =>
      command({
        args: ['--seconds=0.5', `--out=${path}`, '--exclude-pids=71,72'],
        input: '',
        signal: new AbortController().signal,
      }),
  }
}

test('records what other processes play, and removes its device', async () => {
  const { capture, path, left } = setUp()
  // The peak is 20 × log10(300 / 32768), about -40.8 dB.
  expect(await capture()).toMatchObject({ ok: true, duration_ms: 500, silent: false, peak_db: -40.8 })
  const { samples, rate } = fromWav(readFileSync(path))
  // The set has one value, so each sample is the music's alone.
  expect([samples.length / rate, ...new Set(samples)]).toEqual([0.5, MUSIC.sample])
  expect(left()).toBe(0)
})

test('reports silence when no other process plays', async () => {
  // If no samples come, the read loop ends only at its deadline on this clock: 500 ms asked for
  // plus 1000 ms to spare.
  vi.useFakeTimers({ toFake: ['performance'] })
  const { capture } = setUp([JARN])
  expect(await capture()).toMatchObject({ ok: true, silent: true })
})

test.each<[string, object, string]>([
  [
    'macOS delivers zeros without the permission',
    { permission: 'silently denied' },
    'System Audio Recording',
  ],
  ['the app that plays is muted', { playing: [{ pid: 80, sample: 0 }] }, 'muted'],
  ['macOS refuses the permission', { permission: 'denied' }, 'System Audio Recording'],
  ['this version of macOS has no taps', { hasTaps: false }, 'macOS 14.2'],
  ['the recorder does not list the device', { recorderFault: 'not listed' }, 'did not appear'],
  ['the recorder opens the microphone', { recorderFault: 'opens another' }, 'did not appear'],
])('refuses and records nothing when %s', async (_, fault, message) => {
  const { state, capture, path, left } = setUp()
  Object.assign(state, fault)
  await expect(capture()).rejects.toMatchObject({ facts: { message: expect.stringContaining(message) } })
  expect([existsSync(path), left()]).toEqual([false, 0])
})
