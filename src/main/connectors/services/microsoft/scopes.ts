import { splitScopes } from '../../sign-in/client/scopes.ts'

/** Jarn only saves drafts: the user sends mail in Outlook. */
const FORBIDDEN = /(?:^|\/)mail\.send(?:\.shared)?$/i

export const allowedScopes = (scopes: readonly string[]): string[] => [
  ...new Set(scopes.filter((scope) => !FORBIDDEN.test(scope))),
]

/** The granted scopes among those that were asked for. The reply may give them with the address of the interface. */
export function grantedScopes(asked: readonly string[], reply: string | undefined): string[] {
  const wanted = asked.map((scope) => scope.toLowerCase())
  const granted = splitScopes(reply).filter((scope) => {
    const name = scope.toLowerCase()
    return wanted.some((each) => name === each || name.endsWith(`/${each}`))
  })
  return granted.length > 0 ? granted : [...asked]
}
