import type { CustomServerRecord } from '../../../shared/connectors/custom-server.ts'
import type { AddServerResult } from '../../../shared/connectors/requests.ts'
import type { ServerSignIn } from './probe-server.ts'

type Refusal = Extract<AddServerResult, { ok: false }>

export const refused = (error: string, field?: Refusal['field']): Refusal => ({
  ok: false,
  error,
  ...(field && { field }),
})

interface FilledIn {
  hasKey: boolean
  hasClientId: boolean
  /** Present for a server that admits only the user's own app. */
  clientIdHelp?: string
  /** Returns why an address may not be used. */
  problemOf(address: string): Promise<string | undefined>
}

/** Compares how a server signs its users in with what the user filled in. */
export async function chooseAuth(
  signIn: ServerSignIn,
  { hasKey, hasClientId, clientIdHelp, problemOf }: FilledIn,
): Promise<CustomServerRecord['auth'] | Refusal> {
  if (signIn.kind === 'unreachable') return refused('Jarn could not reach an MCP server at that address.')
  if (signIn.kind === 'open')
    return hasKey || hasClientId
      ? refused('This server needs no sign-in. Leave the key and app ID empty.')
      : 'none'
  if (signIn.kind === 'key')
    return hasKey ? 'static' : refused('This server asks for a key. Paste it below.', 'key')
  if (hasKey) return refused('This server uses a sign-in, not a key. Leave the key empty.')

  const { server } = signIn
  const { issuer, authorization_endpoint, token_endpoint, registration_endpoint, revocation_endpoint } =
    server
  const published = [
    issuer,
    authorization_endpoint,
    token_endpoint,
    registration_endpoint,
    revocation_endpoint,
  ]
  for (const address of published) {
    const problem = address && (await problemOf(address))
    if (problem) return refused(problem)
  }
  if (hasClientId) return 'registered'
  const admitsNewClients = server.client_id_metadata_document_supported || registration_endpoint
  if (!clientIdHelp && admitsNewClients) return 'oauth'
  return refused(
    clientIdHelp ?? 'This server needs its own app ID to sign in. Paste the app ID its owner gave you.',
    'clientId',
  )
}
