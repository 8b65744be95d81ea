/*
 * Returns the signed-in user's own row as a list, narrowed by the query string.
 */
import type { UserRow } from '../../../src/shared/backend/protocol/tables.ts'
import { json, signedIn } from '../../http/endpoint.ts'
import { selectRows } from '../../http/rows.ts'

/** A user can read only their own row. */
export const GET = signedIn(({ url, session }, { sql }) => {
  // The id is renamed to "auth_user_id", so a query must use that name.
  const rows = sql.all`SELECT id AS auth_user_id, email, created_at, desktop_first_used_at FROM users
    WHERE id = ${session.user.id}` as unknown as UserRow[]
  return json(selectRows(rows, url.searchParams))
})
