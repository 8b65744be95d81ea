/*
 * Records which service a user wishes for, with the user's id and the whole request.
 */
import { ConnectorRequest } from '../../../src/shared/backend/protocol/connector-request.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'

export const POST = signedIn((call, { records }) => {
  const request = readJson(call, ConnectorRequest)
  records.keep({ kind: 'service request', name: request.name, person: call.session.user.id, body: request })
  return json({ ok: true })
})
