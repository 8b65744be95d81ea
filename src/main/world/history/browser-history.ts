import { setNewest } from '../../../shared/util/set-newest.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { AppDirs, Host } from '../readers/app-folders.ts'
import { historyFile, knownHistoryBrowsers } from './files.ts'
import { type HistoryContent, readHistoryCopy } from './read-copy.ts'
import { type HistoryRow, mergeByAddress } from './rows.ts'

const SNAPSHOT_TTL_MS = 60_000
const SNAPSHOTS_MAX = 6
const ALL_BROWSERS_WITHIN_MS = 4000

interface BrowserHistoryDeps {
  os: Host
  dirs: AppDirs
  /** Empty when it is unknown. */
  defaultBrowser(): string
  isBlocked(path: string): boolean
  now?(): number
}

export type BrowserHistory = ReturnType<typeof createBrowserHistory>

/** The browsers' history files. Callers that come close together share one copy and one run of the queries. */
export function createBrowserHistory({
  os,
  dirs,
  defaultBrowser,
  isBlocked,
  now = Date.now,
}: BrowserHistoryDeps) {
  const snapshots = new Map<string, { at: number; content: Promise<HistoryContent | null> }>()

  async function snapshotOf(browser: string): Promise<HistoryContent | null> {
    const file = await historyFile(os, dirs, browser)
    if (!file || isBlocked(file.path)) return null
    const held = snapshots.get(file.path)
    if (held && Math.abs(now() - held.at) < SNAPSHOT_TTL_MS) return held.content
    const snapshot = { at: now(), content: readHistoryCopy(file, now()).catch(() => null) }
    setNewest(snapshots, file.path, snapshot, SNAPSHOTS_MAX)
    const content = await snapshot.content
    if (!content?.history && !content?.visits && snapshots.get(file.path) === snapshot)
      snapshots.delete(file.path)
    return content
  }

  const rows = async (browser: string) => (await snapshotOf(browser))?.history ?? null

  return {
    rows,
    visits: async (browser: string) => (await snapshotOf(browser))?.visits ?? null,

    /**
     * The pages of every browser that answers in time, each with its browser's name. A page that two browsers
     * know has two rows. Resolves to null when no browser could be read.
     */
    async rowsOfAll(timeoutMs = ALL_BROWSERS_WITHIN_MS): Promise<HistoryRow[] | null> {
      const browsers = new Set([defaultBrowser(), ...knownHistoryBrowsers(os)].filter(Boolean))
      const lists = await Promise.all(
        [...browsers].map(async (browser) => ({
          browser,
          list: await settledWithin(rows(browser), timeoutMs, null),
        })),
      )
      // Two names, such as Firefox's editions, can lead to one file and so to one list.
      const distinct = lists.filter(
        ({ list }, at) => list && lists.findIndex((each) => each.list === list) === at,
      )
      if (distinct.length === 0) return null
      return distinct.flatMap(({ browser, list }) => list!.map((row) => ({ ...row, browser })))
    },
  }
}

/** The pages of all browsers, each once and with the sum of its visits, the newest first. */
export async function readAllBrowserHistory(history: BrowserHistory): Promise<HistoryRow[]> {
  return mergeByAddress((await history.rowsOfAll()) ?? [], (a, b) => a + b).sort((a, b) => b.last - a.last)
}
