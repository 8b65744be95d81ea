/*
 * Runs a real Speech against a fake live speaker, output state and storage, and checks which lines
 * reach the speaker, with which options, and which turns are recorded. The clock is fake, so the
 * start of an ask, the repeat window and the age of a lost line change only when a test advances
 * it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { OutputState } from '../../../shared/ipc/audio.ts'
import { RecentConversation } from '../../shared/conversation/recent-conversation.ts'
import { OUTPUT_PROBE_BUDGET_MS } from './muted-output.ts'
import { type LiveSpeaker, LOST_LINE_RESPEAK_MS } from './speakers.ts'
import { SPEECH_CONTRACT_KEY, SPEECH_MUTED_KEY, Speech, VOICE_DEDUPE_WINDOW_MS } from './speech.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * With nothing stored, every key reads as null: the voice is on and so is the contract, since only
 * "1" mutes and only "0" switches the contract off.
 */
function setUp(stored: Record<string, string> = {}) {
  const recent = new RecentConversation()
  const outputState = vi.fn(async (): Promise<OutputState> => ({ muted: false, volume: 0.5 }))
  const showHint = vi.fn()
  const speaker = vi.fn<LiveSpeaker>(() => true)
  const speech = new Speech({
    recent,
    outputState,
    showHint,
    storage: { getItem: (key) => stored[key] ?? null },
  })
  speech.registerRealtimeSpeaker(speaker)
  return {
    speech,
    speaker,
    outputState,
    showHint,
    heard: () => speaker.mock.calls.map(([line]) => line),
    turns: () => recent.recentTurns().map(({ text }) => text),
  }
}

it('shapes a line by its tag, unless the contract is off', async () => {
  const tag = { route: 'ambient', kind: 'ack', lookup: 'fast' } as const
  const { speech, heard, turns } = setUp()
  // The contract drops this line, which leaves an empty text. That returns before a turn is
  // recorded, so neither list below holds it.
  expect(await speech.speak('Looking it up.', undefined, tag)).toBe(false)
  expect(await speech.speak('[warm] It is **ready**.')).toBe(true)
  expect([heard(), turns()]).toEqual([['It is ready.'], ['It is ready.']])
  expect(await setUp({ [SPEECH_CONTRACT_KEY]: '0' }).speech.speak('Looking it up.', undefined, tag)).toBe(
    true,
  )
})

// The third line ends with a question but also states something, so it takes the full-answer path
// and comes out whole. The question budget is for a line like the second, which only asks.
it.each([
  ['On it.', { ack: true }, { loopLine: true, loopAck: true }],
  ['Which of the two Annas in your contacts do you mean?', {}, { loopLine: true }],
  [
    'Your flight leaves at two from Terminal 2, gate B12, on Friday. Do you want me to add it to your calendar?',
    {},
    { loopLine: true },
  ],
  [
    'The shop opens at nine on every weekday and closes at five.',
    { ask: 'when is it open' },
    { loopLine: true, conversational: true, ask: 'when is it open' },
  ],
])('hands the loop line "%s" over with its options', async (line, given, options) => {
  const { speech, speaker } = setUp()
  await speech.speakLoopLine(line, given)
  expect(speaker.mock.calls).toEqual([[line, options]])
})

it('says each line and one acknowledgement for an ask, also when they arrive together', async () => {
  const { speech, heard } = setUp()
  // No ask has started, so equal wording does not count as a repeat here.
  await Promise.all([speech.speak('Tea is ready.'), speech.speak('Tea is ready.')])
  expect(heard()).toHaveLength(2)

  speech.noteAskStarted()
  // All four wait for the output state together, and the repeat check runs after that wait. "One
  // moment." falls to the acknowledgement before it, and "saved!" has the same key as "Saved.".
  await Promise.all([
    speech.speakLoopLine('Opening Notes.', { ack: true }),
    speech.speak('One moment.'),
    speech.speakLoopLine('Saved.'),
    speech.speak('saved!'),
  ])
  expect(heard().slice(2)).toEqual(['Opening Notes.', 'Saved.'])

  // Beats are tied to an ask by its start time. Without this millisecond both asks would share one
  // time, and "Saved." would still be a repeat.
  vi.advanceTimersByTime(1)
  speech.noteAskStarted()
  expect(await speech.speak('Saved.')).toBe(true)
  // A beat counts while its age is below the window, so at 8001 ms the earlier "Saved." no longer
  // blocks this one.
  vi.advanceTimersByTime(VOICE_DEDUPE_WINDOW_MS + 1)
  expect(await speech.speak('Saved.')).toBe(true)
})

