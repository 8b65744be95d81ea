/*
 * Drives `LineMicrophone` through the line's input, with fake tracks, a fake sender and simulated
 * time. Most cases set up a race: a hold ends, a window opens or the device vanishes while an open
 * or a track swap is still pending. `delayNextOpen` and a withheld `replaceTrack` promise keep
 * that step pending until the test settles it. The assertions then check which tracks are live and
 * enabled, and what the user or the line was told.
 */
import { expect, test } from 'vitest'
import { connectedInput, inputsOf } from '../input.testing.ts'

/**
 * Well beyond the 4000 ms for which a released device is kept, so a pending release has surely
 * run.
 */
const LONG_MS = 30_000

test('a push-to-talk line hears only during a hold, gives the device back, and opens it for the next', async () => {
  const { input, tracks, sender, callbacks, pass } = await connectedInput()
  expect(tracks[0]!.enabled).toBe(false)
  input.beginPttCapture()
  expect(tracks[0]!.enabled).toBe(true)
  await pass(LONG_MS)
  input.endPttCapture()
  // The track is silenced at once but stays live, because a hold that follows within the delay can
  // use it without a new open.
  expect(tracks[0]).toMatchObject({ enabled: false, readyState: 'live' })

  await pass(LONG_MS)
  expect(tracks[0]!.readyState).toBe('ended')
  input.beginPttCapture()
  await pass()
  expect(tracks[1]).toMatchObject({ enabled: true, readyState: 'live' })
  // The release empties the sender with null, and the next hold puts in the new track; the
  // connection itself stays.
  expect(sender.replaceTrack.mock.calls).toEqual([[null], [tracks[1]]])
  expect(callbacks.onMicDevice.mock.calls.flat()).toEqual([true, false, true])
})

test.each(['succeeds', 'fails'])('a stale re-open that %s leaves the newer hold alone', async (outcome) => {
  // The first press waits on this open. The cancel and the second press each change the sequence
  // number, so when the open settles its number no longer matches: a stream is stopped, and a
  // failure is reported without ending the line.
  const { input, line, tracks, sender, delayNextOpen, pass } = await connectedInput({ lazy: true })
  const stale = delayNextOpen()
  input.beginPttCapture()
  await pass()
  input.cancelPttCapture('test')
  input.beginPttCapture()
  await pass()

  if (outcome === 'fails') stale.fail('NotReadableError')
  else stale.succeed()
  await pass()
  expect(line.life.fail).not.toHaveBeenCalled()
  expect(input.capturing).toBe(true)
  expect(tracks.filter(({ readyState }) => readyState === 'live')).toEqual([tracks[0]])
  expect(sender.replaceTrack.mock.calls).toEqual([[tracks[0]]])
})

test('a failed re-open for the current hold ends the line with the reason', async () => {
  const { input, line, delayNextOpen, pass } = await connectedInput({ lazy: true })
  const open = delayNextOpen()
  input.beginPttCapture()
  await pass()
  open.fail('NotReadableError')
  await pass()
  expect(line.life.fail).toHaveBeenCalledWith(expect.stringContaining('Another app is using your mic'))
})

test('a failed track swap ends the line', async () => {
  const { input, line, sender, pass } = await connectedInput({ lazy: true })
  sender.replaceTrack.mockRejectedValue(new Error('closed'))
  input.beginPttCapture()
  await pass()
  expect(line.life.fail).toHaveBeenCalledWith('Voice connection failed')
})

test.each([
  ['nothing', { readyState: 'ended' }],
  ['a window', { readyState: 'live', enabled: true }],
])('when a hold ends during the track swap and %s follows, the track is %j', async (next, state) => {
  const { input, tracks, sender, pass } = await connectedInput({ lazy: true })
  // Holds the swap open, so that the cancel lands after the new device was adopted but before it
  // goes live. If nothing wants the microphone when the swap resolves, the device is released at
  // once; a window that opened meanwhile keeps it.
  const swap = Promise.withResolvers<void>()
  sender.replaceTrack.mockReturnValueOnce(swap.promise)
  input.beginPttCapture()
  await pass()
  input.cancelPttCapture('test')
  if (next === 'a window') input.windowOpened()
  swap.resolve()
  await pass()
  expect(tracks).toMatchObject([state])
})

