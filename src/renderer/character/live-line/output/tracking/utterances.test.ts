/*
 * Runs scripted responses and sound levels against a fake line, and checks when the output counts
 * as audible, how an utterance is judged, which captions appear and what teardown leaves behind. A
 * response is built up event by event, and `hear` lets time pass at a given level, so the order of
 * these calls is the scenario itself. The clock is fake, which makes the millisecond values exact.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { outputOnFakeLine } from '../output.testing.ts'
import { splitSpokenLines } from './caption-lines.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Thirty characters, which take two seconds at the assumed rate. */
const SENTENCE = 'The train leaves at nine sharp'

/**
 * Both levels are read because the verdict decides which one is used. Logs are listed before
 * warnings, whatever their order in time.
 */
const verdicts = () =>
  [console.log, console.warn]
    .flatMap((log) => vi.mocked(log).mock.calls.map(([line]) => String(line)))
    .filter((line) => line.startsWith('[jarn-audio]'))

describe('the verdict', () => {
  // Warnings are sent to analytics.
  afterEach(() => expect(JSON.stringify(vi.mocked(console.warn).mock.calls)).not.toContain('train'))

  // Thirty characters are expected to take 2000 ms, so the limits lie at 1200 ms (0.6) and 700 ms
  // (0.35). 1000 ms is merely short, while 500 ms is a suspected cut and goes out as a warning,
  // without the quote.
  test.each([
    [2000, /COMPLETE 2000ms audible \(expected ~2000ms for 30 chars\) rms=0.100 peak=0.100, "The train/],
    [1000, /SHORT 1000ms .*, "The train.* \(30.0 chars\/s, .*truncation\)$/],
    [500, /SHORT 500ms .* SUSPECTED CUT: .* last response.done=completed$/],
    [0, /SILENT/],
  ])('after %i ms of sound is %s', (ms, verdict) => {
    const { output, respond, hear } = outputOnFakeLine()
    const response = respond().start().say(SENTENCE).done()
    hear(0.1, ms)
    response.stop()
    // The stop event alone does not end the utterance; some silence has to follow before the
    // verdict is given.
    hear(0, 1000)
    expect(verdicts()).toEqual([expect.stringMatching(verdict)])
    expect(output.speaking).toBe(false)
  })

  test('of an interrupted line is CUT, and the cut reports how much of which item was played', () => {
    const { output, respond, hear } = outputOnFakeLine()
    output.speak(SENTENCE)
    respond().start().say(SENTENCE).done()
    // This response is complete before the first has finished playing, yet the line in progress
    // and the cut item must still be the first.
    output.speak('And the next line.')
    respond().say('And the next line.').done()
    hear(0.1, 700)
    expect(output.lineInProgress).toBe(SENTENCE)
    expect(output.cutPlayback('a press')).toEqual({ itemId: 'item-1', playedMs: 700 })
    expect([output.audible, output.lineInProgress, output.cutPlayback('again')]).toEqual([
      false,
      '',
      undefined,
    ])
    // The silence after a cut must not lead to a second verdict.
    hear(0, 1000)
    expect(verdicts()).toEqual([expect.stringMatching(/CUT 700ms .* cause=a press$/)])
  })
})

test('an utterance outlasts a pause, and starved timers, but not the silence after its end', () => {
  const { output, respond, hear } = outputOnFakeLine()
  const response = respond().start().say(SENTENCE).done()
  hear(0.1, 500)
  // Two seconds without sound are only a pause here, because the service has not yet reported a
  // stop.
  hear(0, 2000)
  expect(output.audible).toBe(true)
  hear(0.1, 100)
  response.stop()
  // Moves the clock without firing a timer. The utterance must survive the jump and end only after
  // silence that was really observed: 200 ms is too little, 700 ms is enough.
  vi.setSystemTime(Date.now() + 3000)
  hear(0, 200)
  expect(output.audible).toBe(true)
  hear(0, 500)
  expect(output.audible).toBe(false)
})

test('a line is in use for as long as the voice is heard', () => {
  const { line, respond, hear } = outputOnFakeLine()
  respond().start().say(SENTENCE).done()
  // The response was done long ago, so only the sound itself can keep the line from looking idle.
  hear(0.1, 60_000)
  expect(Date.now() - line.activity.lastAt).toBeLessThan(1000)
  const endedAt = Date.now()
  hear(0, 5000)
  expect(line.activity.lastAt).toBeLessThanOrEqual(endedAt)
})

test('sound that the service announces late is one utterance', () => {
  const { callbacks, respond, hear } = outputOnFakeLine()
  const response = respond().say(SENTENCE)
  // The sound comes before the start event, which must join the utterance already under way. No
  // stop follows, so `false` is not reported either.
  hear(0.1, 300)
  response.start()
  hear(0, 1000)
  expect(callbacks.onVoiceTalking.mock.calls).toEqual([[true]])
})

test('without a running audio context, the events alone end an utterance and nothing is judged', () => {
  const { line, output, respond, hear } = outputOnFakeLine()
  // A suspended context gives null readings, not zeros. Were they taken for silence, a SILENT
  // verdict would appear here.
  Object.assign(line.input.audioContext!, { state: 'suspended' })
  respond().start().say(SENTENCE).done().stop()
  hear(0, 1000)
  expect([output.speaking, verdicts()]).toEqual([false, []])
})

test('captions follow the response that plays, not the one that is generated meanwhile', () => {
  const { callbacks, output, respond, hear } = outputOnFakeLine()
  const captions = () => callbacks.onSpokenLine.mock.calls.flat()
  const text = `${SENTENCE}. Be early.`
  output.speak(text, { readInFull: true })
  const first = respond().start().say(text).done()
  expect(callbacks.onReadAlong).toHaveBeenLastCalledWith({
    startedAt: Date.now(),
    chars: text.length,
    ending: false,
  })
  const second = respond().say('Something else.').done()
  // The first caption counts 32 characters with its space, about 2133 ms at 15 a second. It is
  // still shown at 1500 ms and has given way to the next by 4500 ms.
  hear(0.1, 1500)
  expect(captions()).toEqual([`${SENTENCE}.`])
  hear(0.1, 3000)
  expect(captions()).toEqual([`${SENTENCE}.`, 'Be early.'])
  // The second response starts before the first stops, so the late stop must not end the new
  // utterance.
  second.start()
  first.stop()
  hear(0, 1000)
  expect(output.audible).toBe(true)
  second.stop()
  hear(0, 1000)
  // The empty caption is the clearing that follows the last line after a short linger.
  expect(captions().slice(2)).toEqual(['Something else.', ''])
  expect(callbacks.onReadAlong).toHaveBeenLastCalledWith(null)
})

test('a muted voice falls silent in mid-sentence, and stays so after a hold', () => {
  const { output, element, respond, mute } = outputOnFakeLine()
  respond().start().say(SENTENCE)
  expect(element.muted).toBe(false)
  mute(true)
  expect(element.muted).toBe(true)
  // Pressing and releasing the hold changes only the output's own flag; the service is still
  // muted, so the element must be too.
  output.setMuted(true)
  output.setMuted(false)
  expect(element.muted).toBe(true)
  mute(false)
  expect(element.muted).toBe(false)
})

test('teardown in mid-sentence reports the cut, returns the element and leaves no timer', () => {
  const { output, services, element, respond, hear } = outputOnFakeLine()
  respond().start().say(SENTENCE)
  // A line is still waiting at teardown, and it must leave no timer behind either.
  output.speak('Waiting.')
  hear(0.1, 200)
  output.dispose()
  expect(verdicts()).toEqual([expect.stringMatching(/CUT 200ms .* cause=session teardown$/)])
  expect(services.outputPreparation.release).toHaveBeenCalledWith(element)
  expect(vi.getTimerCount()).toBe(0)
})

// At width 20 the fourth text would leave "eeee" alone. Narrowing to 14 still gives two lines and
// 13 would need three, so 14 is used. The long word has 21 letters and stands uncut on its own
// line.
test.each([
  [' ', []],
  ['Yes, sure.  Wait… now!', ['Yes, sure.', 'Wait…', 'now!']],
  ['One, two, three and four; five.', ['One, two,', 'three and four;', 'five.']],
  ['aaaa bbbb cccc dddd eeee', ['aaaa bbbb cccc', 'dddd eeee']],
  ['a Donaudampfschifffahrt b', ['a', 'Donaudampfschifffahrt', 'b']],
])('the captions of "%s" are %j', (text, lines) => expect(splitSpokenLines(text, 20)).toEqual(lines))
