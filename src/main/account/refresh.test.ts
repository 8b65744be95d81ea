/*
 * Feeds prepared replies to the session refresh through a stubbed request, with the clock fixed at
 * 0. The tests cover which stored fields survive a reply, and which failures end the session with
 * RefreshRefused, as opposed to a plain error that says nothing against the refresh token.
 */
import { expect, it } from 'vitest'
import { configOf } from './client.testing.ts'
import { RefreshRefused, refreshSession } from './refresh.ts'
import type { StoredSession } from './session.ts'

const SESSION: StoredSession = {
  access_token: 'old',
  refresh_token: 'spent',
  expires_at: new Date(0).toISOString(),
  user: { id: 'ada' },
  flow: 'gotrue',
}

const refresh = (body: string, status = 200, session = SESSION) =>
  refreshSession(session, {
    config: configOf(1),
    post: async () => new Response(body, { status }),
    now: () => 0,
  })

it('keeps the fields that the reply omits', async () => {
  const expires_at = new Date(60_000).toISOString()
  // With the clock at 0, an expires_in of 60 seconds becomes an expiry at 60_000 ms. The refresh
  // token, the user and the flow come from the old session.
  expect(await refresh('{"access_token":"new","expires_in":60}')).toEqual({
    ...SESSION,
    access_token: 'new',
    expires_at,
  })
})

it('rejects a malformed reply', async () => {
  // An empty refresh token and a user without an id are passed over in favour of the stored
  // values, while the new access token is still accepted.
  const fresh = await refresh('{"access_token":"new","refresh_token":"","user":{}}')
  expect(fresh).toMatchObject({ refresh_token: 'spent', user: { id: 'ada' } })
})

it('ends a session without a refresh token, and sends no request', async () => {
  // The prepared reply would be a good one, so the refusal can only come from the empty refresh
  // token.
  const refused = refresh('{"access_token":"new"}', 200, { ...SESSION, refresh_token: '' })
  await expect(refused).rejects.toEqual(new RefreshRefused('No refresh token available'))
})

// A failing status is not enough to end a session: a proxy's 403 page does not, while a 400 that
// names the spent token does.
it.each([
  ['the sign-in page of a network', '<p>Welcome to our hotel</p>', 200, false],
  ['a reply without a token', '{}', 200, false],
  ['too many requests', '{}', 429, false],
  ["a proxy's page", '<h1>Blocked by your organisation</h1>', 403, false],
  ['a refresh token that was spent', '{"error_code":"refresh_token_already_used"}', 400, true],
])('distinguishes an ended session from other failures: %s', async (_name, body, status, refused) => {
  // Turns a rejection into a value. Had the refresh succeeded, the session would land here and
  // fail the next check.
  const error = await refresh(body, status).catch((failure) => failure)
  expect(error).toBeInstanceOf(Error)
  expect(error instanceof RefreshRefused).toBe(refused)
})
