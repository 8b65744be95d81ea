/*
 * Lets a signed-in user list, add, change and delete skills, with filters in the query string.
 * Reading, changing and deleting all start from rowsOf, which loads the user's own rows, and the
 * filters work on those in memory. That step is what keeps the later statements within one
 * account.
 */
import { randomUUID } from 'node:crypto'
import { NewSkill, SkillChange, type SkillRow } from '../../../src/shared/backend/protocol/tables.ts'
import { json, readJson, type Service, signedIn } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'
import { filterRows, selectRows, wantsRows } from '../../http/rows.ts'

/**
 * Tags are stored as JSON text and must be parsed here and turned back into text on insert.
 */
const rowsOf = (userId: string, { sql }: Service) =>
  sql.all`SELECT * FROM skills WHERE user_id = ${userId}`.map(
    (row) => ({ ...row, tags: JSON.parse(String(row.tags)) }) as SkillRow,
  )

/** A user can access only their own skills. */
export const GET = signedIn(({ url, session }, service) =>
  json(selectRows(rowsOf(session.user.id, service), url.searchParams)),
)

export const POST = signedIn((call, { sql }) => {
  const returnsRow = wantsRows(call)
  // The id and time come after the body's fields, so the service's values win.
  const row: SkillRow = {
    ...readJson(call, NewSkill),
    id: randomUUID(),
    updated_at: new Date().toISOString(),
  }
  // The owner is named in the body, so it must be compared with the session before the insert.
  if (row.user_id !== call.session.user.id)
    throw new Refusal(403, 'not_the_owner', 'A skill can be added to your own account only.')
  sql.run`INSERT INTO skills VALUES (${row.id}, ${row.user_id}, ${row.name}, ${row.description}, ${row.content},
    ${row.category}, ${JSON.stringify(row.tags)}, ${row.status}, ${row.updated_at})`
  return returnsRow ? json([row], 201) : { status: 201 }
})

export const PATCH = signedIn((call, service) => {
  const change = readJson(call, SkillChange)
  for (const row of filterRows(rowsOf(call.session.user.id, service), call.url.searchParams)) {
    // Fields missing from the change keep the row's value. Category and tags are not written at
    // all.
    const { name, description, content, status } = { ...row, ...change }
    // The id alone is enough here, because the row came from the user's own list.
    service.sql.run`UPDATE skills SET name = ${name}, description = ${description}, content = ${content},
      status = ${status}, updated_at = ${new Date().toISOString()} WHERE id = ${row.id}`
  }
  return { status: 204 }
})

export const DELETE = signedIn(({ url, session }, service) => {
  // When nothing matches, nothing is deleted and the answer is still 204.
  for (const { id } of filterRows(rowsOf(session.user.id, service), url.searchParams))
    service.sql.run`DELETE FROM skills WHERE id = ${id}`
  return { status: 204 }
})
