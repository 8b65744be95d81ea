/*
 * Tests push-to-talk from the lines that the helper prints to the events that the character page
 * gets, together with the island, the voice slot and the helper's own requests. Fake timers place
 * each step exactly before or at the tap and ceiling limits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TAP_DEFER_MS } from '../../../shared/ipc/ptt.ts'
import { pushToTalkForTests } from '../push-to-talk.testing.ts'
import { HOLD_CEILING_MS } from './hold-state.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function ready() {
  const ptt = pushToTalkForTests()
  ptt.startReady()
  return {
    ...ptt,
    // Prints the press and the extra lines in one chunk, then waits until the press counts as a
    // hold.
    holdKeys(...lines: string[]) {
      ptt.child().print('down', ...lines)
      vi.advanceTimersByTime(TAP_DEFER_MS)
    },
    owner: () => ptt.voiceSlot.currentVoiceSlot().owner,
  }
}

test('a hold carries the time of the physical press and the audio from before it was confirmed', () => {
  const { child, seen, owner } = ready()
  // Taken before the wait below, so 'ptt:keydown' must carry the time of the press and not that of
  // its confirmation.
  const pressedAt = Date.now()
  child().print('guide-down', 'mic on')
  // The second line's audio is not valid base64, and no chunk for it may appear among the events.
  child().record('mic 12.5 0.25 AAAA', 'mic 13 0.1 not*base64')
  vi.advanceTimersByTime(TAP_DEFER_MS)
  expect(owner()).toBe('ptt_mic')
  child().print('up', 'mic off')
  // Audio that arrives after the release and 'mic off' must still be forwarded.
  child().record('mic 14 0.1 AAAA')

  expect(seen.events).toEqual([
    { ev: 'ptt:mic', args: [{ state: 'on' }] },
    { ev: 'ptt:mic-chunk', args: [{ endAt: 12.5, rms: 0.25, b64: 'AAAA' }] },
    { ev: 'ptt:keydown', args: [pressedAt] },
    { ev: 'ptt:down', args: ['guide'] },
    { ev: 'ptt:up' },
    { ev: 'ptt:mic', args: [{ state: 'off' }] },
    { ev: 'ptt:mic-chunk', args: [{ endAt: 14, rms: 0.1, b64: 'AAAA' }] },
  ])
  expect(owner()).toBe('free')
})

test('tells a hold from a tap by the times of the keys when their lines are read together', () => {
  const { child, seen, eventNames } = ready()
  // No timer runs between these lines, so only the printed times can tell: 100 ms apart is a tap,
  // and the 1500 ms below are a hold.
  child().print('at 5000', 'down', 'at 5100', 'up')
  expect([seen.taps, eventNames()]).toEqual([1, []])
  child().print('at 7000', 'down', 'mic on', 'at 8500', 'up', 'mic off')
  child().record('mic 8400 0.1 AAAA')
  expect(seen.taps).toBe(1)
  // Index 0 is the microphone going on. The press has the helper's own time, 7000.
  expect(seen.events[1]).toEqual({ ev: 'ptt:keydown', args: [7000] })
  expect(eventNames().slice(2)).toEqual(['ptt:down', 'ptt:up', 'ptt:mic', 'ptt:mic-chunk'])
})

// One millisecond before the limit a release is a tap and a cancel leaves no trace. At the limit
// the hold has opened, so the page must hear of its cancellation.
test.each([
  { end: 'up', afterMs: TAP_DEFER_MS - 1, taps: 1, events: [] },
  { end: 'cancel', afterMs: TAP_DEFER_MS - 1, taps: 0, events: [] },
  { end: 'cancel', afterMs: TAP_DEFER_MS, taps: 0, events: ['ptt:keydown', 'ptt:down', 'ptt:cancel'] },
])('"$end" after $afterMs ms sends nothing, and the next hold works', ({ end, afterMs, taps, events }) => {
  const { child, seen, eventNames, holdKeys } = ready()
  child().print('down')
  vi.advanceTimersByTime(afterMs)
  child().print(end)
  vi.advanceTimersByTime(TAP_DEFER_MS)
  expect([seen.taps, eventNames()]).toEqual([taps, events])
  holdKeys()
  expect(eventNames()).toEqual([...events, 'ptt:keydown', 'ptt:down'])
})

test.each([
  ['the user is signed out', { signedOut: true }, 'press not forwarded', 0],
  ['an onboarding page has the keys', { capturing: true }, 'press not forwarded', 1],
  ['there is no character window', { hasWindow: false }, 'no character window', 0],
])('opens no turn and stops the microphone when %s', (_name, change, reason, capturedHolds) => {
  const { world, child, seen, eventNames, holdKeys, owner } = ready()
  // Changed only after the start, so the helper is already running when the condition begins.
  Object.assign(world, change)
  holdKeys('mic on')
  child().record('mic 1 0.1 AAAA')
  expect(child().requests[0]).toBe(`mic-stop ${reason}`)
  expect(owner()).toBe('free')
  child().print('up')
  // The page may hear that the microphone goes on or off, but it must get neither audio nor key
  // events.
  expect(eventNames().filter((name) => name !== 'ptt:mic')).toEqual([])
  expect(seen).toMatchObject({ taps: 0, capturedHolds })
})

test.each(['keys', 'pill'])('a sleep of the computer cancels a hold of the %s', (source) => {
  const { hold, monitor, child, eventNames, holdKeys, owner } = ready()
  if (source === 'keys') holdKeys('mic on')
  else hold.handlePillTogglePtt()
  monitor.onSuspend()
  expect([eventNames().at(-1), owner()]).toEqual(['ptt:cancel', 'free'])
  // The release that comes after the sleep must not send the cancelled hold.
  child().print('up')
  expect(eventNames()).not.toContain('ptt:up')
})

test('cancels a hold at its own ceiling, stops the microphone and replaces the monitor', () => {
  const { child, children, eventNames, holdKeys, owner } = ready()
  holdKeys()
  // The first hold ends one second before its ceiling. If its timer were left running, it would
  // fire during the second hold, which must get its full time.
  vi.advanceTimersByTime(HOLD_CEILING_MS - 1000)
  child().print('up')
  holdKeys('mic on')
  vi.advanceTimersByTime(HOLD_CEILING_MS - 1)
  expect(eventNames()).not.toContain('ptt:cancel')

  vi.advanceTimersByTime(1)
  expect(eventNames().at(-1)).toBe('ptt:cancel')
  // The first helper is told to stop its microphone and is then ended, and a second one takes its
  // place.
  expect(children[0]).toMatchObject({ requests: ['mic-stop hold ceiling'], signals: ['SIGTERM'] })
  expect([children.length, owner()]).toEqual([2, 'free'])
})

test('the pill ends a key hold, whose late release does not end the pill’s own hold', () => {
  const { hold, child, seen, eventNames, holdKeys } = ready()
  holdKeys('mic on')
  // The first toggle sends the key hold, number 1, and the second opens the pill's own, number 2.
  expect(hold.handlePillTogglePtt()).toEqual({ holding: false, holdGenId: 1, source: null })
  expect(child().requests).toEqual(['mic-stop pill'])
  expect(hold.handlePillTogglePtt()).toEqual({ holding: true, holdGenId: 2, source: 'pill' })
  // The keys are let go only now. This release belongs to hold 1 and must leave hold 2 open.
  child().print('up')
  expect(eventNames().slice(-3)).toEqual(['ptt:up', 'ptt:keydown', 'ptt:down'])
  expect(seen).toMatchObject({ taps: 0, island: { listening: true } })

  expect(hold.settlePillOrActivePttHold('cancel')).toBe(true)
  // The page gets no event from this call, so 'ptt:down' is still the last one; only the island
  // changes.
  expect([eventNames().at(-1), seen.island.listening]).toEqual(['ptt:down', false])
  expect(hold.settlePillOrActivePttHold('cancel')).toBe(false)
})

test('the microphone takes the voice slot from playback and keeps it until the release', () => {
  const { voiceSlot, child, holdKeys, owner } = ready()
  const preempted = vi.fn()
  voiceSlot.onVoiceSlotPreempted(preempted)
  const playback = voiceSlot.acquireVoiceSlot('tts_playback').slotGenId
  holdKeys()
  expect(preempted).toHaveBeenCalledWith(expect.objectContaining({ owner: 'tts_playback', by: 'ptt_mic' }))
  expect(voiceSlot.isVoiceSlotChunkValid(playback)).toBe(false)
  // Playback gives back a slot that it has already lost, which must not free the microphone's.
  voiceSlot.releaseVoiceSlot(playback)
  expect([voiceSlot.acquireVoiceSlot('realtime_ambient').granted, owner()]).toEqual([false, 'ptt_mic'])

  child().print('up')
  expect(voiceSlot.acquireVoiceSlot('realtime_ambient').granted).toBe(true)
})
