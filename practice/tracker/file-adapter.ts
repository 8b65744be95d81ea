/*
 * Backs the storage of `oidc-provider` with one object that is read from a JSON file at the start
 * and written back whole after each change. Each name gets an adapter of its own, but they all
 * share that object, so keys carry the name as a prefix. Lookups pass over expired rows without
 * removing them, and the next `upsert` drops them for all names.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import type { Adapter, AdapterPayload } from 'oidc-provider'

interface Row {
  payload: AdapterPayload
  /** In milliseconds. Absent for what never ends, such as a client. */
  endsAt?: number
}

/** Keeps the clients, grants and tokens of a sign-in server in one file, so that they outlast its restart. */
export function createFileAdapter(file: string): (name: string) => Adapter {
  const rows: Record<string, Row> = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
  const save = () => writeFileSync(file, JSON.stringify(rows), { mode: 0o600 })

  return (name) => {
    const keyOf = (id: string) => `${name}:${id}`
    const live = ({ endsAt = Number.POSITIVE_INFINITY }: Row) => endsAt > Date.now()
    const findBy = async (matches: (payload: AdapterPayload) => boolean) =>
      Object.entries(rows).find(
        ([key, row]) => key.startsWith(`${name}:`) && live(row) && matches(row.payload),
      )?.[1].payload

    return {
      async upsert(id, payload, expiresIn) {
        // An `expiresIn` of 60 ends the row 60000 ms from now. Without one nothing is spread, so
        // `live` falls back to infinity.
        rows[keyOf(id)] = { payload, ...(expiresIn && { endsAt: Date.now() + expiresIn * 1000 }) }
        for (const [key, row] of Object.entries(rows)) if (!live(row)) delete rows[key]
        save()
      },
      async find(id) {
        const row = rows[keyOf(id)]
        return row && live(row) ? row.payload : undefined
      },
      findByUid: (uid) => findBy((payload) => payload.uid === uid),
      findByUserCode: (userCode) => findBy((payload) => payload.userCode === userCode),
      async consume(id) {
        const row = rows[keyOf(id)]
        if (row) row.payload.consumed = Math.floor(Date.now() / 1000)
        save()
      },
      async destroy(id) {
        delete rows[keyOf(id)]
        save()
      },
      async revokeByGrantId(grantId) {
        // Goes through the rows of all names, because a grant's tokens are kept under other names
        // than the grant.
        for (const [key, { payload }] of Object.entries(rows))
          if (payload.grantId === grantId) delete rows[key]
        save()
      },
    }
  }
}
