/*
 * Pins how a new turn is read against the ask before it. A correction is folded into the earlier
 * ask, an insistence repeats it, a refusal or a new topic leaves it alone, and a short answer is
 * bound to the question that was pending. The earlier ask can arrive inside an envelope or as the
 * pendingOriginal option, and the first table demands the same result from both.
 */
import { expect, test } from 'vitest'
import { writeEnvelope } from './envelope.ts'
import { normalizeAsk } from './normalize-ask.ts'

// A correction replaces the part it matches, so "make that 10" changes only the number in "5
// minutes". Where no part clearly fits, the original stays whole and the correction follows in
// brackets, as in "write a poem (shorter)". A new topic after "actually" drops the earlier ask, so
// "weather tomorrow" does not delete the report.
test.each([
  ['delete the red files', 'no, the blue ones', 'delete the blue files'],
  ['open Slack', 'no, Discord', 'open Discord'],
  ['open the big red folder', 'I meant the blue folder', 'open the blue folder'],
  ['open the first link', 'no, the second', 'open the second link'],
  ["What's the weather in Paris?", 'no, London', "What's the weather in London?"],
  ['send the report to Anna', 'no, Ben, not Anna', 'send the report to Ben'],
  ['email Anna about Paris', 'no, Ben', 'email Anna about Paris (Ben)'],
  ['set a timer for 5 minutes', 'make that 10', 'set a timer for 10 minutes'],
  ['book a table for two at 7', 'no, 8', 'book a table for two at 7 (8)'],
  ['book a table for two', 'no, for tomorrow', 'book a table for two for tomorrow'],
  ['meet Ben at the office', 'no, at 5', 'meet Ben at the office at 5'],
  ['call mom tomorrow', 'no, on Friday', 'call mom on Friday'],
  ['text mom I am late', 'no, dad', 'text mom I am late (dad)'],
  ['close that tab', 'no, window', 'close that window'],
  ['is it raining in Paris today?', 'no, tomorrow', 'is it raining in Paris tomorrow?'],
  ['what is a good name for a dog?', 'no, a cat', 'what is a good name for a dog (a cat)'],
  ['open Slack and mute the sound', 'no, open Discord', 'open Discord and mute the sound'],
  [
    'open the budget and print it',
    'actually, show the agenda',
    'show the agenda and open the budget and print it',
  ],
  ['is it raining in Paris today?', 'actually, some music', 'some music'],
  ['write a poem', 'no, shorter', 'write a poem (shorter)'],
  ['find a hotel in Paris', 'no, cheaper', 'find a hotel in Paris (cheaper)'],
  ['delete the report', 'no, archive it', 'delete the report (correction: archive it)'],
  ['delete the report', 'Actually, weather tomorrow', 'weather tomorrow'],
  ['delete the report', 'actually, a 5 minute timer', 'a 5 minute timer'],
  ['delete the 5 minute timer', 'no, a 10 minute timer', 'delete the 10 minute timer'],
  ['turn on dark mode', 'no, off', 'turn off dark mode'],
  ['turn the volume up', 'no, down', 'turn the volume down'],
  ['open Notes', 'no, left', 'open Notes (left)'],
  ['open the report', 'no, not that one', 'open the report (a different one than the last)'],
  ['open the report', "that's not what I asked", 'open the report'],
  ['how do I export this?', 'just do it', 'export this'],
  ['export the sheet', 'do it and close the window', 'close the window and export the sheet'],
])('%j, then %j, is routed as %j', (original, latest, routed) => {
  expect(normalizeAsk(writeEnvelope([original, latest])).routed).toBe(routed)
  expect(normalizeAsk(latest, { pendingOriginal: original }).routed).toBe(routed)
})

// The pending ask is a deletion, so reading one of these turns as a correction or an insistence
// could bring back what the user just refused. The list also holds turns that only begin like a
// correction, such as "no sound in Zoom".
test.each([
  'no',
  'no, no',
  'No, thanks',
  "no, don't",
  'no, wait',
  'no wait dont',
  'no hold on, stop',
  'no, hold on',
  "no, I'll do it",
  'no, leave it',
  'no, never',
  'no, keep it for now',
  'no, maybe later',
  "no, please don't",
  'no, later today',
  "no, I don't want to delete it",
  'no, I need that file',
  'no, I changed my mind',
  "actually, I'm hungry",
  "actually let's wait",
  'actually, could you check my mail?',
  'sorry, one more thing',
  'no, I was talking to my wife',
  "no, it's done",
  'no sound in Zoom',
  'wait for the build',
  'actually, what time is it?',
  'do it in Safari',
])('%j does not run the earlier ask again', (latest) => {
  // Without a correction, effective comes from the output of stripCorrectionLead, so comparing it
  // with the full turn also shows that no leading "no" or "actually" was cut off.
  expect(normalizeAsk(latest, { pendingOriginal: 'delete the report' })).toMatchObject({
    effective: latest,
    correction: false,
    doInsist: false,
  })
})

// An accepted offer replaces the earlier ask, while an answer is added to it in brackets. "use the
// March one" still counts as an answer because "use" is a light verb, but "open Safari" is an ask
// of its own. "It is open." asks nothing, so the reply to it stays unbound.
test.each([
  [
    'Yes, do it.',
    'Want me to print it?',
    { routed: 'print it', boundOffer: 'Want me to print it?', answersQuestion: true },
  ],
  ['yes', 'Is it the old one?', { routed: 'yes', answersQuestion: false }],
  ['um, the March one.', 'Which one?', { routed: 'open the report (the March one)', answersQuestion: true }],
  ['use the March one', 'Which one?', { routed: 'open the report (use the March one)' }],
  ['open Safari', 'Which one?', { routed: 'open Safari', answersQuestion: false }],
  ['the March one', 'It is open.', { routed: 'the March one', answersQuestion: false }],
])('binds %j to the question %j', (latest, pendingQuestion, expected) => {
  expect(normalizeAsk(latest, { pendingOriginal: 'open the report', pendingQuestion })).toMatchObject(
    expected,
  )
})

test('a standalone reading reports the original that the turn points back at', () => {
  // The standalone option keeps the earlier ask out of effective, yet original and restates still
  // report it.
  expect(normalizeAsk('I meant that', { pendingOriginal: 'open Mail', standalone: true })).toMatchObject({
    effective: 'that',
    original: 'open Mail',
    restates: 'open Mail',
  })
})
