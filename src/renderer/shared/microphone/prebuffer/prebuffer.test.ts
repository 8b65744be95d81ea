/*
 * Drives `PttPrebuffer` through whole holds with a fake microphone tap and hand-made helper
 * chunks, under a fake clock. That clock also governs `Date.now()`, so chunk end times, key-downs,
 * the linger and the distrust period share one timeline, and lengths can be compared exactly. A
 * scenario sets the helper's state, presses, lets sound arrive and reads what `stopPttPrebuffer`
 * returns; device state and diagnostic notes are checked where the result alone would not show the
 * path taken.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MicChoice } from '../choice/rules.ts'
import { fakeTap, helperChunk } from '../fake-tap.testing.ts'
import { PTT_MIC_LINGER_MS } from './device-feed.ts'
import { PREBUFFER_CAP_MS } from './hold-audio.ts'
import { PttPrebuffer } from './prebuffer.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp(choice?: Partial<MicChoice>) {
  const device = fakeTap(choice)
  const diagNote = vi.fn()
  const prebuffer = new PttPrebuffer({ openTap: device.openTap, onLevel() {}, diagNote })
  return {
    prebuffer,
    device,
    diagNote,
    press: (keyDownAt = Date.now()) => prebuffer.startPttPrebuffer({ hold: true, keyDownAt }),
    /** Lets `ms` pass, and delivers their sound through the page's device if it is open. */
    async deviceHears(level: number, ms: number) {
      // Time moves first because a device chunk is stamped with the current time as its end. The
      // wait also lets a pending device opening settle before sound is delivered.
      await vi.advanceTimersByTimeAsync(ms)
      device.hear(level, ms)
    },
    async helperHears(level: number, ms: number) {
      await vi.advanceTimersByTimeAsync(ms)
      prebuffer.ingestHelperMicChunk(helperChunk(level, ms))
    },
  }
}

it("keeps the helper's audio from the key-down on, although the hold is confirmed later", async () => {
  const { prebuffer, device, press, helperHears } = setUp()
  prebuffer.noteHelperMic('on')
  await helperHears(0.5, 100)
  // The 0.5 chunk now ends 10 ms before the key-down, beyond the half millisecond of tolerance, so
  // only 150 + 300 ms remain.
  await vi.advanceTimersByTimeAsync(10)
  const keyDownAt = Date.now()
  await helperHears(0.1, 150)
  press(keyDownAt)
  await helperHears(0.1, 300)
  expect(device.isOpen()).toBe(false)
  expect(prebuffer.stopPttPrebuffer()).toMatchObject({ ms: 450, headGapMs: 0 })
})

it('starts a second hold from the audio of the lingering device, and closes it after the linger', async () => {
  const { prebuffer, device, press, deviceHears } = setUp()
  press()
  await deviceHears(0.1, 400)
  expect(prebuffer.stopPttPrebuffer().ms).toBe(400)

  await deviceHears(0.1, 200)
  // One millisecond later than the previous chunk's end, since a chunk ending exactly at the
  // key-down would still count and add its 200 ms.
  const keyDownAt = Date.now() + 1
  await deviceHears(0.1, 100)
  press(keyDownAt)
  // Long enough to pass the end of the first linger, so the device survives only if the new press
  // has cancelled that timer.
  await deviceHears(0.1, PTT_MIC_LINGER_MS)
  expect(prebuffer.stopPttPrebuffer().ms).toBe(100 + PTT_MIC_LINGER_MS)

  await vi.advanceTimersByTimeAsync(PTT_MIC_LINGER_MS - 1)
  expect(device.isOpen()).toBe(true)
  await vi.advanceTimersByTimeAsync(1)
  expect(device.isOpen()).toBe(false)
})

// With 0 ms held, the stop comes while the device is still opening and not yet known to be
// wireless. A linger starts, and the opening must end it.
it.each([
  ['a Bluetooth input', { bluetoothInput: true }, true, 100],
  ['an input named like a headset', { label: 'Jabra Evolve' }, true, 100],
  ['a Bluetooth input that was still opening', { bluetoothInput: true }, true, 0],
  ['an unconfirmed hold', {}, false, 100],
])('closes the device at once after %s', async (_, choice, hold, heldMs) => {
  const { prebuffer, device, deviceHears } = setUp(choice)
  prebuffer.startPttPrebuffer({ hold })
  if (heldMs) await deviceHears(0.1, heldMs)
  prebuffer.stopPttPrebuffer()
  await vi.advanceTimersByTimeAsync(0)
  expect(device.isOpen()).toBe(false)
})

