import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ActionLogEntry } from '../src/main/agent/loop/action-log/entries.ts'
import { parseJson } from '../src/shared/util/json.ts'

/** The paths of the files under a folder whose names end like this. Empty while the folder does not exist. */
export const filesUnder = (folder: string, ending: string): string[] =>
  (existsSync(folder) ? readdirSync(folder, { recursive: true, encoding: 'utf8' }) : [])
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
