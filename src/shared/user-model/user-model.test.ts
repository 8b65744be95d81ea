/*
 * Checks the user model through its public functions, with literal entries and explicit times
 * instead of a clock. Some cases fold raw entries directly; others apply ops to a folded model and
 * inspect the result or the changed entries.
 */
import { expect, it } from 'vitest'
import {
  allEntries,
  emptyUserModel,
  MAX_USER_MODEL_ENTRIES,
  sanitizeUserModel,
  userModelFromEntries,
} from './fold.ts'
import { applyUserModelOps, type UserModelOp } from './ops.ts'
import { activeUserTasks, openUserGoals, surfacedHelpAreas } from './views.ts'

/**
 * Leaves out confirmed and createdAt, which sanitizing fills with false and 0.
 */
const goal = (id: string, text: string, updatedAt: number, fields = {}) => ({
  kind: 'goal',
  status: 'open',
  source: 'stated',
  id,
  text,
  updatedAt,
  ...fields,
})

it('folds to the newest valid entry of each key after the wipe, in any order', () => {
  // "a" and "b" tie on key and time, so the greater id wins. "c" is newer but merged, "wiped" lies
  // exactly on the wipe time, and the last two have an invalid status or source.
  const entries = [
    goal('a', 'Ship it', 20),
    goal('b', 'ship it!', 20),
    goal('c', 'Ship it', 30, { mergedInto: 'b' }),
    goal('wiped', 'Old', 10),
    goal('status', 'Other', 20, { status: 'active' }),
    goal('source', 'Third', 20, { source: 'guess' }),
  ]
  for (const order of [entries, entries.toReversed()])
    expect(userModelFromEntries(order, 0, { wipedAt: 10 })).toMatchObject({
      goals: [{ id: 'b' }],
      updatedAt: 20,
    })
  // No wipe time applies here, so "wiped" survives and ranks after the newer "b".
  expect(sanitizeUserModel({ goals: entries, tasks: 7 }).goals.map(({ id }) => id)).toEqual(['b', 'wiped'])
})

it('counts a repeated help area and does not duplicate a task', () => {
  const help: UserModelOp = { op: 'add', kind: 'help_area', text: 'Exports', source: 'activity' }
  const task: UserModelOp = { op: 'add', kind: 'task', text: 'Report', source: 'job' }
  const { model } = applyUserModelOps(emptyUserModel(), [help, task, help, task], 5)
  expect(surfacedHelpAreas(model)).toMatchObject([{ count: 2 }])
  expect(activeUserTasks(model)).toMatchObject([{ text: 'Report', confirmed: false, createdAt: 5 }])
})

it.each<[UserModelOp, boolean]>([
  [{ op: 'drop', id: 'a', ifUnchangedSince: 20 }, true],
  [{ op: 'drop', id: 'a', ifUnchangedSince: 19 }, false],
  [{ op: 'drop', id: 'a', ifUnconfirmed: true }, false],
  [{ op: 'drop', id: 'unknown' }, false],
  [{ op: 'update', id: 'a', text: ' Ship  it ' }, false],
  [{ op: 'confirm', id: 'a' }, false],
  [{ op: 'stale', id: 'a' }, false],
])('%j changes a confirmed goal: %s', (op, changes) => {
  // The goal's time is 20: a limit of 20 lets the drop through, 19 blocks it.
  const before = userModelFromEntries([goal('a', 'Ship it', 20, { confirmed: true })])
  expect(applyUserModelOps(before, [op], 50).changed.map(({ updatedAt }) => updatedAt)).toEqual(
    changes ? [50] : [],
  )
})

it('revives a dropped goal even when its time is ahead of the clock', () => {
  const dropped = goal('a', 'Ship it', 99, { status: 'dropped' })
  const add: UserModelOp = { op: 'add', kind: 'goal', text: 'Ship it', source: 'stated' }
  const { changed } = applyUserModelOps(userModelFromEntries([dropped]), [add], 50)
  // The changed copy of "a" replaces the original. It now carries mergedInto, so its time of 99
  // can't beat the new goal's 50.
  const stored = new Map([dropped, ...changed].map((entry) => [entry.id, entry]))
  expect(allEntries(userModelFromEntries([...stored.values()]))).toMatchObject([{ status: 'open' }])
})

it('evicts the oldest live entry when the list is over its cap', () => {
  // Times run from 1 to 40, so the added goal makes 41 live entries and g0, the oldest, ranks
  // last.
  const full = Array.from({ length: MAX_USER_MODEL_ENTRIES }, (_, at) => goal(`g${at}`, `Goal ${at}`, at + 1))
  const add: UserModelOp = { op: 'add', kind: 'goal', text: 'New', source: 'stated' }
  const { model, changed } = applyUserModelOps(userModelFromEntries(full), [add], 100)
  expect(openUserGoals(model)).toHaveLength(MAX_USER_MODEL_ENTRIES)
  expect(changed).toMatchObject([{ text: 'New' }, { id: 'g0', status: 'dropped', evicted: true }])
})
