import { expect, test } from 'vitest'
import { PENDING_NAME_MS, readPendingName } from './pending-name.ts'

const question = { askedAt: 1000, reasks: 0 }

test.each([
  ['mobile app', 'mobile app'],
  ['Um, let’s call it “Mobile app”, please.', 'Mobile app'],
  ['Name Generator', 'Name Generator'],
  ['how about thesis', 'thesis'],
])('“%s” is a name', (reply, name) => {
  expect(readPendingName(reply, question, 2000)).toEqual({ kind: 'name', name })
})

test.each([
  '',
  'this one',
  'workspace',
  'never mind',
  'No idea.',
  'open Slack',
  'what do you mean',
  'open my dev workspace',
  'a name of far more words than anybody would say',
  'x'.repeat(121),
])('“%s” is none, and the question is forgotten', (reply) => {
  expect(readPendingName(reply, question, 2000)).toEqual({ kind: 'drop' })
})

test('the question is asked again when the reply repeats the ask, but not for ever, and it expires', () => {
  const reply = (reasks: number, after = 0) =>
    readPendingName('save this as a workspace', { askedAt: 0, reasks }, after)?.kind
  expect([reply(0), reply(1), reply(2), reply(0, PENDING_NAME_MS + 1)]).toEqual([
    'reask',
    'reask',
    'giveup',
    'drop',
  ])
  expect(readPendingName('mobile app', null, 0)).toBeUndefined()
})
