/*
 * Pins down which asks become a crew request and which give null, for the composer prefix as well
 * as for spoken phrases.
 */
import { expect, test } from 'vitest'
import { CREW_COMPOSER_PREFIX, crewAskOf } from './crew-ask.ts'

// The polite "could you" lets the first question through; "use a crew to audit the site?" has no
// such opening and gives null.
test.each([
  [`${CREW_COMPOSER_PREFIX}refactor`, { goal: 'refactor', source: 'composer' }],
  ['Hey, could you use a crew to audit the site in parallel?', { goal: 'audit the site', source: 'phrase' }],
  [
    'fix the tests and update the docs at the same time',
    { goal: 'fix the tests and update the docs', source: 'phrase' },
  ],
  [
    'compare express and fastify with three workers',
    { goal: 'compare express and fastify', source: 'phrase', workers: 'three workers' },
  ],
  [CREW_COMPOSER_PREFIX, null],
  ['use a crew to refactor', null],
  ['use a crew to audit the site?', null],
  ['how do I use a crew for this', null],
  ['run the tests in parallel', null],
  ['press shift and tab at the same time', null],
])('crewAskOf(%j) is %j', (ask, crew) => {
  expect(crewAskOf(ask)).toEqual(crew)
})
