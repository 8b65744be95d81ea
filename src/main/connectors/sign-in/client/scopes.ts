/** Asks for a refresh token. */
export const OFFLINE_ACCESS = 'offline_access'

export const splitScopes = (text = ''): string[] => text.split(/[\s,]+/).filter(Boolean)

interface ScopeSources {
  /** What the service's catalog entry or a call asks for. */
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
  wanted = [],
  challenge,
  listed = [],
  readOnly,
  supported = [],
}: ScopeSources): string[] {
  const explicit = wanted.flatMap((each) => splitScopes(each))
  const challenged = splitScopes(challenge)
  let scopes = [explicit, challenged].find(({ length }) => length > 0) ?? listed
  if (readOnly && listed.length > 0) {
    const known = scopes.filter((scope) => listed.includes(scope))
    scopes = known.length > 0 ? known : listed
  }
  return [...new Set([...scopes, ...(supported.includes(OFFLINE_ACCESS) ? [OFFLINE_ACCESS] : [])])]
}
