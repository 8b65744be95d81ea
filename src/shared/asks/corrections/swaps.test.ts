/*
 * Pins down what a short correction does to an earlier ask, at three levels: by grammatical role,
 * through the full chain of strategies, and by sound. Each row holds the ask, the correction and
 * the expected text. Null means that the strategy must decline, while a correction in parentheses
 * means that the ask is kept whole and the correction attached as a note. Many rows come in pairs
 * that differ in one detail, which shows where a rule stops applying.
 */
import { expect, test } from 'vitest'
import { replaceObject } from './replace-object.ts'
import { roleSwap } from './role-swap.ts'
import { soundAlikeSwap } from './sound-alike.ts'

// The amounts show what is carried over. "At 8" after "at 7 pm" keeps "pm" because the hours are 1
// apart, while "at 1" after "at 11am" is 10 apart and drops the "am". "For 10" after "1 hour" may
// mean minutes, so it becomes a note, but "2" replaces the number. "In pounds" replaces "in
// euros", as both name a form, while "in Celsius" leaves "in Rome" alone. The "$& bill" row checks
// that replacement patterns stay literal.
test.each([
  ['move it to Downloads and close it.', 'to Desktop', 'move it to Desktop and close it'],
  ['open the docs', 'in Safari', 'open the docs in Safari'],
  ['remind me at 7 pm tomorrow to call Ben', 'at 8', 'remind me at 8 pm tomorrow to call Ben'],
  ['remind me tomorrow to call Ben', 'on Friday', 'remind me on Friday to call Ben'],
  ['book a table for two for Monday at 7', 'on Friday', 'book a table for two on Friday at 7'],
  ['move the meeting to Friday', 'on Monday', 'move the meeting to Friday (on Monday)'],
  ['call Ben at 5', 'in an hour', 'call Ben at 5 (in an hour)'],
  ['send Tom the report', 'to Tim', 'send Tim the report'],
  ['show Tom the way to Rome', 'to Paris', 'show Tom the way to Rome (to Paris)'],
  ["send a mail to Tom saying I'm late", 'to Anna', "send a mail to Anna saying I'm late"],
  ['set a timer for 5 minutes', 'for 10', 'set a timer for 10 minutes'],
  ['set a timer for 1 hour', 'for 10', 'set a timer for 1 hour (for 10)'],
  ['set a timer for 1 hour', '10', null],
  ['set a timer for 1 hour', '2', 'set a timer for 2 hour'],
  ['set the volume to 50%', 'to 30', 'set the volume to 30%'],
  ['remind me at 11am to call Ben', 'at 1', 'remind me at 1 to call Ben'],
  ['call Ben at 7 tomorrow', 'at 8:30 am', 'call Ben at 8:30 am tomorrow'],
  ['call Ben at noon', 'at 8', 'call Ben at 8'],
  ['wait twenty five minutes then stop', '2 hours', 'wait 2 hours then stop'],
  ['open the docs', '5', null],
  ['delete the red files', 'the red ones', null],
  ['delete the red files', 'wrong ones', null],
  ['delete the files in Downloads', 'the blue ones', null],
  ['open the red folder in Finder', 'spreadsheet', 'open the red spreadsheet in Finder'],
  ['pay the invoice', '$& bill', 'pay the $& bill'],
  ['write Tom an email', 'a letter', 'write Tom a letter'],
  ['turn the lights off', 'the music', 'turn the music off'],
  ['turn the lights off', 'dim them', null],
  ['turn the volume up', 'a bit', null],
  ['save the file in Documents', 'as PDF', null],
  ['save the file in Documents', 'on the desktop', 'save the file in Documents (on the desktop)'],
  ["what's the weather in Rome", 'in Celsius', "what's the weather in Rome in Celsius"],
  ['how much is 5 dollars in euros', 'in pounds', 'how much is 5 dollars in pounds'],
  ['open the red folder', 'close it', null],
  ['open the red folder', 'thanks', null],
])('roleSwap(%j, %j) is %j', (ask, correction, swapped) => {
  expect(roleSwap(ask, correction)).toBe(swapped)
})

// These run without known apps. A day replaces the only day of the ask, and "tomorrow" also takes
// the "on" of "on Monday" away. With no day to replace, it is added as a note and leaves "Paris"
// alone. The possessive "tomorrow's" is not replaced, and since the ask already has a time, no
// second one is added.
test.each([
  ["what's the weather in Paris tomorrow", 'Friday', "what's the weather in Paris Friday"],
  ["what's the weather in Paris on Monday", 'tomorrow', "what's the weather in Paris tomorrow"],
  ["what's the weather in Paris", 'Friday', "what's the weather in Paris (Friday)"],
  ["what's tomorrow's weather", 'Friday', null],
  ['open the Friday report', 'Monday', 'open the Monday report'],
  ['send Tom the report', 'tomorrow', 'send Tom the report (tomorrow)'],
])('replaceObject(%j, %j) is %j', (ask, correction, replaced) => {
  expect(replaceObject(ask, correction)).toBe(replaced)
})

// The article and the full stop of "the Claude." must not reach the result. "Git Hub" already
// spells the name, and "Notes" sounds nothing like "Figma", so both give null.
test.each([
  ['open super base and log in', 'Supabase', 'open Supabase and log in'],
  ['ask cloud about it', 'the Claude.', 'ask Claude about it'],
  ['open Git Hub', 'GitHub', null],
  ['open Notes', 'Figma', null],
])('soundAlikeSwap(%j, %j) is %j', (ask, meant, swapped) => {
  expect(soundAlikeSwap(ask, meant)).toBe(swapped)
})
