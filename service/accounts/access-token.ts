/*
 * Turns claims into a signed JWT and back, with HMAC-SHA256 and one key for both ways. Nothing is
 * stored between calls, so a token holds until its `exp` passes.
 */
import { createHmac, timingSafeEqual } from 'node:crypto'

export interface AccessClaims {
  /** Distinguishes tokens that a session gets within the same second. */
  jti: string
  sub: string
  session_id: string
  email: string
  role: 'authenticated'
  iat: number
  exp: number
}

const HEADER = Buffer.from(JSON.stringify({ alg: 'HS256', typ: 'JWT' })).toString('base64url')
const signature = (content: string, key: string) => createHmac('sha256', key).update(content).digest()

export function signAccessToken(claims: AccessClaims, key: string): string {
  const content = `${HEADER}.${Buffer.from(JSON.stringify(claims)).toString('base64url')}`
  return `${content}.${signature(content, key).toString('base64url')}`
}

/** The claims of a token that this key signed and that has not expired. */
export function readAccessToken(token: string, key: string): AccessClaims | undefined {
  const [header, claims, signed] = token.split('.')
  // The header must match to the letter, so a token that names another algorithm is refused.
  if (header !== HEADER || !claims || !signed) return undefined
  const expected = signature(`${header}.${claims}`, key)
  const given = Buffer.from(signed, 'base64url')
  // `timingSafeEqual` throws on different lengths, so these are compared first. The claims are
  // parsed only once the signature matches.
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
  const read: AccessClaims = JSON.parse(Buffer.from(claims, 'base64url').toString())
  // `exp` counts seconds, `Date.now()` milliseconds.
  return read.exp > Date.now() / 1000 ? read : undefined
}
