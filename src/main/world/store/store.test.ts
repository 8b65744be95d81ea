/*
 * Runs the fact store against a real SQLite file and checks both what it returns and which rows
 * remain. Fact tests write whole batches per source with small made-up times, then search or read
 * the table directly. Trajectory tests record successes and failures of one ask and check when its
 * path can be recalled, and in which order.
 */
import { DatabaseSync } from 'node:sqlite'
import { expect, it, onTestFinished } from 'vitest'
import { stamp } from '../facts/fact.ts'
import { folderWith } from '../world.testing.ts'
import { databasePath } from './database.ts'
import { openFactStore } from './fact-store.ts'

function setUp() {
  const dir = folderWith()
  const store = openFactStore(dir, 'ada')
  // A second connection sees only committed rows, so it shows what a rollback left behind.
  const db = new DatabaseSync(databasePath(dir, 'ada'))
  onTestFinished(() => void [store, db].map((each) => each.close()))
  function put(source: string, at: number, names: Record<string, string>) {
    const drafts = Object.entries(names).map(([id, name]) => ({ id, kind: 'app', attrs: { name } }))
    store.replaceSource(source, stamp(drafts, source, at, 1000), at)
  }
  const rows = () =>
    db
      .prepare('SELECT id, observed_at, retired_reason FROM facts')
      .all()
      .map((row) => Object.values(row).join(' ').trim())
  const found = (query: string, limit = 10) => store.searchFts(query, 10, limit).map(({ id }) => id)
  return { store, put, rows, found }
}

it('refreshes unchanged facts, retires changed and missing ones, and leaves other sources alone', () => {
  const { store, put, rows, found } = setUp()
  put('other', 1, { 'app:d': 'delta' })
  put('apps', 1, { 'app:a': 'alpha', 'app:b': 'beta', 'app:c': 'gamma' })
  put('apps', 2, { 'app:a': 'alpha', 'app:b': 'bravo' })
  // The unchanged app:a keeps its row and gets a new time, while the changed app:b is retired and
  // added again at the end.
  expect(rows()).toEqual(['app:d 1', 'app:a 2', 'app:b 1 changed', 'app:c 1 gone', 'app:b 2'])
  // Retired facts leave the search index, and a query word also matches longer words that it
  // begins.
  expect([found('beta gamma'), found('brav')]).toEqual([[], ['app:b']])
  // Both retired rows date from 2, which is before 3, whereas the others have not expired yet.
  store.prune(3)
  expect(rows()).toEqual(['app:d 1', 'app:a 2', 'app:b 2'])
  expect(store.current(1e9)).toEqual([])
})

it('writes nothing of a batch that has a live fact or fails halfway', () => {
  const { store, put, rows } = setUp()
  put('apps', 1, { 'app:a': 'alpha' })
  expect(() => put('apps', 2, { 'app:b': 'beta', 'Tab:3': 'mail' })).toThrow(
    'ephemeral_live facts cannot be persisted',
  )
  const [twice] = stamp([{ id: 'app:b', kind: 'app', attrs: {} }], 'apps', 2, 1000)
  // The second copy breaks the unique index after the first was inserted, so the rollback must
  // remove that one too.
  expect(() => store.replaceSource('apps', [twice!, twice!], 2)).toThrow('UNIQUE')
  expect(rows()).toEqual(['app:a 1'])
})

it('finds the fact with a rare word, or with all words, among a thousand that share a common one', () => {
  const { put, found } = setUp()
  for (const [part, word] of ['red', 'red', 'blue', 'blue'].entries())
    put(`s${part}`, 1, Object.fromEntries(Array.from({ length: 500 }, (_, n) => [`app:${part}-${n}`, word])))
  // Two sources of 500 give each colour 1000 rows, the count from which a word is common. So zebra
  // alone is ranked in the first query, and the second needs a fact with both words.
  put('last', 1, { 'app:both': 'red blue', 'app:rare': 'zebra' })
  expect([found('red zebra', 1), found('red blue', 1)]).toEqual([['app:rare'], ['app:both']])
})

const PATH = {
  ask: 'send the weekly note',
  app: 'Slack',
  steps: [
    { tool: 'open', target: 'Slack' },
    { tool: 'computer', action: 'type', target: 'message field' },
    { tool: 'computer', skill: 'slack/send' },
  ],
}

it('recalls a path only while it has worked more often than failed, with the steps that worked', () => {
  const { store } = setUp()
  const record = (verified: boolean) =>
    store.recordTrajectory(
      verified
        ? { ...PATH, verified }
        : { ask: 'Send the weekly note!', app: 'SLACK', steps: [{ tool: 'run' }], verified },
    )
  const recalled = () => store.recallTrajectories('weekly notes').map(({ formatted }) => formatted)
  expect(record(false)).toBeNull()
  record(true)
  // The different case and punctuation still give the same id, and a tie of 1 to 1 is not enough
  // for recall.
  expect(record(false)).toMatchObject({ verifiedCount: 1, failedCount: 1 })
  expect(recalled()).toEqual([])
  // This makes 3 successes against 2 failures, and the failed run's own step is not stored.
  for (const verified of [true, true, false]) record(verified)
  expect(recalled()).toEqual([
    'PRIOR WORKING PATH (Slack, verified 3x): send the weekly note [open:Slack -> computer:type:message field -> computer:slack/send]',
  ])
})

it("puts the preferred app's paths first and returns at least one", () => {
  const { store } = setUp()
  store.recordTrajectory({ ...PATH, verified: true })
  store.recordTrajectory({ ...PATH, ask: 'send flowers', app: 'Mail', verified: true })
  // A limit of 0 is raised to 1, and the preferred app is compared trimmed and in lower case.
  const apps = (options: object) => store.recallTrajectories(PATH.ask, options).map(({ app }) => app)
  expect([apps({}), apps({ app: ' mail ' }), apps({ limit: 0 })]).toEqual([
    ['Slack', 'Mail'],
    ['Mail', 'Slack'],
    ['Slack'],
  ])
  expect(store.recallTrajectories('?!')).toEqual([])
  expect(store.recallTrajectories('find the door')).toEqual([])
  // Without the minimum word length, "we" would find "weekly" and "no" would find "note".
  expect(store.recallTrajectories('¿qué no es de we?')).toEqual([])
  store.recordTrajectory({ ...PATH, ask: '메일 보내기', verified: true })
  // Two characters are below that minimum of three, but words in Hangul are exempt from it.
  expect(store.recallTrajectories('메일')).toHaveLength(1)
})
