/*
 * Covers the turn-taking rules with tables of inputs and expected results. The tests concentrate
 * on boundaries: levels equal to the threshold, durations just short of the minimum, and a held
 * turn one millisecond too old. Levels, durations and most times are given as plain numbers, so no
 * audio is needed.
 */
import { expect, test } from 'vitest'
import { shouldTriggerBargeIn } from './barge-in.ts'
import { EarlyTurnMerger } from './early-turn-merger.ts'
import { continuationEndpointMs } from './end-of-turn.ts'
import { AdaptiveEnergyVad } from './energy-vad.ts'
import { computeSpokenTruncateMs } from './spoken-truncate.ts'

// The floor starts at -50, so the threshold starts at -38. Steady noise at -45 draws the floor
// there, and -45 + 12 = -33. At -80 the sum falls below the fixed -40, which then holds.
test.each([
  ['noise below the threshold raises it', -45, -33],
  ['a quiet room leaves the fixed threshold', -80, -40],
  ['speech does not move it', -20, -38],
  ['digital silence does not move it', -120, -38],
])('detector: %s', (_, level, threshold) => {
  const vad = new AdaptiveEnergyVad({ thresholdDbfs: -40, marginDb: 12, initialNoiseFloorDbfs: -50 })
  // Each frame keeps 95% of the old floor, so after 500 frames nothing noticeable remains of the
  // start value.
  for (let frame = 0; frame < 500; frame++) vad.isSpeechDbfs(level)
  expect(vad.effectiveThresholdDbfs()).toBeCloseTo(threshold)
  // A level equal to the threshold is not speech.
  expect(vad.isSpeechDbfs(vad.effectiveThresholdDbfs())).toBe(false)
})

// "yeah yeah yeah" is within three words but has three phrases, one too many for a backchannel.
// The Japanese row has no Latin letters and triggers by duration, with 200 ms exactly meeting the
// minimum.
test.each([
  [{ transcript: 'wait', bluetoothEchoRisk: true }, 'transcript'],
  [{ transcript: 'okay stop' }, 'transcript'],
  [{ transcript: 'yeah yeah yeah' }, 'transcript'],
  [{ transcript: 'Uh-huh, okay.', sustainedSpeechMs: 9000 }, 'backchannel-suppressed'],
  [{ transcript: 'I', bluetoothEchoRisk: true, sustainedSpeechMs: 9000 }, 'bluetooth-echo-guard'],
  [{ transcript: '待って', sustainedSpeechMs: 200, minSpeechMs: 200 }, 'sustained-speech'],
  [{ sustainedSpeechMs: 199, minSpeechMs: 200 }, 'below-duration'],
  [{ transcript: 'wait', responding: false }, 'not-responding'],
])('barge-in with %j is decided by %s', (inputs, reason) => {
  expect(shouldTriggerBargeIn({ responding: true, bluetoothEchoRisk: false, ...inputs }).reason).toBe(reason)
})

test.each([
  ['Open Notes.', 1],
  ['', 2],
  ['open Notes,', 2],
  ['Send it to.', 2],
  ['so I’m', 2],
])('after %j the turn ends at silence length %i', (text, silenceMs) => {
  // The lengths 1 and 2 merely mark which of the two limits was chosen.
  expect(continuationEndpointMs(text, { minSilenceMs: 1, maxSilenceMs: 2 })).toBe(silenceMs)
})

// In turn: the new text repeats the held one from its start, the held one already ends with the
// new one, a trailing break is cut, a full stop is kept, and a partial word is no repeat.
test.each([
  ['can you open the...', 'Can you open the notes app', 'Can you open the notes app'],
  ['open my notes app', 'notes app.', 'open my notes app'],
  ['remind me to...—', ' call  mom', 'remind me to call mom'],
  ['Open Notes.', 'And Mail', 'Open Notes. And Mail'],
  ['open', 'opener', 'open opener'],
])('joins %j and %j', (held, next, text) => {
  const merger = new EarlyTurnMerger()
  merger.holdUnspoken(held)
  expect(merger.mergeWith(next)).toEqual({ text, merged: true, previous: held })
  expect(merger.pending()).toBe('')
})

test('a held turn grows while it is fresh and is dropped when it is stale', () => {
  const merger = new EarlyTurnMerger(100)
  merger.holdUnspoken('remind me', 1000)
  merger.holdUnspoken('to call', 1100)
  // The second hold at 1100 restarted the limit of 100 ms, so 1200 is just in time and 1201 is too
  // late.
  expect(merger.pending(1200)).toBe('remind me to call')
  expect(merger.mergeWith('mom', 1201)).toEqual({ text: 'mom', merged: false, previous: '' })
})

// Latency above the played time clamps to 0. A value that isn't finite counts as 0, so NaN latency
// leaves 900.6, rounded to 901, and infinite playback gives 0.
test.each([
  [900, 1200, 0],
  [900.6, Number.NaN, 901],
  [Number.POSITIVE_INFINITY, 10, 0],
  [900, 100, 800],
])('of %d ms played with %d ms of latency, %d ms were heard', (played, latency, heard) => {
  expect(computeSpokenTruncateMs(played, latency)).toBe(heard)
})
