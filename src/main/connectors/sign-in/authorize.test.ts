/*
 * Checks what goes into the sign-in address and which answers end a sign-in. The second test runs
 * `authorize` with a browser that does nothing and a callback that answers at once. Each of its
 * rows fails before the code is exchanged, so `fetch` is never called.
 */
import { expect, it } from 'vitest'
import { authorize, buildAuthorizeUrl } from './authorize.ts'
import type { SignInServer } from './discovery/sign-in-server.ts'

const server: SignInServer = {
  issuer: 'https://a.com',
  authorization_endpoint: 'https://a.com/in?tenant=1',
  token_endpoint: 'https://a.com/t',
  code_challenge_methods_supported: ['S256'],
}

it('adds to the sign-in address, and lets no extra parameter replace its own', () => {
  // `tenant` is already part of the server's address and must survive. The extra `resource` is
  // dropped although the page sets none: the name alone is reserved.
  const address = buildAuthorizeUrl(server, {
    clientId: 'c',
    redirectUri: 'http://127.0.0.1:1/callback',
    challenge: 'x',
    state: 's',
    scopes: ['a', 'b'],
    userScopes: true,
    extra: { prompt: 'consent', state: 'evil', resource: 'evil' },
  })
  expect(Object.fromEntries(new URL(address).searchParams)).toEqual({
    tenant: '1',
    response_type: 'code',
    client_id: 'c',
    redirect_uri: 'http://127.0.0.1:1/callback',
    code_challenge: 'x',
    code_challenge_method: 'S256',
    state: 's',
    scope: 'a b',
    user_scope: 'a b',
    prompt: 'consent',
  })
})

/**
 * A missing `iss` is an error only for a server that promises to send it.
 */
const requiring = { ...server, authorization_response_iss_parameter_supported: true }

it.each([
  ['the state comes first', { state: 'other', error: 'access_denied' }, 'did not match this request'],
  ['the user declines', { error: 'access_denied' }, 'Sign-in was cancelled.'],
  ['the service refuses', { error: 'server_error' }, 'The service refused the sign-in.'],
  ['another server answers', { code: '1', iss: 'https://b.com' }, 'came from a different server'],
  ['the server leaves out its name', { code: '1' }, 'did not say which server', requiring],
  ['there is no code', {}, 'had no code'],
])('stops when %s', async (_name, answer, message, from: SignInServer = server) => {
  let state = ''
  const signIn = authorize({
    server: from,
    client: { clientId: 'c' },
    scopes: [],
    now: () => 0,
    send: fetch,
    signal: new AbortController().signal,
    openBrowser: async () => {},
    callback: {
      redirectUri: 'http://127.0.0.1:1/callback',
      // Catches the random state, so that `wait` can return it. A row's own `state` comes later in
      // the spread and replaces it.
      expect(sent) {
        state = sent
      },
      wait: async () => new URLSearchParams({ state, ...answer } as Record<string, string>),
      close() {},
    },
  })
  await expect(signIn).rejects.toThrow(message)
})
