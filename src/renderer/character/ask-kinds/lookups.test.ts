/*
 * Checks three classifiers of lookups: which personal data an ask is about, whether it wants a web
 * search, and whether it follows up on an earlier one.
 */
import { expect, test } from 'vitest'
import { classifyPersonalDataAsk } from './personal-data.ts'
import { isWebSearchFollowUp, wantsWebSearch } from './web-search.ts'

test.each([
  ['what was decided on the pricing call?', 'call'],
  ["what's on my calendar", 'calendar'],
  ['did anyone email me', 'email'],
  ['any new messages in Slack?', 'Slack messages'],
  ['how high is my Vercel bill', 'Vercel bill'],
  ['what did we spend on Brex', 'Brex numbers'],
  ["what's our MRR", 'Stripe numbers'],
  ['where is the pdf I downloaded', 'files'],
  ['tell me about the Mayan calendar', undefined],
  ['how do I share my calendar', undefined],
  ['clear my inbox', undefined],
])('the personal data of %j is %j', (ask, noun) => {
  // Brex is the one service passed in, and no match gives undefined, as the last three rows
  // expect.
  expect(classifyPersonalDataAsk(ask, [{ id: 'brex', name: 'Brex' }])?.noun).toBe(noun)
})

// Small changes flip the answer: React docs are searched for, internal docs are not, and "find the
// latest news" fails once an email is chained to it.
test.each([
  ['who won the match last night?', true],
  ['bitcoin price today', true],
  ['search the web for quiet keyboards', true],
  ['check the React docs for useId', true],
  ['check the internal docs for useId', false],
  ['check the docs at react.dev', false],
  ['what is the capital of Peru', false],
  ["what's my latest order", false],
  ['what did you do today', false],
  ['open the latest news', false],
  ['find the latest news and email it to Ben', false],
])('wantsWebSearch(%j) is %j', (ask, wanted) => {
  expect(wantsWebSearch(ask)).toBe(wanted)
})

test.each([
  ['what about Bergen?', true],
  ['how big is Oslo', true],
  ['how tall is Everest', false],
  ['when is my flight to Oslo', false],
  ['show Oslo on a map', false],
])('after a search for the weather in Oslo, %j is a follow-up: %j', (ask, follows) => {
  // Sharing the place is not enough: "how big is Oslo" follows up, but the user's own flight to
  // Oslo does not.
  expect(isWebSearchFollowUp(ask, 'weather in Oslo today')).toBe(follows)
})
