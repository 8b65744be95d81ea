/*
 * Searches a project folder level by level for recently written ".log" files and returns the
 * newest few. Limits on depth and on visited names keep the search short in a large tree, so
 * likely log folders are moved to the front of each step.
 */
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { wordSet } from '../../../shared/util/words.ts'

const PROJECT_LOG_MAX_AGE_MS = 24 * 60 * 60_000
const LEVELS = 3
const VISITED_MAX = 1500
const FOUND_MAX = 4
/** Folders that hold logs. They are visited first. */
const LOG_DIR_RE = /^(?:logs?|build|output|fastlane|tmp)$/i
const SKIP_DIRS = wordSet('node_modules Pods Carthage vendor DerivedData Assets dist coverage')

export interface LogFile {
  path: string
  /** When it was last written. */
  endedAt: number
}

export const newestFirst = (a: LogFile, b: LogFile) => b.endedAt - a.endedAt

/** The newest log files in the upper levels of a project. */
export async function projectLogs(root: string, now: number): Promise<LogFile[]> {
  const found: LogFile[] = []
  let visited = 0
  let folders = [root]
  for (let level = 1; level <= LEVELS; level++) {
    const next: string[] = []
    for (const folder of folders) {
      const names = await readdir(folder).catch(() => [])
      // The sort is stable and only moves log folders forward, so they are reached before the
      // visit limit ends the search.
      const sorted = names.toSorted((a, b) => Number(LOG_DIR_RE.test(b)) - Number(LOG_DIR_RE.test(a)))
      for (const name of sorted) {
        // Skipped names count too. On reaching the limit, the logs found so far are returned.
        if (++visited > VISITED_MAX) return found.sort(newestFirst).slice(0, FOUND_MAX)
        if (name.startsWith('.') || SKIP_DIRS.has(name)) continue
        const isLog = name.endsWith('.log')
        // A name with a dot is taken for a file, and folders on the last level wouldn't be
        // entered, so neither needs a stat.
        if (!isLog && (name.includes('.') || level === LEVELS)) continue
        const path = join(folder, name)
        const entry = await stat(path).catch(() => undefined)
        if (isLog && entry?.isFile() && now - entry.mtimeMs < PROJECT_LOG_MAX_AGE_MS)
          found.push({ path, endedAt: entry.mtimeMs })
        if (isLog || !entry?.isDirectory()) continue
        if (LOG_DIR_RE.test(name)) next.unshift(path)
        else next.push(path)
      }
    }
    folders = next
  }
  return found.sort(newestFirst).slice(0, FOUND_MAX)
}
