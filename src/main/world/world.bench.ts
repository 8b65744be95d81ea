/*
 * Times two heavy jobs against fixed limits: searching 50,000 stored facts, and reading a browser
 * history of 100,000 visits without stalling the event loop. `measureWorld` runs them one after
 * the other in one temporary folder, so that neither disturbs the other's timing. Both write their
 * data first and then open a world on it for the account `ada`. A wrong result throws, because a
 * search that finds nothing or a history that was not read could otherwise pass as fast.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Figure } from '../../../scripts/figure.ts'
import { nearScore } from '../agent/names/near-names.ts'
import { buildHabits } from '../agent/situation/habits/model.ts'
import { renderHabits } from '../agent/situation/habits/render.ts'
import { stamp } from './facts/fact.ts'
import { createBrowserHistory } from './history/browser-history.ts'
import { historyReader } from './history/reader.ts'
import { appDirsFor } from './readers/app-folders.ts'
import type { WorldReader } from './readers/reader.ts'
import { openFactStore } from './store/fact-store.ts'
import { createWorld } from './world.ts'

const TOPICS = ['billing', 'checkout', 'deploy', 'invoice', 'roadmap', 'release', 'support']

/** Each with whether it finds anything. No fact has a word of the last three. */
const QUERIES = Object.entries({
  site417: true,
  'site417 invoices': true,
  'checkout roadmap': true,
  chekout: true,
  zanzibar: false,
  'kubernetes cluster': false,
})

const worldIn = (dir: string, readers: WorldReader[]) =>
  createWorld({
    dir,
    readers,
    nearScore,
    power: { idleSeconds: () => 0 },
    home: dir,
    appVersion: '1',
    platform: 'darwin',
    account: async () => 'ada',
    wipedAt: async () => 0,
    isBlocked: () => false,
    isDir: async () => true,
  })

async function measureSearch(dir: string): Promise<Figure[]> {
  const store = openFactStore(dir, 'ada')
  for (let source = 0; source < 100; source++) {
    const drafts = Array.from({ length: 500 }, (_, at) => {
      // Runs from 0 to 49,999 over all sources. The remainders by 900, 7 and 5 mix sites and
      // topics: n = 11 gives site11 with `roadmap` in the address and `checkout` in the title, so
      // "checkout roadmap" has a match.
      const n = 500 * source + at
      const url = `https://site${n % 900}.com/${TOPICS[n % 7]}/${n}`
      const attrs = {
        url,
        title: `Notes on ${TOPICS[n % 5]} ${n}`,
        for: 'page the user visited',
        visits: n % 40,
      }
      return { id: `link:${url}`, kind: 'link', attrs }
    })
    store.replaceSource(`s${source}`, stamp(drafts, `s${source}`, Date.now(), 60_000), Date.now())
  }
  // Closed first, so that the world opens the finished database of `ada` by itself.
  store.close()
  const world = worldIn(dir, [])
  await world.sync()
  const figures = QUERIES.map(([query, finds]) => {
    const times = Array.from({ length: 21 }, () => {
      const start = performance.now()
      // The comparison with 0 binds first, so this sets "found something" against `finds`.
      if (world.search(query).length > 0 !== finds) throw new Error(`the result for "${query}" is wrong`)
      return performance.now() - start
    }).sort((a, b) => a - b)
    // Index 10 of 21 sorted times is the median, so one slow first call does not decide the
    // figure.
    return { name: `fact search for "${query}" in 50,000 facts`, value: times[10]!, unit: 'ms', limit: 10 }
  })
  world.stop()
  return figures
}

/** The columns of Chromium's history that are read, with 100,000 visits of 25,000 pages. */
function writeHistory(profile: string): void {
  mkdirSync(profile, { recursive: true })
  const db = new DatabaseSync(join(profile, 'History'))
  // Chromium counts microseconds from 1601. SQLite does the multiplication, since its 64-bit
  // integers hold the product of about 1.3e16 exactly, while JavaScript numbers are exact only up
  // to 2^53, about 9e15.
  const now = `(${Date.now()} + 11644473600000) * 1000`
  const upTo = (count: number) =>
    `WITH RECURSIVE s(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM s WHERE n < ${count})`
  // Pages lie 100 seconds apart and visits 25 seconds apart, so both reach back about 29 days,
  // with four visits to each page.
  db.exec(`
    CREATE TABLE urls (id INTEGER PRIMARY KEY, url TEXT, title TEXT, visit_count INTEGER, last_visit_time INTEGER);
    CREATE TABLE visits (id INTEGER PRIMARY KEY, url INTEGER, visit_time INTEGER);
    ${upTo(25_000)} INSERT INTO urls SELECT n, 'https://www.site' || (n % 600) || '.com/docs/page-' || n || '?tab=2&utm_source=mail',
      'Page ' || n || ' of the handbook', 1 + n / 4000, ${now} - n * 100000000 FROM s;
    ${upTo(100_000)} INSERT INTO visits SELECT n, 1 + n % 25000, ${now} - n * 25000000 FROM s;`)
  db.close()
}

async function measureHistory(home: string): Promise<Figure> {
  const os = { name: 'darwin', path: posix, homeFolder: home } as const
  const dirs = appDirsFor(os, {})
  writeHistory(join(dirs.local, 'Chromium/Default'))
  const history = createBrowserHistory({ os, dirs, defaultBrowser: () => 'Chromium', isBlocked: () => false })
  const world = worldIn(home, [historyReader(history.rowsOfAll)])
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  await world.sync()
  // `sync` opens the store but does not wait for the read that this sets off.
  while (world.status()[0]?.reading) await sleep(10)
  renderHabits(
    await buildHabits((await history.rows('Chromium'))!, (await history.visits('Chromium'))!, Date.now()),
  )
  // Gives the monitor's timer a turn, or a stall in the `renderHabits` call just before could go
  // unrecorded.
  await sleep(10)
  delay.disable()
  if (world.facts().length === 0) throw new Error('the history was not read')
  world.stop()
  return {
    name: 'longest stall while a history of 100,000 visits is read',
    value: delay.max / 1e6,
    unit: 'ms',
    limit: 50,
  }
}

export default async function measureWorld(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'world-bench-'))
  try {
    return [await measureHistory(join(folder, 'home')), ...(await measureSearch(join(folder, 'search')))]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
