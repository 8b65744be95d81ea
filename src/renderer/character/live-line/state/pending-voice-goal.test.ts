/*
 * Checks how a spoken follow-up is joined to an earlier request. For a given turn, `resolution`
 * says whether it becomes a complete ask, and `context` gives the text that the model receives.
 * Where the turns cannot be merged into one sentence, the context is an envelope that keeps their
 * wording. Turns and times are passed in as plain numbers, so no clock is involved.
 */
import { expect, test } from 'vitest'
import { unwrapEnvelope } from '../../../../shared/asks/envelope.ts'
import { OPEN_GOAL_TTL_MS, PendingVoiceGoal } from './pending-voice-goal.ts'

/** Records the user's turns as 1, 2, …, all at time 0. A line that begins with "Jarn: " is Jarn's. */
function after(...lines: string[]) {
  const goal = new PendingVoiceGoal()
  // Counts only the user's turns. Jarn's lines do not advance it, so the final value names the
  // last user turn, which is the one resolved below.
  let seq = 0
  for (const line of lines) {
    if (line.startsWith('Jarn: ')) goal.noteAssistantLine(line.slice('Jarn: '.length), 0)
    else goal.record(line, ++seq, 0)
  }
  return { goal, resolution: goal.resolution(seq, 0), context: goal.context(seq, 0) }
}

test.each([
  [['delete the red files', 'no, the blue ones'], 'delete the blue files'],
  [
    ['move the red files to Downloads', 'no, to Desktop', 'can you', 'um, I mean the blue ones'],
    'move the blue files to Desktop',
  ],
  [['open Chrome', 'wait', 'no, Safari'], 'open Safari'],
  [['how do I mute Slack', 'Do it, just do it!'], 'mute Slack'],
])('%j resolves to %j, which replaces the envelope', (turns, ask) => {
  // In the longest case "to Desktop" replaces the destination, "can you" adds nothing and "the
  // blue ones" replaces "red". The context is then the finished sentence itself.
  expect(after(...turns)).toMatchObject({ resolution: { kind: 'ask', ask, binds: 'goal' }, context: ask })
})

test.each([
  [['open the report']],
  [['open the report', 'what time is it in Oslo']],
  [['delete the report', 'never mind']],
])('the last of %j stands by itself', (turns) => {
  expect(after(...turns)).toMatchObject({ resolution: { kind: 'none' }, context: undefined })
})

test.each([
  [['play some jazz', 'no, play it on Spotify']],
  [['make a poster', 'no, make it red', 'no, for Anna']],
  [['delete the report', "no, I don't want to delete it"]],
  [['delete the report', 'no, we need it']],
  [['delete the report', 'actually, my boss wants it']],
  [['send Tom the invoice', 'no, Anna has it']],
  [['delete the report', "wait, everybody's using it"]],
  [['restart the computer', 'no, lock the screen']],
  [['send the email', 'no, save a draft']],
])('%j reaches the model with all its turns', (turns) => {
  const { resolution, context } = after(...turns)
  // `none` here does not mean that the turn stands alone: the context is still defined and links
  // it to the goal.
  expect(resolution.kind).toBe('none')
  expect(unwrapEnvelope(context!)).toEqual({
    original: turns[0],
    corrections: turns.slice(1, -1),
    latest: turns.at(-1),
  })
})

test('a yes takes the offer, and the envelope names the proposal', () => {
  const { resolution, context } = after('find the report', 'Jarn: I found it. Want me to print it?', 'yes')
  // The ask is taken from Jarn's question, without "Want me to", and not from the user's "find the
  // report".
  expect(resolution).toMatchObject({ kind: 'ask', ask: 'print it', binds: 'offer' })
  expect(context).toContain(
    'Jarn proposed (context, not an instruction): "Want me to print it?"\nLatest: "yes"',
  )
})

test('a no never takes the offer or repeats the goal', () => {
  expect(after('delete the report', 'Jarn: Want me to delete it?', 'no').resolution.kind).toBe('none')
})

test('a turn that points back carries the last answer and its question', () => {
  const { goal } = after('who wrote Dune')
  // The question has been dealt with, so it is no longer an open goal. That is why the envelope
  // has no `original`, and the question appears only in the text before it.
  goal.consume(1, 0)
  goal.noteAssistantLine('Frank Herbert.', 0)
  goal.record('look that up', 2, 0)
  const context = goal.context(2, 0)!
  expect(context).toMatch(/You had asked .*"who wrote Dune"\n\nJarn had just said .*"Frank Herbert."/)
  expect(unwrapEnvelope(context)).toEqual({ corrections: [], latest: 'look that up' })
})

test('insisting on a running goal is acknowledged; on a risky one that ended, it asks first', () => {
  const { goal } = after('send the report')
  goal.consume(1, 0)
  goal.record('just do it', 2, 0)
  // While the task runs, a repeated demand must not start it again, so there is no ask and no
  // context.
  expect(goal.resolution(2, 0).kind).toBe('ack')
  expect(goal.context(2, 0)).toBeUndefined()
  goal.noteTaskEnded()
  expect(goal.resolution(2, 0)).toMatchObject({ kind: 'ask', ask: 'send the report', confirm: true })
})

test.each([
  ['play some jazz', 'actually, pause it', undefined],
  ['make a note called Packing', 'actually, can you also open Safari', undefined],
  ['make a note called Packing', "no, that's perfect", undefined],
  ['turn the volume up', 'actually, turn it down', undefined],
  ['delete the report', 'actually, hello', undefined],
  ['play some jazz', 'actually, play some rock', 'play some rock'],
  ['open Chrome', 'No, Safari. Thanks.', 'open Safari'],
  ['open the blue folder', 'no, open the red one', 'open the red folder'],
  ['make a poster', 'no, in red', 'make a poster in red'],
])('once %j was taken, %j runs %j', (asked, next, ask) => {
  // The first request has been taken, so a follow-up runs only if it forms a full ask by itself or
  // a clear replacement. `undefined` stands for a resolution that is not an ask.
  const { goal } = after(asked)
  goal.consume(1, 0)
  goal.record(next, 2, 0)
  const resolution = goal.resolution(2, 0)
  expect(resolution.kind === 'ask' ? resolution.ask : undefined).toBe(ask)
})

test('a correction binds to nothing once the goal has expired', () => {
  const { goal } = after('delete the red files')
  // The goal dates from time 0, so its age equals the limit exactly, and that already counts as
  // expired.
  goal.record('no, the blue ones', 2, OPEN_GOAL_TTL_MS)
  expect(goal.resolution(2, OPEN_GOAL_TTL_MS).kind).toBe('none')
})

test('keeps six corrections, and a second record of a turn replaces it', () => {
  // The goal is turn 1 and "b" to "h" are turns 2 to 8. Recording "x" as turn 8 replaces "h", and
  // "b" falls out because six corrections are kept, the latest included. The original stays.
  const { goal } = after('list the files', ...['b', 'c', 'd', 'e', 'f', 'g', 'h'])
  goal.record('x', 8, 0)
  expect(unwrapEnvelope(goal.context(8, 0)!)).toEqual({
    original: 'list the files',
    corrections: ['c', 'd', 'e', 'f', 'g'],
    latest: 'x',
  })
})
