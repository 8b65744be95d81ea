/*
 * Checks how a token's lifetime becomes an expiry time, and the form of the random strings used
 * for PKCE.
 */
import { expect, it } from 'vitest'
import { generatePKCE, generateRandomString } from './pkce.ts'
import { expiresAtFromToken } from './session.ts'

const token = (claims: object) => `x.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.x`

// A usable `expires_in` wins, so '3600' beats the token's 700 - 100 = 600 seconds. With 0 the
// claims count, and reversed claims or an opaque token lead to the fallback of 3600.
it.each([
  ['3600', token({ iat: 100, exp: 700 }), 3600],
  [0, token({ iat: 100, exp: 700 }), 600],
  [undefined, token({ iat: 700, exp: 100 }), 3600],
  [-5, 'opaque', 3600],
])('counts a lifetime of %j from the receipt', (expires_in, access_token, seconds) => {
  const expected = new Date(1_000_000 + seconds * 1000).toISOString()
  expect(expiresAtFromToken({ access_token, expires_in }, 1_000_000)).toBe(expected)
})

it('makes verifiers of exactly the characters and the length that are allowed', () => {
  for (const length of [0, 1, 43, 128]) expect(generateRandomString(length)).toHaveLength(length)
  const { verifier, challenge } = generatePKCE()
  expect(verifier).toMatch(/^[\w.~-]{128}$/)
  expect(challenge).toMatch(/^[\w-]{43}$/)
})
