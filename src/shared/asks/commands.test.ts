/*
 * Pins down how a spoken or typed ask is reduced to a command, read as a destination, or
 * recognised as a wish to close something, and how an offer yields its task. Each table row runs
 * as a test of its own, with the input first and the expected result second. The rows share no
 * state, so their order is free.
 */
import { expect, test } from 'vitest'
import { isCloseShapedAsk } from './ask-shapes.ts'
import { destinationOf } from './destination.ts'
import { imperativeOf } from './imperative.ts'
import { stripRoutingFiller } from './lead-ins.ts'
import { offerTaskOf } from './offer-task.ts'

// An undefined second column means that the text must come back as it went in. Near misses are
// covered too: a bracketed tag of 41 characters stays, and stripping "so" must not take the minus
// sign of "-5" with it.
test.each([
  ['[voice] Hey Jarn, um, open Notes', 'open Notes'],
  [`[${'x'.repeat(41)}] go`, undefined],
  ['no thanks', undefined],
  ['[tag] ...', undefined],
  ['hello world in Rust', undefined],
  ['so -5 plus 3', '-5 plus 3'],
  ['.env is missing', undefined],
])('stripRoutingFiller(%j) is %j, or unchanged', (text, routed) => {
  expect(stripRoutingFiller(text)).toBe(routed ?? text)
})

// The last two rows guard the "-ing" rule: "something" and "Morning" end like "Closing" but must
// not be turned into verbs.
test.each([
  ['Okay, no, could you please just open Notes for me?', 'open Notes'],
  ['Would you mind stopping the music', 'stop the music'],
  ['No, go ahead and open Notes', 'open Notes'],
  ['Closing Safari', 'close Safari'],
  ['adding milk', 'add milk'],
  ['how do I export this', 'export this'],
  ['something is wrong', 'something is wrong'],
  ['Morning briefing', 'Morning briefing'],
])('imperativeOf(%j) is %j', (ask, command) => {
  expect(imperativeOf(ask)).toBe(command)
})

// A refusal and a question that offers no action must both give null.
test.each([
  ['I found three. Want me to open the first one for you?', 'open the first one'],
  ['I can go ahead and send it too, if you like.', 'send it'],
  ["I can't open it.", null],
  ['Should I be worried?', null],
])('offerTaskOf(%j) is %j', (offer, task) => {
  expect(offerTaskOf(offer)).toBe(task)
})

test.each([
  ['Open up my Downloads folder please', { verb: 'open', name: 'Downloads folder', residual: '' }],
  [
    'go to GitHub, find my issues in Safari',
    { verb: 'go to', name: 'GitHub', residual: 'find my issues', via: 'Safari' },
  ],
  ['open chrome and then go to the docs', { verb: 'go to', name: 'docs', residual: '', via: 'chrome' }],
  ['open the browser and visit BBC', { verb: 'visit', name: 'BBC', residual: '' }],
  ['open Gmail with my work account', { verb: 'open', name: 'Gmail', residual: '' }],
  ['check if the build passed', null],
  ['check my mail for new messages', null],
  ['look at what I wrote', null],
  ['open source licences', null],
  ['open b c d e f g h i j', null],
])('destinationOf(%j)', (ask, destination) => {
  // toEqual ignores properties that are undefined, so a row without `via` also passes when the
  // result holds `via: undefined`.
  expect(destinationOf(ask)).toEqual(destination)
})

// The wish to close may come in a later sentence, but a how-to question about quitting must not
// count.
test.each([
  ["I'm done here. Could you quit Slack?", true],
  ['close this window', true],
  ['close this tab', false],
  ['how do I quit vim', false],
])('isCloseShapedAsk(%j) is %j', (ask, closes) => {
  expect(isCloseShapedAsk(ask)).toBe(closes)
})
