import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { listOf, objectsOf } from '../../../shared/util/present.ts'
import { firefoxFolder } from '../profiles/firefox.ts'
import { decodeMozLz4 } from '../profiles/mozlz4.ts'
import { type BrowserTabRow, webTabRows } from './tab-rows.ts'

const MAX_FILE_BYTES = 64 * 1024 * 1024
const MAX_DECODED_BYTES = 256 * 1024 * 1024

async function newestRecoveryFile(home: string) {
  const profiles = join(firefoxFolder(home), 'Profiles')
  const files = await Promise.all(
    (await readdir(profiles).catch(() => [])).map(async (name) => {
      const path = join(profiles, name, 'sessionstore-backups', 'recovery.jsonlz4')
      const facts = await stat(path).catch(() => null)
      return facts?.isFile() ? [{ path, mtime: facts.mtimeMs, size: facts.size }] : []
    }),
  )
  return files.flat().sort((one, other) => other.mtime - one.mtime)[0]
}

function sessionTabs(json: string): BrowserTabRow[] {
  const tabs = objectsOf(asObject(parseJson(json))?.windows).flatMap((window) => objectsOf(window.tabs))
  return webTabRows(
    tabs.map(({ entries, index }) => listOf(entries)[Number(index) - 1] ?? listOf(entries).at(-1)),
  )
}

/** Returns the reader of Firefox's open tabs. It decodes the session file again only after that has changed. */
export function createFirefoxTabs(home: string): () => Promise<BrowserTabRow[]> {
  let decoded: { path: string; mtime: number; rows: BrowserTabRow[] } | undefined
  return async () => {
    const file = await newestRecoveryFile(home)
    if (!file || file.size > MAX_FILE_BYTES) return []
    if (decoded?.path === file.path && decoded.mtime === file.mtime) return decoded.rows
    const bytes = await readFile(file.path).catch(() => null)
    if (!bytes) return []
    decoded = { ...file, rows: sessionTabs(decodeMozLz4(bytes, MAX_DECODED_BYTES) ?? '') }
    return decoded.rows
  }
}
