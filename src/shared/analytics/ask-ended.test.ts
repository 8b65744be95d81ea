/*
 * Checks askEndProps and failedTaskWhy against fixed records. The first test compares complete
 * records, the second uses a table of facts and runs them through a helper that leaves only the
 * explanatory fields, and the third covers the fallback from a task's outcome to its ask's record.
 */
import { expect, it } from 'vitest'
import { type AskEndFacts, askEndProps, failedTaskWhy } from './ask-ended.ts'

/**
 * Drops the four fields that askEndProps fills in for any facts, so that each row below lists only
 * what explains the ending.
 */
const ended = (facts: AskEndFacts) => {
  const { route, reason_code, outcome, lane, ...rest } = askEndProps(facts)
  return rest
}

// The uppercase answersAskId fails the lowercase hex check and the NaN turns are no usable number,
// so neither appears in the result.
it('classifies how an ask ended, with a fixed precedence', () => {
  const props = askEndProps({
    category: { task_category: 'email', task_category_source: 'route' },
    askId: '0a1b2c3d',
    answersAskId: 'ABCDEF01',
    route: 'Connector',
    reason: 'gmail-search',
    outcome: 'error',
    lane: 'realtime',
    errorKind: 'HTTP_503',
    turns: Number.NaN,
    wallMs: 12,
  })
  // Comparing entries pins the key order and would reveal a key left as undefined, which toEqual
  // ignores between objects.
  expect(Object.entries(props)).toEqual([
    ['ask_id', '0a1b2c3d'],
    ['route', 'connector'],
    ['reason_code', 'gmail-search'],
    ['outcome', 'error'],
    ['lane', 'realtime'],
    ['error_class', 'unclassified'],
    ['wall_ms', 12],
    ['task_category', 'email'],
    ['task_family', 'communicate'],
    ['task_category_source', 'route'],
    ['give_up_class', 'unclassified'],
    ['error_kind', 'HTTP_503'],
  ])
  // The spaces in 'open my bank' keep it from passing as a code, so it becomes 'other'.
  // 'realtime-tool' is known only under its analytics name 'realtime', so the raw name gives
  // 'unknown'.
  expect(askEndProps({ reason: 'open my bank', outcome: 'won', lane: 'realtime-tool' })).toEqual({
    route: 'unrouted',
    reason_code: 'other',
    outcome: 'unknown',
    lane: 'unknown',
  })
})

// Zero turns mean 'needs_user' for an abandoned ask but 'zero_turn' for one given up. The digit in
// 'e2' makes it an invalid error class, so it is dropped.
it.each<[AskEndFacts, object]>([
  [
    { outcome: 'abandoned', turns: 0 },
    { turns: 0, give_up_class: 'needs_user' },
  ],
  [
    { outcome: 'abandoned', guardKind: 'secret' },
    { guard_kind: 'secret', give_up_class: 'guard_blocked' },
  ],
  [
    { outcome: 'gave_up', turns: 0 },
    { turns: 0, give_up_class: 'zero_turn' },
  ],
  [{ outcome: 'gave_up', guardKind: 'dragon' }, { give_up_class: 'unclassified' }],
  [
    { outcome: 'gave_up', errorClass: 'network' },
    { error_class: 'network', give_up_class: 'offline' },
  ],
  [{ outcome: 'gave_up', errorClass: 'e2' }, { give_up_class: 'unclassified' }],
  [
    { outcome: 'gave_up', giveUpClass: 'budget', guardKind: 'secret' },
    { guard_kind: 'secret', give_up_class: 'budget' },
  ],
  [
    { outcome: 'error', errorKind: 'it said "no"' },
    { error_class: 'unclassified', give_up_class: 'unclassified' },
  ],
  [{ outcome: 'aborted', abortCause: 'boredom' }, { abort_cause: 'unknown' }],
  [{ outcome: 'superseded', abortCause: 'boredom' }, {}],
  [{ outcome: 'superseded', abortCause: 'user_new_ask' }, { abort_cause: 'user_new_ask' }],
  [{ outcome: 'done' }, { done_basis: 'self_reported' }],
  [{ outcome: 'done', effectVerified: true }, { done_basis: 'effect_verified' }],
  [{ outcome: 'unverified', effectVerified: false }, { done_basis: 'effect_missing' }],
])('gives the reason for %j', (facts, why) => {
  expect(ended(facts)).toEqual(why)
})

// An outcome such as 'offline' settles the whole reason, so the ask's error_kind 'x' must not be
// carried over.
it.each([
  ['gave_up', undefined, { give_up_class: 'unclassified', error_class: 'unclassified' }],
  [
    'gave_up',
    { give_up_class: 'budget', error_kind: 'x' } as const,
    { give_up_class: 'budget', error_class: 'unclassified', error_kind: 'x' },
  ],
  [
    'offline',
    { give_up_class: 'budget', error_kind: 'x' } as const,
    { give_up_class: 'offline', error_class: 'network' },
  ],
])('gives the reason for a task that failed as %s after %j', (outcome, ask, why) => {
  expect(failedTaskWhy(outcome, ask)).toEqual(why)
})
