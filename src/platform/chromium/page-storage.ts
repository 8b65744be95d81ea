import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { STORAGE } from './bridge-script.ts'
import type { PageConnection } from './page-server.ts'

export type PageStorage = ReturnType<typeof createPageStorage>

/**
 * The storage of all pages, kept in one file. Each window is served from a site of its own, so that it has a
 * process of its own, and the engine therefore shares nothing between them.
 */
export function createPageStorage(file: string) {
  const followers = new Set<PageConnection>()
  let revision = 0
  /** A removed entry stays here as null until Jarn ends. */
  const entries = new Map(read().map(([key, value]) => [key, { value: value as string | null, revision }]))
  let willSave = false

  function read(): [string, string][] {
    try {
      return JSON.parse(readFileSync(file, 'utf8'))
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.warn(`${file} is unreadable: ${error}`)
      return []
    }
  }

  const stored = () => [...entries].flatMap(([key, { value }]) => (value === null ? [] : [[key, value]]))

  function save() {
    willSave = false
    try {
      writeFileSync(`${file}.part`, JSON.stringify(stored()), { mode: 0o600 })
      renameSync(`${file}.part`, file)
    } catch (error) {
      console.warn(`the pages' storage was not saved: ${error}`)
    }
  }

  function change(by: PageConnection, key: string, value: string | null) {
    entries.set(key, { value, revision: ++revision })
    for (const page of followers) page.send([STORAGE.change, key, value, page === by])
    if (!willSave) setImmediate(save)
    willSave = true
  }

  return {
    /** The revision and the entries, for a page that starts. */
    text: () => JSON.stringify([revision, stored()]),
    /** Takes a page's message if it is about storage. */
    take(page: PageConnection, [kind, ...rest]: unknown[]) {
      if (kind === STORAGE.change) change(page, ...(rest as [string, string | null]))
      if (kind !== STORAGE.follow) return
      for (const [key, entry] of entries) {
        if (entry.revision > (rest[0] as number)) page.send([STORAGE.change, key, entry.value, false])
      }
      followers.add(page)
    },
    forget: (page: PageConnection) => void followers.delete(page),
  }
}
