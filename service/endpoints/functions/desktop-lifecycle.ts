import { type LifecycleReply, LifecycleRequest } from '../../../src/shared/backend/protocol/attribution.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'

/** An event that is resent after a lost acknowledgement is acknowledged again and stored once. */
export const POST = signedIn((call, { records }) => {
  const event = readJson(call, LifecycleRequest)
  const person = call.session.user.id
  if (event.user_id !== undefined && event.user_id !== person)
    throw new Refusal(403, 'not_the_owner', 'The event belongs to another account.')
  records.keep({ kind: 'backend event', name: event.event_name, person, uuid: event.event_id, body: event })
  const reply: LifecycleReply = { status: 'recorded', event_id: event.event_id }
  return json(reply)
})
