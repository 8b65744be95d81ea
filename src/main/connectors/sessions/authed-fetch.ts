/*
 * Wraps a fetch so that each request carries the connection's token. A 401 is answered by asking
 * the token source for another token and sending once more; a second 401 ends in `ReauthRequired`.
 * A 403 that asks for more scopes becomes `StepUpRequired`, and other replies go back unchanged.
 */
import { discard } from '../../backend/call-frame.ts'
import { ReauthRequired, StepUpRequired } from '../contract/errors.ts'
import type { TokenSource } from '../contract/token-store.ts'
import { parseWwwAuthenticate } from '../sign-in/discovery/challenge.ts'

/** Sends each request with the connection's token, and once more when the service refuses it. */
export function authedFetch(tokens: TokenSource, send: typeof fetch): typeof fetch {
  return async (address, init) => {
    const sendWith = (token: string) => {
      // Copied for each attempt, so the second one replaces the refused token and the caller's own
      // headers stay untouched.
      const headers = new Headers(init?.headers)
      headers.set('Authorization', `Bearer ${token}`)
      return send(address, { ...init, headers, redirect: 'error' })
    }
    const token = await tokens.current()
    let response = await sendWith(token)
    if (response.status === 401) {
      discard(response)
      // Passing the refused token lets the source see whether a newer one is already stored, which
      // then needs no refresh.
      response = await sendWith(await tokens.onUnauthorized(token))
    }
    if (response.status === 401) {
      discard(response)
      throw new ReauthRequired()
    }
    const challenge =
      response.status === 403 ? parseWwwAuthenticate(response.headers.get('www-authenticate')) : undefined
    // Other refusals keep their body unread, so the caller can still read it.
    if (challenge?.params.get('error') !== 'insufficient_scope') return response
    discard(response)
    // Scopes are separated by spaces; a missing `scope` gives an empty list, not a list with one
    // empty name.
    throw new StepUpRequired((challenge.params.get('scope') ?? '').split(/\s+/).filter(Boolean))
  }
}
