import { BackendEvent } from '../../../src/shared/backend/protocol/attribution.ts'
import { json, readJson, withKey } from '../../http/endpoint.ts'

/** The first event of an account is its first use of the application on a desktop. */
export const POST = withKey((call, { records, sql }) => {
  const event = readJson(call, BackendEvent)
  const userId = call.session?.user.id
  records.keep({
    kind: 'backend event',
    name: event.eventName,
    person: userId ?? event.distinct_id,
    body: event.properties,
  })
  if (userId)
    sql.run`UPDATE users SET desktop_first_used_at = COALESCE(desktop_first_used_at, ${new Date().toISOString()})
      WHERE id = ${userId}`
  return json({ success: true })
})
