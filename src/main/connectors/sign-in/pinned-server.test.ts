/*
 * Checks the metadata made from pinned addresses, and the entries that must be refused.
 */
import { expect, it } from 'vitest'
import { pinnedServer } from './pinned-server.ts'

const ISSUER = 'https://auth.books.com'
const PINNED = {
  issuer: ISSUER,
  authorizationEndpoint: 'https://books.com/authorize',
  tokenEndpoint: 'http://127.0.0.1:4000/token',
}

it('takes the addresses of the catalog, and only secure ones of the named server', () => {
  expect(pinnedServer(ISSUER, PINNED)).toEqual({
    issuer: ISSUER,
    authorization_endpoint: PINNED.authorizationEndpoint,
    token_endpoint: PINNED.tokenEndpoint,
    code_challenge_methods_supported: ['S256'],
  })
  // Each change breaks one rule: a different issuer, plain http to a host other than this
  // computer, and an address that does not parse as a URL.
  for (const changes of [
    { issuer: 'https://auth.other.com' },
    { tokenEndpoint: 'http://books.com/token' },
    { revocationEndpoint: 'books.com' },
  ])
    expect(() => pinnedServer(ISSUER, { ...PINNED, ...changes })).toThrow('did not publish')
})
