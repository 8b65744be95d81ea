/*
 * Checks where stores are placed in the data folder, how a user's deletion reaches them, and how a
 * store follows the signed-in account. Stores first register their steps with a keeper, and
 * `deleteKept` later runs those for the requested kind. The cases about files work in real
 * temporary folders, while the last one is mainly a check of the types.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { createKeeper, type Keeper, perAccount } from './kept.ts'

it('runs the steps of every store that a deletion reaches, and names those that failed', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { keep, deleteKept } = createKeeper('/data')
  const log: unknown[] = []
  expect(keep('operations', { memory: () => log.push('operations') })).toBe(join('/data', 'operations.json'))
  keep('taskHistory', { memory: () => Promise.reject(new Error('EIO')) })
  keep('actionLog', {
    facts: (facts) => log.push(facts),
    asks: (ids) => log.push(ids),
    memory: () => new Promise(setImmediate).then(() => log.push('log')),
  })
  keep('timers')

  expect(await deleteKept('facts', ['Nora is my sister'])).toEqual([])
  expect(await deleteKept('asks')).toEqual([])
  expect(await deleteKept('memory')).toEqual(['your background tasks'])
  // 'log' comes before 'operations' although its step was registered later and finishes
  // asynchronously: the stores go in the order of the `KEPT_FILES` table, and each step is
  // awaited. The `undefined` is the deletion of asks without ids, which means the whole history.
  expect(log).toEqual([['Nora is my sister'], undefined, 'log', 'operations'])
  vi.restoreAllMocks()
})

it('deletes with a store what a crash or damage has left beside its file', async () => {
  const folder = tempFolder()
  const { keep, deleteKept } = createKeeper(folder)
  keep('operations', { memory() {} })
  // These must survive: the step given here deletes nothing itself, `.copy` alone is not a
  // leftover ending, and the last name belongs to another store.
  const others = ['operations.json', 'operations.json.copy', 'timers.json.tmp-0a1b2c3d4e5f']
  const leftovers = ['invalid-1798673058585', 'tmp-d62ce7dd266a', 'copy.tmp-0a1b2c3d4e5f']
  for (const name of [...others, ...leftovers.map((ending) => `operations.json.${ending}`)])
    writeFileSync(join(folder, name), 'text')
  await deleteKept('memory')
  expect(readdirSync(folder).sort()).toEqual(others)
})

it('opens another store for each account, and gives what was shared before to the first', () => {
  const folder = tempFolder()
  writeFileSync(join(folder, 'standing-approvals.json'), 'of ada')
  let account: string | undefined
  const keeper = createKeeper(folder)
  keeper.followAccount(() => account)
  const { text } = perAccount(keeper.keepApart('approvals', { memory() {} }), (path) => ({
    text: () => (existsSync(path) ? readFileSync(path, 'utf8') : 'new'),
  }))
  // Signed out, the shared file stays where it is. The first call as ada moves it into her folder,
  // so ben finds nothing. `text` was taken out once, yet each call looks up the current store.
  const seen = [undefined, 'ada', 'ben', 'ada'].map((id) => {
    account = id
    return text()
  })
  expect(seen).toEqual(['new', 'of ada', 'new', 'of ada'])
})

it('takes a store that knows no accounts only with a place for each', () => {
  // The `Keeper` type is needed here, as the object that `createKeeper` returns accepts any store
  // name in both methods.
  const { keep, keepApart }: Keeper = createKeeper(tempFolder())
  // @ts-expect-error Its records name no account, so one place would hold those of all.
  keep('approvals', { memory() {} })
  // @ts-expect-error Its records name their accounts, and work goes on after another has signed in.
  keepApart('taskHistory', { asks() {}, memory() {} })
})
