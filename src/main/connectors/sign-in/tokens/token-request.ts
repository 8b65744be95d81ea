/*
 * Sends form requests to token and revocation endpoints and sorts the answers into tokens, a
 * needed new sign-in, or another failure. `refreshTokens` builds on `tokenRequest` and fills gaps
 * in the reply from the previous tokens. `revokeToken` uses the same form post but swallows its
 * failures.
 */
import type { JsonObject } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { discard } from '../../../backend/call-frame.ts'
import { readJsonObject } from '../../../backend/reply-text.ts'
import { ConnectorAuthError, ReauthRequired } from '../../contract/errors.ts'
import type { ConnectorTokenSet } from '../../contract/token-store.ts'
import { isHttps } from '../discovery/published-documents.ts'
import { renewedTokens, tokenResponse } from './token-reply.ts'

const TOKEN_TIMEOUT_MS = 15_000
const REVOKE_TIMEOUT_MS = 8000
const MAX_BYTES = 1_000_000
const REFUSED_STATUSES = [400, 401]
/** With these Slack says that the grant has ended. */
const SLACK_GRANT_ENDED = [
  'invalid_refresh_token',
  'token_revoked',
  'token_expired',
  'invalid_auth',
  'account_inactive',
]

type FormFields = Record<string, string | undefined>

/**
 * A redirect counts as an error, so the tokens and secrets in the form are not sent on to another
 * address. Absent fields are dropped first, because `URLSearchParams` would write them as the text
 * `undefined`.
 */
const postForm = (send: typeof fetch, endpoint: string, fields: FormFields, timeoutMs: number) =>
  send(endpoint, {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded', Accept: 'application/json' },
    redirect: 'error',
    signal: AbortSignal.timeout(timeoutMs),
    body: new URLSearchParams(presentFields(fields) as Record<string, string>).toString(),
  })

/**
 * Throws `ReauthRequired` when a refresh is refused for good, and else `ConnectorAuthError`. Its messages name the
 * `service`, if given.
 */
export async function tokenRequest(
  send: typeof fetch,
  endpoint: string,
  fields: FormFields,
  now: () => number,
  service?: string,
): Promise<ConnectorTokenSet> {
  let response: Response
  try {
    response = await postForm(send, endpoint, fields, TOKEN_TIMEOUT_MS)
  } catch {
    // A timeout and a redirect end up here too, not just a failed connection.
    const place = service ? `${service} to sign in` : 'the sign-in server'
    throw new ConnectorAuthError(`Could not reach ${place}.`, 'token')
  }
  // An unreadable body becomes null, so that the status can still decide below.
  const body: JsonObject | null = await readJsonObject(response, MAX_BYTES).catch(() => null)
  // Slack can report a failure with status 200 and `ok: false`. A standard reply has no `ok` and
  // passes.
  if (response.ok && body && body.ok !== false) return tokenResponse(body, now())

  // Status 200 with `token_revoked` is a refusal, and so is a 401. A 503 is not, so an outage does
  // not cost the user the connection.
  const isRefused = response.ok
    ? SLACK_GRANT_ENDED.includes(String(body?.error))
    : REFUSED_STATUSES.includes(response.status)
  if (fields.grant_type === 'refresh_token' && isRefused) throw new ReauthRequired()
  throw new ConnectorAuthError(`${service ?? 'The sign-in server'} did not issue a token.`, 'token')
}

interface RefreshRequest {
  tokenEndpoint: string
  clientId: string
  resource?: string | undefined
  scope?: string | undefined
  refreshToken: string
  previous: ConnectorTokenSet
}

export async function refreshTokens(
  send: typeof fetch,
  { tokenEndpoint, clientId, resource, scope, refreshToken, previous }: RefreshRequest,
  now: () => number,
): Promise<ConnectorTokenSet> {
  const fields = {
    grant_type: 'refresh_token',
    refresh_token: refreshToken,
    client_id: clientId,
    client_secret: previous.clientSecret,
    resource,
    scope,
  }
  // If the reply brings no refresh token, the previous one stays in use.
  return renewedTokens(await tokenRequest(send, tokenEndpoint, fields, now), previous)
}

/** Asks the service to end the token. Never rejects. */
export async function revokeToken(
  send: typeof fetch,
  endpoint: string | undefined,
  token: string,
  clientId?: string,
): Promise<void> {
  if (!isHttps(endpoint)) return
  try {
    discard(await postForm(send, endpoint, { token, client_id: clientId }, REVOKE_TIMEOUT_MS))
  } catch {
    // The user is signed out here in any case.
  }
}
