/*
 * Checks how a token endpoint's reply becomes a token set, and what a refresh keeps, sends and
 * throws. The first two tables hand replies straight to the parser with a given time. The later
 * tests run a refresh through a fake fetch and a clock fixed at zero, so they need no network.
 */
import { expect, it } from 'vitest'
import { ConnectorAuthError, ReauthRequired } from '../../contract/errors.ts'
import type { ConnectorTokenSet } from '../../contract/token-store.ts'
import { tokenResponse } from './token-reply.ts'
import { refreshTokens } from './token-request.ts'

// Lifetimes are seconds counted from a time in milliseconds: 1000 + 60 * 1000 gives 61000. A
// lifetime of 0 leaves the expiry out instead of marking the token as expired at once.
it.each([
  [
    { access_token: 'a', token_type: 'Bearer', expires_in: 60 },
    { accessToken: 'a', expiresAt: 61_000 },
  ],
  [{ access_token: 'a', token_type: 'bearer', expires_in: 0 }, { accessToken: 'a' }],
  [
    {
      ok: true,
      authed_user: { access_token: 'u', token_type: 'user', scope: 'chat:write,users:read' },
      team: { id: 'T1', name: 'Harbour' },
    },
    { accessToken: 'u', scope: 'chat:write,users:read', account: 'Harbour' },
  ],
])('reads the token reply %j', (reply, tokens) => {
  expect(tokenResponse(reply, 1000)).toEqual({ tokenType: 'Bearer', ...tokens })
})

it.each([{ token_type: 'bearer' }, { access_token: 'a', token_type: 'user' }, { access_token: 5 }])(
  'refuses the token reply %j',
  (reply) => expect(() => tokenResponse(reply, 0)).toThrow('unusable token'),
)

/**
 * Holds a refresh token, a scope and a client secret that the fake reply leaves out, so a lost
 * field shows up in the comparison.
 */
const previous: ConnectorTokenSet = {
  accessToken: 'old',
  tokenType: 'Bearer',
  refreshToken: 'r',
  scope: 'read',
  clientSecret: 's',
}
const refresh = (send: typeof fetch) =>
  refreshTokens(
    send,
    { tokenEndpoint: 'https://a.com/token', clientId: 'c', refreshToken: 'r', previous },
    () => 0,
  )

it('keeps what a refresh does not answer, and sends the client secret again', async () => {
  let sent = ''
  const tokens = await refresh(async (_address, init) => {
    sent = String(init?.body)
    return Response.json({ access_token: 'new', token_type: 'bearer' })
  })
  expect(tokens).toEqual({ ...previous, accessToken: 'new' })
  // The comparison is with the encoded body as a string, so the order of the parameters counts
  // too.
  expect(sent).toBe('grant_type=refresh_token&refresh_token=r&client_id=c&client_secret=s')
})

// The Slack rows answer with status 200, so only the body can tell a failure there, and its error
// code decides which class is thrown.
it.each([
  ['a refused refresh', () => Response.json({ error: 'invalid_grant' }, { status: 400 }), ReauthRequired],
  ['an ended Slack grant', () => Response.json({ ok: false, error: 'token_revoked' }), ReauthRequired],
  ['a Slack fault', () => Response.json({ ok: false, error: 'fatal_error' }), ConnectorAuthError],
  ['a server fault', () => new Response('', { status: 503 }), ConnectorAuthError],
  ['no answer', () => Promise.reject(new Error('offline')), ConnectorAuthError],
])('tells %s from the end of the connection', async (_name, answer, kind) => {
  await expect(refresh(async () => answer())).rejects.toThrow(kind)
})