it('remembers a deferred line, but not one that the speaker failed on', async () => {
  const { speech, speaker } = setUp()
  speaker.mockImplementationOnce(() => {
    throw new Error('closed')
  })
  // The error is caught and counts as a refusal, so no beat is recorded and the same line can
  // still go to the deferred speaker below.
  expect(await speech.speakLoopLine('Saved.')).toBe(false)

  const deferred = vi.fn()
  speech.registerRealtimeSpeaker(null)
  speech.setDeferredSpeaker(deferred)
  // Both give false for different reasons: the first was deferred, not taken, and the second is a
  // repeat of it. Loop lines are compared by wording even before an ask.
  expect([await speech.speakLoopLine('Saved.'), await speech.speakLoopLine('Saved.')]).toEqual([false, false])
  expect(deferred).toHaveBeenCalledTimes(1)
})

it('records but does not speak while the voice is muted', async () => {
  const { speech, heard, turns } = setUp({ [SPEECH_MUTED_KEY]: '1' })
  await speech.speak('Saved.')
  expect([heard(), turns()]).toEqual([[], ['Saved.']])
})

it('shows the hint once for each muting of the output', async () => {
  const { speech, outputState, showHint } = setUp()
  // The rows run on one Speech, so the hint counts add up. The same line can be spoken again
  // because no ask has started.
  const steps: [OutputState, spoken: boolean, hints: number][] = [
    [{ muted: true, volume: 0.5 }, false, 1],
    [{ muted: false, volume: -1 }, true, 1],
    [{ muted: false, volume: 0 }, false, 1],
    [{ muted: false, volume: 0.2 }, true, 1],
    [{ muted: true, volume: 0.2 }, false, 2],
  ]
  for (const [state, spoken, hints] of steps) {
    outputState.mockResolvedValue(state)
    expect([await speech.speak('Saved.'), showHint.mock.calls.length]).toEqual([spoken, hints])
  }
})

it('speaks in order when the output does not answer, and not at all after a stop', async () => {
  const { speech, outputState, heard } = setUp()
  outputState.mockReturnValueOnce(new Promise(() => {}))
  void speech.speak('Too late.')
  // The stop raises the epoch while "Too late." still waits, so that line gives up after its wait.
  // The two lines below start under the new epoch.
  speech.stopVoice()
  void speech.speak('First.')
  void speech.speak('Second.')
  await vi.advanceTimersByTimeAsync(OUTPUT_PROBE_BUDGET_MS)
  expect(heard()).toEqual(['First.', 'Second.'])
})

it.each<[string, (speech: Speech) => unknown]>([
  ['a newer line', (speech) => speech.speak('Other.')],
  ['one repeat', (speech) => speech.respeakLostLine('Saved.')],
  ['a newer ask', (speech) => speech.noteAskStarted()],
  ['a stop', (speech) => speech.stopVoice()],
  ['too long', () => vi.advanceTimersByTime(LOST_LINE_RESPEAK_MS)],
])('does not repeat a lost line after %s', async (_, happen) => {
  const { speech } = setUp()
  await speech.speak('Saved.')
  // An ask blocks the repeat only if it started strictly later than the line. This step also
  // brings the last row to 20,001 ms, just over the limit.
  vi.advanceTimersByTime(1)
  await happen(speech)
  expect(speech.respeakLostLine('Saved.')).toBe(false)
})

it('repeats a lost line with its options', async () => {
  const { speech, speaker } = setUp()
  await speech.speakLoopLine('Saved.')
  // The lost text is cleaned like the line that was handed over, so the outer spaces do not
  // prevent the match.
  expect(speech.respeakLostLine(' Saved. ')).toBe(true)
  expect(speaker.mock.calls[1]).toEqual(['Saved.', { loopLine: true }])
})
