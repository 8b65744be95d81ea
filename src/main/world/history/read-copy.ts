import { once } from 'node:events'
import { constants, copyFile, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { HistoryFile } from './files.ts'
import { HISTORY_WINDOW_DAYS, historyStatements } from './queries.ts'
import { type HistoryRow, mergeByAddress, type VisitRow } from './rows.ts'

const QUERY_TIMEOUT_MS = 30_000

export interface HistoryContent {
  history: HistoryRow[] | null
  visits: VisitRow[] | null
}

type Lists = [frequent: HistoryRow[] | null, recent: HistoryRow[] | null, visits: VisitRow[] | null]

/** Runs in a worker from its source text, so it can use nothing else of this module. */
function queryInWorker(): void {
  const { parentPort, workerData } = process.getBuiltinModule('node:worker_threads')
  const { DatabaseSync } = process.getBuiltinModule('node:sqlite')
  const { path, statements, since } = workerData as { path: string; statements: string[]; since: number }
  const db = new DatabaseSync(path, { readOnly: true })
  const lists = statements.map((sql) => {
    try {
      return db
        .prepare(sql)
        .all(since)
        .filter(({ url }) => typeof url === 'string')
    } catch {
      return null
    }
  })
  db.close()
  parentPort!.postMessage(lists)
}

/** SQLite's calls are synchronous, and a large history would block the main thread. */
async function query({ kind, path }: HistoryFile, now: number): Promise<Lists> {
  const workerData = {
    path,
    statements: historyStatements(kind),
    since: now - HISTORY_WINDOW_DAYS * 86_400_000,
  }
  const worker = new Worker(`(${queryInWorker})()`, { eval: true, workerData })
  try {
    const [lists] = await once(worker, 'message', { signal: AbortSignal.timeout(QUERY_TIMEOUT_MS) })
    return lists
  } finally {
    await worker.terminate()
  }
}

/** Reads a private copy, because the browser keeps its own file locked. Rejects when the copy cannot be opened. */
export async function readHistoryCopy({ kind, path }: HistoryFile, now: number): Promise<HistoryContent> {
  const folder = await mkdtemp(join(tmpdir(), 'jarn-hist-'))
  try {
    const copy = join(folder, 'h.sqlite')
    await copyFile(path, copy, constants.COPYFILE_FICLONE)
    // The latest visits may be only in the write-ahead log.
    await copyFile(`${path}-wal`, `${copy}-wal`).catch(() => {})
    const [frequent, recent, visits] = await query({ kind, path: copy }, now)
    return { history: frequent && recent && mergeByAddress([...frequent, ...recent], Math.max), visits }
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 3 })
  }
}
