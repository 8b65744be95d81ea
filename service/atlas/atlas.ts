import { randomUUID } from 'node:crypto'
import {
  ATLAS_SCHEMA_VERSION,
  type AtlasDocument,
  type AtlasEntry,
  type AtlasKnowledgePack,
  type AtlasRejected,
} from '../../src/shared/atlas/document.ts'
import { atlasEntryKey, knowledgeKeysOf } from '../../src/shared/atlas/select.ts'
import type { Sql } from '../tables/database.ts'

interface RowOf {
  entries: AtlasEntry
  packs: AtlasKnowledgePack
  rejected: AtlasRejected
}

/** Rows with the same identity replace each other. */
function describe(row: RowOf[keyof RowOf]) {
  if ('url' in row) return { identity: `${row.bundleId} ${row.url}`, bundleId: row.bundleId, origin: '' }
  const { bundleId = '', origin = '' } = row.app
  const identity = 'kind' in row ? atlasEntryKey(row) : knowledgeKeysOf(row).join(' ')
  return { identity, bundleId, origin }
}

/**
 * What is known of applications, for all users. An upload is stored as "pending" until a reviewer sets its status
 * to "published".
 */
export function openAtlas(sql: Sql) {
  function store<List extends keyof RowOf>(
    list: List,
    row: RowOf[List],
    { status, userId }: { status: 'pending' | 'published'; userId: string | null },
  ): string {
    const { identity, bundleId, origin } = describe(row)
    const id = randomUUID()
    sql.run`DELETE FROM atlas_rows WHERE list = ${list} AND identity = ${identity} AND status = ${status}
      AND user_id IS ${userId}`
    sql.run`INSERT INTO atlas_rows VALUES (${id}, ${list}, ${identity}, ${bundleId}, ${origin},
      ${JSON.stringify(row)}, ${status}, ${userId}, ${new Date().toISOString()})`
    return id
  }

  return {
    /** Returns what is published for these applications and sites. */
    find(bundleIds: readonly string[], origins: readonly string[]): AtlasDocument {
      const found = sql.all`SELECT list, row FROM atlas_rows WHERE status = 'published'
        AND (bundle_id IN (SELECT value FROM json_each(${JSON.stringify(bundleIds)}))
          OR origin IN (SELECT value FROM json_each(${JSON.stringify(origins)}))) ORDER BY received_at, id`
      const rowsOf = <List extends keyof RowOf>(list: List): RowOf[List][] =>
        found.filter((each) => each.list === list).map(({ row }) => JSON.parse(String(row)))
      return {
        schemaVersion: ATLAS_SCHEMA_VERSION,
        entries: rowsOf('entries'),
        packs: rowsOf('packs'),
        rejected: rowsOf('rejected'),
      }
    },

    /** Keeps a user's upload for review, in place of their earlier one for the same thing. Returns its id. */
    receive: <List extends 'entries' | 'packs'>(list: List, row: RowOf[List], userId: string) =>
      store(list, row, { status: 'pending', userId }),

    publish({ entries, packs, rejected }: Omit<AtlasDocument, 'schemaVersion'>): void {
      const published = { status: 'published', userId: null } as const
      for (const row of entries) store('entries', row, published)
      for (const row of packs) store('packs', row, published)
      for (const row of rejected) store('rejected', row, published)
    },
  }
}
