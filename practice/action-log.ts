import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ActionLogEntry } from '../src/main/agent/loop/action-log/entries.ts'
import { parseJson } from '../src/shared/util/json.ts'

function namesUnder(folder: string): string[] {
  try {
    return readdirSync(folder, { recursive: true, encoding: 'utf8' })
  } catch (error) {
    // Jarn may delete a folder below this one while it is read.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    return existsSync(folder) ? namesUnder(folder) : []
  }
}

/** The paths of the files under a folder whose names end like this. Empty while the folder does not exist. */
export const filesUnder = (folder: string, ending: string): string[] =>
  namesUnder(folder)
    .filter((name) => name.endsWith(ending))
    .sort()
    .map((name) => join(folder, name))

/** The action log's entries, as far as they are on disk. A line can be incomplete after a full disk. */
export const loggedAsks = (userData: string): ActionLogEntry[] =>
  filesUnder(join(userData, 'loop'), '.jsonl')
    .flatMap((file) => readFileSync(file, 'utf8').split('\n'))
    .flatMap((line) => (parseJson(line) as ActionLogEntry | undefined) ?? [])

/** The entries of the latest ask with these words. */
export function loggedAsk(userData: string, said: string): ActionLogEntry[] {
  const entries = loggedAsks(userData)
  const askId = entries.findLast((entry) => entry.t === 'ask' && entry.said === said)?.ask_id
  return entries.filter(({ ask_id }) => ask_id === askId)
}