test('the release that a hold scheduled does not close the device of a later window', async () => {
  const { input, tracks, pass } = await connectedInput({ lazy: true })
  input.beginPttCapture()
  input.cancelPttCapture('test')
  // Starting a use clears the pending release timer. Without that, the timer from the cancelled
  // hold would fire while the window is still listening.
  input.windowOpened()
  await pass(LONG_MS)
  expect(tracks.at(-1)).toMatchObject({ readyState: 'live', enabled: true })
  input.windowClosed({ keepDevice: false })
  await pass(LONG_MS)
  expect(input.deviceOpen).toBe(false)
})

test.each([
  ['during a hold', ['Your mic disconnected. Reopening it…'], true],
  ['on a hands-free line', ['Your mic disconnected. Reconnecting…'], true],
  ['in a window', ['Your mic disconnected. Hold the key to talk.'], false],
  ['between holds', [], false],
])('a device lost %s shows %j, and is opened again: %s', async (when, issues, reopened) => {
  const { input, line, tracks, callbacks, pass } = await connectedInput({
    pttMode: when !== 'on a hands-free line',
  })
  if (when === 'during a hold') input.beginPttCapture()
  if (when === 'in a window') input.windowOpened()
  // Drops calls made during the setup, so that only a close caused by the loss is counted.
  line.window.close.mockClear()
  tracks[0]!.dispatchEvent(new Event('ended'))
  await pass()
  expect(callbacks.onMicIssue.mock.calls.flat()).toEqual(issues)
  expect(input.deviceOpen).toBe(reopened)
  expect(tracks.slice(1)).toMatchObject(reopened ? [{ enabled: true }] : [])
  expect(line.window.close).toHaveBeenCalledTimes(when === 'in a window' ? 1 : 0)
})

test('a hands-free line gets its microphone back although a hold came and went during the re-open', async () => {
  const { input, tracks, pass } = await connectedInput({ pttMode: false })
  // Three re-opens overlap here: one for the loss, one for the hold and one when the hold ends.
  // Each use that starts or ends makes the earlier re-open stale, so exactly one live track may
  // remain.
  input.audioServiceGone()
  input.beginPttCapture()
  input.cancelPttCapture('test')
  await pass()
  expect(tracks.filter(({ readyState }) => readyState === 'live')).toMatchObject([{ enabled: true }])
})

test.each([
  [['desk', 'other'], true],
  [[], true],
  [['other'], false],
])('after a device change that lists %j the device is open: %s', async (ids, isOpen) => {
  const { input, mediaDevices, micChooser, pass } = await connectedInput()
  // The open device is "desk". Its absence from a list counts as a loss only if the list names
  // other devices; an empty list leaves the device open.
  micChooser.describeMicInputs.mockResolvedValue(inputsOf(...ids))
  mediaDevices.dispatchEvent(new Event('devicechange'))
  await pass()
  expect(input.deviceOpen).toBe(isOpen)
})

test('a track that ended unnoticed is replaced at the press', async () => {
  const { input, tracks, pass } = await connectedInput()
  // `stop` sets the track to ended without firing an event, so the watch stays quiet and only the
  // check at the press can notice it.
  tracks[0]!.stop()
  input.beginPttCapture()
  await pass()
  expect(tracks[1]).toMatchObject({ enabled: true, readyState: 'live' })
})

test('a system mute is shown only while the line listens', async () => {
  const { input, tracks, callbacks } = await connectedInput()
  // Between holds this mute shows no message; the one below, during a hold, accounts for the
  // single call expected.
  tracks[0]!.dispatchEvent(new Event('mute'))
  input.beginPttCapture()
  tracks[0]!.dispatchEvent(new Event('mute'))
  expect(callbacks.onMicIssue.mock.calls).toEqual([['Your mic is muted by the system.']])
})

test('a muted hands-free line hears a hold and is muted again after it', async () => {
  const { input, tracks } = await connectedInput({ pttMode: false })
  input.setMuted(true)
  // During a hold only the draw gate can silence the track. The mute is kept and applies again
  // once the hold ends.
  input.beginPttCapture()
  expect(tracks[0]!.enabled).toBe(true)
  input.endPttCapture()
  expect(tracks[0]!.enabled).toBe(false)
})

test.each(['dispose', 'releaseMic'] as const)('a device that opens after %s is closed again', async (end) => {
  const { input, tracks, delayNextOpen, pass } = await connectedInput({ lazy: true })
  const open = delayNextOpen()
  // A window and not a hold, because a release does nothing while a hold is capturing. Both
  // endings change the sequence number while the open is pending, so the late stream is stopped
  // and never adopted.
  input.windowOpened()
  await pass()
  input[end]()
  open.succeed()
  await pass()
  expect(tracks).toMatchObject([{ readyState: 'ended' }])
})
