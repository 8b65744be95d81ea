/*
 * Exercises PlanStore against real files in temporary folders. Most cases send ops through update
 * and then look at the returned plans, the list or a second store opened on the same path, which
 * shows what was saved. Explicit times such as 10 and 40 make it visible which rows were touched.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { PlanOp } from '../../../shared/ipc/project-plans.ts'
import { PlanStore } from './plan-store.ts'

const shop = { projectId: 'path:/code/shop', projectName: 'shop', projectPath: '/code/shop' }
const report = { op: 'upsertAction', key: 'report:1', text: 'Review the report: Audit' } as const
/**
 * Wraps the ops as a single update of the shop project.
 */
const update = (...ops: PlanOp[]) => [{ ...shop, ops }]

function openStore(path = join(tempFolder(), 'project-plans.json')) {
  const store = new PlanStore(path)
  store.load()
  return { store, path }
}

it('keeps the rows of a plan, and what the user has decided about them', () => {
  const { store, path } = openStore()
  expect(store.update(update({ ...report, badge: 'Audit' }), 10)).toMatchObject([
    { ...shop, actions: [{ key: 'report:1', status: 'open', badge: 'Audit', createdAt: 10 }] },
  ])
  const done = { op: 'setActionStatus', key: 'report:1', status: 'done', evidence: 'Read' } as const
  store.update(update(done), 20)
  // Its writer lists it again after a restart.
  const again = openStore(path).store
  // The stored status and evidence are carried into the listed row, so it equals the old one and
  // no plan counts as changed.
  expect(again.update(update({ ...report, badge: 'Audit' }), 30)).toEqual([])
  // A new text replaces the row at 40, yet the user's "done" and the first createdAt stay.
  expect(again.update(update({ ...report, text: 'Review the new report' }), 40)).toMatchObject([
    {
      updatedAt: 40,
      actions: [{ text: 'Review the new report', status: 'done', doneEvidence: 'Read', createdAt: 10 }],
    },
  ])
})

it('changes the goals of a plan, and offers a dropped one no more', () => {
  const { path } = openStore()
  const goal = { text: 'Launch in May!', source: 'activity', status: 'open', createdAt: 1, updatedAt: 1 }
  // "paused" is no plan status, so loading drops this goal and keeps the other two.
  const malformed = { ...goal, id: 'c', status: 'paused' }
  const goals = [{ ...goal, id: 'a' }, { ...goal, id: 'b', text: 'Add a cart' }, malformed]
  writeFileSync(path, JSON.stringify([{ ...shop, goals }, { projectName: 'no id' }]))
  const { store } = openStore(path)
  store.update(
    update({ op: 'setGoalStatus', goalId: 'a', status: 'dropped' }, { op: 'confirmGoal', goalId: 'b' }),
    5,
  )
  expect(store.list()).toMatchObject([
    {
      goals: [
        { id: 'a', status: 'dropped', updatedAt: 5 },
        { id: 'b', confirmed: true },
      ],
      suppressed: ['launch in may'],
    },
  ])
  expect(store.list()[0]!.goals).toHaveLength(2)
})

it('shows an account its own plans and those from before anybody signed in', () => {
  const { store } = openStore()
  // No account is set yet, so this plan gets no owner and stays visible to both accounts.
  store.update(update(report))
  store.setAccount('ada')
  store.update([{ projectId: 'name:blog', projectName: 'blog', ops: [report] }])
  store.setAccount('bob')
  expect(store.list().map(({ projectName }) => projectName)).toEqual(['shop'])
  // The name matches "name:blog" once lowercased, but the plan belongs to ada, so bob can't remove
  // it.
  expect(store.remove({ projectName: 'Blog' })).toBe(false)
  expect(store.remove({ projectPath: '/code/shop' })).toBe(true)
  store.setAccount('ada')
  expect(store.list().map(({ projectName }) => projectName)).toEqual(['blog'])
})

it('drops the notes that quote the user when the memory is erased', () => {
  const { store, path } = openStore()
  const note = {
    op: 'upsertAction',
    key: 'cto:1',
    text: 'Add a cart',
    why: 'my sister wants one',
    source: 'cto',
  } as const
  store.update(update(note, { ...report, source: 'watcher' }))
  // The second call finds no note left. The watcher's report stays, as only rows with the source
  // "cto" go.
  expect([store.dropNotes(), store.dropNotes()]).toEqual([true, false])
  expect(
    openStore(path)
      .store.list()[0]!
      .actions.map(({ key }) => key),
  ).toEqual(['report:1'])
})

it('moves a damaged file aside and starts empty', () => {
  const path = join(tempFolder(), 'project-plans.json')
  writeFileSync(path, '{"plans": ')
  const { store } = openStore(path)
  expect(store.list()).toEqual([])
  store.update(update(report))
  // The next save leaves a readable list with one plan at the same path.
  expect(JSON.parse(readFileSync(path, 'utf8'))).toHaveLength(1)
})
