/** Asks for a refresh token. */
export const OFFLINE_ACCESS = 'offline_access'

export const splitScopes = (text = ''): string[] => text.split(/[\s,]+/).filter(Boolean)

interface ScopeSources {
  /** What a call has missed. */
  missed?: readonly string[] | undefined
  /** What the service's catalog entry asks for. */
  wanted?: readonly string[] | undefined
  /** What the server named when it refused a call without a token. */
  challenge?: string | undefined
  /** What the server lists as its scopes. */
  listed?: readonly string[] | undefined
  readOnly: boolean
  /** What its sign-in server supports. */
  supported?: readonly string[] | undefined
}

/** Chooses the scopes of a sign-in. */
export function requestScopes({
  missed = [],
  wanted = [],
  challenge,
  listed = [],
  readOnly,
  supported = [],
}: ScopeSources): string[] {
  const explicit = wanted.flatMap((each) => splitScopes(each))
  const challenged = splitScopes(challenge)
  // The server names what it wants, also beside its list. The catalog may be out of date.
  const known = readOnly && listed.length > 0 ? explicit.filter((scope) => listed.includes(scope)) : explicit
  const own = explicit.length > 0 && known.length === 0 ? listed : known
  const scopes = [missed, own, challenged].find(({ length }) => length > 0) ?? listed
  return [...new Set([...scopes, ...(supported.includes(OFFLINE_ACCESS) ? [OFFLINE_ACCESS] : [])])]
}
