/*
 * Runs the microphone against a fake recorder and a fake clock, to check the conversion and timing
 * of frames, the loss of a device and the reasons for refusing to open. The local `open` moves the
 * clock just far enough for opening to finish; each test then advances it to make frames due.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Microphone } from '../program/back.ts'
import { createMicrophone } from './microphone.ts'

const START = 1_000_000

beforeEach(() => void vi.useFakeTimers({ now: START }))
afterEach(() => void vi.useRealTimers())

async function open(
  microphone: Microphone,
  heard: Parameters<Microphone['open']>[0] = vi.fn(),
  lost = vi.fn(),
) {
  // Opening waits for timers that only the fake clock fires, so awaiting it before advancing would
  // hang. Joining both promises also catches a refusal as soon as it comes. The 5 ms are shorter
  // than the 10 ms between looks, so no frame is read yet.
  const opening = microphone.open(heard, lost)
  await Promise.all([opening, vi.advanceTimersByTimeAsync(5)])
}

/** Its samples count up, 512 in each frame. */
function fakeRecorder(device = 'Microphone (USB Audio)') {
  let next = 0
  return {
    start: vi.fn(),
    stop: vi.fn(),
    release: vi.fn(),
    getSelectedDevice: () => device,
    readSync: vi.fn(() => Int16Array.from({ length: 512 }, () => ++next)),
  }
}

test('reads the complete frames, and converts them to 24 kHz without a gap', async () => {
  const recorder = fakeRecorder()
  const microphone = createMicrophone({ openRecorder: async () => recorder })
  const sounds: { endAt: number; b64: string }[] = []
  await open(microphone, (sound) => sounds.push(sound))
  // Frames fall due 52, 84 and 116 ms after the start and are read at the looks at 60, 90 and 120.
  // The fourth, due at 148, stays unread.
  vi.advanceTimersByTime(3 * 32 + 30)
  expect(sounds.map(({ endAt }) => endAt - sounds[0]!.endAt)).toEqual([0, 32, 64])
  const bytes = Buffer.concat(sounds.map(({ b64 }) => Buffer.from(b64, 'base64')))
  // A Buffer can be a view into a larger block of memory, hence the offset; its length counts
  // bytes, two for each sample.
  const samples = new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length / 2)
  // Each 512 samples become 768. Sample 768 opens the second frame and must be 768 × 2 / 3 = 512,
  // the last sample of the first frame, which proves that it was carried over.
  expect(samples).toHaveLength(3 * 768)
  // Two thirds of the way at each step, from the silence before the first frame.
  expect(samples.every((sample, at) => sample === Math.round((at * 2) / 3))).toBe(true)

  microphone.close()
  vi.advanceTimersByTime(500)
  expect(sounds).toHaveLength(3)
  expect(recorder.release).toHaveBeenCalledOnce()
})

test('reports a device that stops delivering sound, and closes it', async () => {
  const recorder = fakeRecorder()
  const lost = vi.fn()
  await open(createMicrophone({ openRecorder: async () => recorder }), vi.fn(), lost)
  // Stopping fails too, to show that the recorder is released all the same.
  for (const method of [recorder.readSync, recorder.stop])
    method.mockImplementation(() => {
      throw new Error('no device')
    })
  vi.advanceTimersByTime(500)
  expect(lost.mock.calls).toEqual([['no-sound']])
  expect(recorder.release).toHaveBeenCalledOnce()
})

test('does not start a wireless microphone, one under a closed lid, and one that is closed before it has opened', async () => {
  const wireless = fakeRecorder('Headset (WH-1000XM4 Hands-Free)')
  await expect(open(createMicrophone({ openRecorder: async () => wireless }))).rejects.toThrow(
    'wireless-input',
  )
  const slow = fakeRecorder()
  const microphone = createMicrophone({
    async openRecorder() {
      // The keys were released while this thread was held up.
      setTimeout(() => microphone.close())
      return slow
    },
  })
  await expect(open(microphone)).rejects.toThrow('closed')
  const covered = fakeRecorder('MacBook Pro Microphone')
  const underLid = createMicrophone({ openRecorder: async () => covered, isLidClosed: async () => true })
  await expect(open(underLid)).rejects.toThrow('lid-closed')
  // A refused recorder was already created, so it must be released once although it never started.
  for (const { start, release } of [wireless, slow, covered]) {
    expect(start).not.toHaveBeenCalled()
    expect(release).toHaveBeenCalledOnce()
  }
})

// A definite answer wins over the name in both directions; only undefined leaves the decision to
// the name.
test.each([
  ['Jabra Elite 8', true, true],
  ['Beats Studio', false, false],
  ['Beats Studio', undefined, true],
  ['Jabra Elite 8', undefined, false],
])('refuses "%s", whose connection is wireless: %s', async (name, isWireless, isRefused) => {
  const recorder = fakeRecorder(name)
  const microphone = createMicrophone({ openRecorder: async () => recorder, isWireless: () => isWireless })
  const opened = await open(microphone).then(
    () => '',
    ({ message }) => message,
  )
  expect(opened).toBe(isRefused ? 'wireless-input' : '')
  microphone.close()
})