it('opens the device afresh when the lingering one has been unplugged', async () => {
  const { prebuffer, device, press, deviceHears } = setUp()
  press()
  await deviceHears(0.1, 400)
  prebuffer.stopPttPrebuffer()
  device.unplug()
  press()
  await deviceHears(0.1, 300)
  expect(prebuffer.stopPttPrebuffer().ms).toBe(300)
})

it('goes on with the next device when one is unplugged in mid-hold', async () => {
  const { prebuffer, device, press, deviceHears } = setUp()
  press()
  await deviceHears(0.1, 400)
  // The 400 ms belong to the hold and not to the device, so they outlive it: 400 + 300 = 700.
  device.unplug()
  await deviceHears(0.1, 300)
  expect(prebuffer.stopPttPrebuffer().ms).toBe(700)
})

it("appends the device's audio when the helper fails in mid-hold", async () => {
  const { prebuffer, press, helperHears, deviceHears } = setUp()
  prebuffer.noteHelperMic('on')
  press()
  await helperHears(0.1, 200)
  prebuffer.noteHelperMic('failed', 'no device')
  await deviceHears(0.2, 300)
  expect(prebuffer.stopPttPrebuffer()).toEqual({ chunks: expect.any(Array), ms: 500, headGapMs: 0 })
})

it('leaves a helper that sends only zeros, drops the zeros, and distrusts it for the next hold', async () => {
  const { prebuffer, press, helperHears, deviceHears } = setUp()
  prebuffer.noteHelperMic('on')
  press()
  // 500 ms of zeros exceed the 400 ms limit, which moves the hold to the device.
  await helperHears(0, 500)
  await deviceHears(0.2, 300)
  expect(prebuffer.stopPttPrebuffer()).toMatchObject({ ms: 300, captureFault: true })

  prebuffer.noteHelperMic('on')
  press()
  // The distrusted helper's chunk reaches only its ring. The device's chunk begins 70 ms after the
  // key-down, hence the gap.
  await helperHears(0.1, 70)
  await deviceHears(0.2, 300)
  expect(prebuffer.stopPttPrebuffer()).toEqual({ chunks: [expect.any(String)], ms: 300, headGapMs: 70 })
})

it('accepts zeros from a helper that has delivered sound in this hold', async () => {
  const { prebuffer, device, press, helperHears } = setUp()
  prebuffer.noteHelperMic('on')
  press()
  // The last three chunks hold 600 ms of zeros, over the limit, but the sound in the second has
  // ended the check for this hold.
  for (const level of [0, 0.1, 0, 0, 0]) await helperHears(level, 200)
  expect(device.isOpen()).toBe(false)
  expect(prebuffer.stopPttPrebuffer()).not.toHaveProperty('captureFault')
})

it("keeps the device's audio when a tap on the keys turns the helper on late in the hold", async () => {
  const { prebuffer, press, deviceHears } = setUp()
  press()
  // Beyond the 1000 ms within which a helper may still take over a hold.
  await deviceHears(0.1, 2000)
  prebuffer.noteHelperMic('on')
  prebuffer.noteHelperMic('off')
  await deviceHears(0.1, 500)
  expect(prebuffer.stopPttPrebuffer().ms).toBe(2500)
})

it('drops audio beyond the cap and notes that once', async () => {
  const { prebuffer, diagNote, press, deviceHears } = setUp()
  press()
  // The first chunk fits whole because the cap is tested before adding; both later ones are
  // refused, yet only the first refusal is noted.
  for (const ms of [PREBUFFER_CAP_MS, 100, 100]) await deviceHears(0.1, ms)
  expect(prebuffer.stopPttPrebuffer().ms).toBe(PREBUFFER_CAP_MS)
  expect(diagNote.mock.calls).toEqual([['ptt.prebuffer.full', PREBUFFER_CAP_MS]])
})
