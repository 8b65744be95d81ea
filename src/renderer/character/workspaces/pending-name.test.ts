/*
 * Feeds replies to readPendingName against one question asked at 1000 and read at 2000, well
 * inside the 60 second wait, so the outcome in the two tables depends on the wording alone. The
 * last test turns this round: it keeps the reply fixed and varies the number of re-asks and the
 * clock.
 */
import { expect, test } from 'vitest'
import { PENDING_NAME_MS, readPendingName } from './pending-name.ts'

const question = { askedAt: 1000, reasks: 0 }

test.each([
  ['mobile app', 'mobile app'],
  ['Um, let’s call it “Mobile app”, please.', 'Mobile app'],
  ['Name Generator', 'Name Generator'],
  ['how about thesis', 'thesis'],
  ['Plan trips', 'Plan trips'],
  ['save it as thesis', 'thesis'],
])('reads “%s” as a name', (reply, name) => {
  expect(readPendingName(reply, question, 2000)).toEqual({ kind: 'name', name })
})

// The row of 121 letters is one character over REPLY_MAX.
test.each([
  '',
  'this one',
  'workspace',
  'never mind',
  'nvm',
  'forget about it',
  'Another name.',
  'No idea.',
  'you decide',
  'Nein',
  'set a timer for 5 minutes',
  'open Slack',
  'save the report to my workspace',
  'what do you mean',
  'open my dev workspace',
  'Email Anna the report',
  'I changed my mind',
  'a name of far more words than anybody would say',
  'x'.repeat(121),
])('does not read “%s” as a name, and drops the question', (reply) => {
  expect(readPendingName(reply, question, 2000)).toEqual({ kind: 'drop' })
})

test('repeats the question a limited number of times when the reply repeats the ask, and lets it expire', () => {
  // The question is asked at 0, so "after" is directly its age in milliseconds.
  const reply = (reasks: number, after = 0) =>
    readPendingName('save this as a workspace', { askedAt: 0, reasks }, after)?.kind
  // With a limit of two, counts 0 and 1 ask again and count 2 gives up. Age is checked before
  // wording, so at 60001 ms the same reply is dropped although no re-ask was used.
  expect([reply(0), reply(1), reply(2), reply(0, PENDING_NAME_MS + 1)]).toEqual([
    'reask',
    'reask',
    'giveup',
    'drop',
  ])
  // No question at all gives undefined, which callers can tell apart from a dropped one.
  expect(readPendingName('mobile app', null, 0)).toBeUndefined()
})
