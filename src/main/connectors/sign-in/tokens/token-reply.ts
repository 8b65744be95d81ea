import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { definedFields } from '../../../../shared/util/present.ts'
import { ConnectorAuthError } from '../../contract/errors.ts'
import type { ConnectorTokenSet } from '../../contract/token-store.ts'

const MAX_ACCOUNT_CHARS = 80

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

/**
 * Reads what a token endpoint answers, in the form of the standard or in Slack's. There the user's own token may
 * stand apart from the app's, under `authed_user`.
 */
export function tokenResponse(body: JsonObject, now: number): ConnectorTokenSet {
  const isSlack = body.ok === true
  const user = isSlack ? asObject(body.authed_user) : null
  const fields = !textOf(body.access_token) && user ? user : body
  const accessToken = textOf(fields.access_token)
  const type = String(fields.token_type).toLowerCase()
  if (!accessToken || !(type === 'bearer' || (isSlack && type === 'user')))
    throw new ConnectorAuthError('The sign-in server returned an unusable token.', 'token')
  const { expires_in: seconds } = fields
  const team = isSlack ? asObject(body.team) : null
  const account = textOf(team?.name) ?? textOf(team?.id)
  return definedFields({
    accessToken,
    tokenType: 'Bearer' as const,
    refreshToken: textOf(fields.refresh_token),
    expiresAt:
      typeof seconds === 'number' && Number.isFinite(seconds) && seconds > 0
        ? now + seconds * 1000
        : undefined,
    scope: textOf(fields.scope) ?? textOf(user?.scope),
    account: account && cutCharsSafe(account, MAX_ACCOUNT_CHARS),
  })
}

/** A refresh may leave out what stays as it was. */
export function renewedTokens(next: ConnectorTokenSet, previous: ConnectorTokenSet): ConnectorTokenSet {
  const { refreshToken, scope, account, clientSecret } = previous
  return { ...definedFields({ refreshToken, scope, account, clientSecret }), ...next }
}
