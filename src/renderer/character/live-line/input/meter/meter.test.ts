/*
 * Runs the level loop, the input probe and the judging of a hold through a connected input, with
 * simulated time and a room whose loudness the tests set. `pass` moves the time on, and the
 * assertions look at what comes out: levels, interruptions, the reason a capture ended, and
 * messages to the user. The limits are not imported, so the durations here have to stay on the
 * right side of the constants in the code under test.
 */
import { expect, test, vi } from 'vitest'
import { choiceOf, connectedInput } from '../input.testing.ts'

test('a push-to-talk line runs no timer between holds, and reports the level during one', async () => {
  const { input, callbacks, notePttLevel, pass } = await connectedInput()
  await pass(1000)
  // A loop that finds no capture on a push-to-talk line stops itself and reports 0 as it does so,
  // hence one call and no timer left.
  expect(callbacks.onLevel.mock.calls).toEqual([[0]])
  expect(vi.getTimerCount()).toBe(0)

  input.beginPttCapture()
  await pass(200)
  expect(callbacks.onLevel).toHaveBeenLastCalledWith(expect.closeTo(0.1))
  expect(notePttLevel).toHaveBeenCalledWith(expect.closeTo(0.1))
  input.dispose()
  expect(callbacks.onLevel).toHaveBeenLastCalledWith(0)
  expect(vi.getTimerCount()).toBe(0)
})

test.each([
  ['a hands-free line', {}, true],
  ['a push-to-talk line', { pttMode: true }, false],
  ['a muted line', { muted: true }, false],
  ['a silent voice', { playing: false }, false],
  ['Bluetooth output', { bluetoothOutput: true }, false],
])('sustained speech with %s interrupts: %j, %s', async (_, given, interrupts) => {
  const { pttMode, muted, playing, bluetoothOutput } = {
    pttMode: false,
    muted: false,
    playing: true,
    bluetoothOutput: false,
    ...given,
  }
  const { input, line, pass } = await connectedInput({ pttMode, choice: choiceOf({ bluetoothOutput }) })
  input.setMuted(muted)
  line.output.playing = playing
  // Stops the voice as a real interruption would. The speech goes on for the rest of the 2000 ms
  // and could otherwise trigger a second time.
  line.interrupt.mockImplementation(() => {
    line.output.playing = false
  })
  await pass(2000)
  expect(line.interrupt.mock.calls.flat()).toEqual(
    interrupts ? [{ reason: 'voice barge-in (sustained-speech)' }] : [],
  )
})

test('short noises do not add up to a barge-in', async () => {
  const { line, room, pass } = await connectedInput({ pttMode: false })
  line.output.playing = true
  // Ten loud bursts of 120 ms make 1200 ms of speech in total, but each quiet burst sets the run
  // back to 0.
  for (let burst = 0; burst < 20; burst++) {
    room.level = burst % 2 ? 0.001 : 0.3
    await pass(120)
  }
  expect(line.interrupt).not.toHaveBeenCalled()
})

test.each([
  ['hold-ceiling', false],
  ['wallclock-backstop', true],
])('a hold whose release was lost is sent by the %s', async (reason, sourceFails) => {
  const { input, room, callbacks, pass } = await connectedInput({ lazy: true })
  // With a failed source there is no level to read, so hot time stays at 0 and only the wall clock
  // can end the hold.
  room.sourceFails = sourceFails
  input.beginPttCapture()
  await pass(200_000)
  expect(callbacks.onCaptureEnd.mock.calls).toEqual([[{ committed: true, reason }]])
})

test('a starved timer does not count its gap as time with a live microphone', async () => {
  const { input, pass } = await connectedInput()
  input.beginPttCapture()
  await pass(100)
  // Moves the clock without running the timers. The next sample adds at most 250 ms of hot time,
  // and about 130 s in total is still under the 150 s wall-clock limit, so neither limit ends the
  // hold.
  vi.setSystemTime(Date.now() + 130_000)
  await pass(100)
  expect(input.capturing).toBe(true)
})

test.each([
  ['speech and then quiet', 0.002, 0.1, { committed: true, reason: 'endpointer' }],
  ['speech in a loud room', 0.1, 0.13, { committed: true, reason: 'endpointer' }],
  ['only the room’s noise', 0.02, 0.03, { committed: false, reason: 'no-speech' }],
])('a capture that no key holds ends after %s', async (_, noise, speech, end) => {
  const { input, room, callbacks, pass } = await connectedInput()
  input.beginPttCapture(undefined, null, null, { held: false })
  for (const [level, ms] of [
    [noise, 500],
    [speech, 500],
    [noise, 10_000],
  ] as const) {
    room.level = level
    await pass(ms)
  }
  expect(callbacks.onCaptureEnd.mock.calls).toEqual([[end]])
})

test.each([
  ['Open Notes.', false],
  ['Open Notes and', true],
])('after a pause that follows %j the capture is open: %s', async (partial, isOpen) => {
  const { input, line, room, pass } = await connectedInput()
  room.level = 0.2
  // Level and pause are the same in both cases, so the partial transcript alone decides whether
  // the capture stays open.
  line.turns.partial = partial
  input.beginPttCapture(undefined, null, null, { held: false })
  await pass(1000)
  room.level = 0.002
  await pass(800)
  expect(input.capturing).toBe(isOpen)
})

test.each([
  [0, 1000, false, 'No sound reached the mic. Switching back to your default input.'],
  [0.003, 1000, true, 'Your voice was faint on the Mac mic. Switching back to your headset.'],
  [0, 300, true, undefined],
])('a hold at level %d for %i ms is sent: %s', async (level, ms, isSent, issue) => {
  const { room, micChooser, callbacks, sentTypes, hold } = await connectedInput()
  // True selects the messages that announce a switch of input. The 300 ms hold never gets that
  // far: it is under the 400 ms of hot time needed for a judgement, so it is sent without a
  // message. A peak of 0.003 lies between 0.0002 and 0.01, which counts as faint but is still
  // sent.
  micChooser.noteInputSilent.mockReturnValue(true)
  micChooser.noteInputFaint.mockReturnValue(true)
  room.level = level
  const warn = vi.spyOn(console, 'warn')
  await hold(ms)
  // Warnings are sent to analytics.
  expect(JSON.stringify(warn.mock.calls)).not.toContain('Desk Microphone')
  warn.mockRestore()
  expect(sentTypes().includes('input_audio_buffer.commit')).toBe(isSent)
  expect(callbacks.onMicIssue.mock.calls.flat()).toEqual(issue ? [issue] : [])
})
