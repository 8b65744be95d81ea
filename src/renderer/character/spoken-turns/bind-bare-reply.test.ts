/*
 * Checks, case by case, how a short reply is bound to what was said before it, and how the helpers
 * read numbers, narrated commands and complaints out of a line.
 */
import { expect, test } from 'vitest'
import { type BareReplyContext, bindBareReply } from './bind-bare-reply.ts'
import { dropComplaints } from './complaints.ts'
import { narrationImperative } from './narration.ts'
import { numericAnswerOf } from './numeric-answer.ts'

/**
 * The bound ask is expected to be just "open the report": the polite opening and the second
 * sentence are cut off.
 */
const lastAsk = 'Could you open the report? I wonder where it is.'

// Each row names only the fields that matter, as toMatchObject ignores the rest. In the "say that
// again" row Jarn's line is dated 2 while now is 1, so it counts as absent. In the row with a TTL
// of 10 the ask is 11 ms old, one too many.
test.each<[string, BareReplyContext, object]>([
  ['Mm-hmm.', { taskRunning: true }, { kind: 'ack' }],
  ['okay', { taskRunning: true, lastJarnLine: 'Which one?' }, { kind: 'none' }],
  ['can you open the', {}, { kind: 'wait' }],
  ['open Mail and then', {}, { kind: 'wait' }],
  ['Okay then.', { pendingOffer: 'Should I print it?' }, { ask: 'print it', binds: 'offer' }],
  ['put the new numbers into...', {}, { kind: 'none' }],
  ['send the new numbers to…', {}, { kind: 'wait' }],
  ['Say that again?', { lastJarnLine: 'It is 5.' }, { kind: 'say', say: 'It is 5.' }],
  [
    'say that again',
    { lastJarnLine: 'Hi.', lastJarnAt: 2, now: 1 },
    { reason: 'nothing said yet to repeat' },
  ],
  ['why not?', { lastJarnLine: "I can't do that." }, { kind: 'say', say: '' }],
  ['why not?', { lastJarnLine: 'It is 5.' }, { kind: 'none' }],
  ['and times twenty-one?', { lastAnswerValue: 4 }, { ask: 'what is 4 times 21', binds: 'answer' }],
  ['square it', { lastAnswerValue: -3 }, { ask: 'what is (-3) squared' }],
  ['divide it by zero', { lastAnswerValue: 4 }, { kind: 'none' }],
  ['add milk', { lastAnswerValue: 4 }, { kind: 'none' }],
  [
    'No, not that one.',
    { lastAsk, lastJarnLine: 'I opened q1.pdf.' },
    { ask: 'open the report, a different one than q1.pdf' },
  ],
  ['you opened the wrong one', { lastAsk }, { binds: 'lastAsk' }],
  ["That's not what I asked.", { lastAsk }, { ask: 'open the report', binds: 'lastAsk' }],
  ["I didn't ask for that.", { lastAsk: 'delete the old screenshots' }, { kind: 'none' }],
  ["That's not what I asked.", { lastAsk: 'delete the old screenshots' }, { kind: 'none' }],
  ['wrong one', { lastAsk: 'send Tom the report' }, { kind: 'none' }],
  ['okay', { previousUserTurn: "you're not helping" }, { kind: 'ack' }],
  ['yes', { pendingOffer: 'Should I print it?' }, { ask: 'print it', binds: 'offer' }],
  ['sure, please', { pendingOffer: 'Should I print it?' }, { ask: 'print it', binds: 'offer' }],
  ['yes', { lastAsk }, { kind: 'none' }],
  ['just do it', { lastAsk }, { ask: 'open the report', binds: 'lastAsk' }],
  ['just do it', { lastAsk, lastAskAt: 0, now: 11, ttlMs: 10 }, { kind: 'none' }],
  ["don't do it", { lastAsk }, { kind: 'none' }],
])('binds %j in %j', (reply, context, binding) => {
  expect(bindBareReply(reply, context)).toMatchObject(binding)
})

// A number counts only where the line is an answer: the first row gives the result, not 12 or 100,
// and a timer or a volume gives nothing.
test.each([
  ['12 × 100 is 1,200.5.', 1200.5],
  ['One hundred and five.', 105],
  ['Nineteen eighty four.', undefined],
  ['Timer set for 10 minutes.', undefined],
  ['The volume is 50.', undefined],
  ['Hello.', undefined],
])('numericAnswerOf(%j) is %j', (line, value) => {
  expect(numericAnswerOf(line)).toBe(value)
})

// "Closing" has to come back as the command "close". A line that ends by asking the user gives an
// empty string, as does one that narrates no action.
test.each([
  ["Okay, I'll go ahead and open Slack for you now.", 'open Slack'],
  ['On it. Closing the tab.', 'close the tab'],
  ['Nothing is open.', ''],
  ["I'll open Slack. Okay?", ''],
])('narrationImperative(%j) is %j', (line, command) => {
  expect(narrationImperative(line)).toBe(command)
})

test('dropComplaints keeps the ask, or all of a text that only complains', () => {
  expect(dropComplaints("That didn't work. Come on. Open Mail.")).toBe('Open Mail.')
  // With every sentence a complaint, nothing would be left, so the whole text is returned instead
  // of an empty one.
  expect(dropComplaints("That didn't work. Come on.")).toBe("That didn't work. Come on.")
})
