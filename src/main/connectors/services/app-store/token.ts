import { SignJWT } from 'jose'
import { type AppStoreCredentials, privateKeyObject } from './credentials.ts'

const LIFETIME_SECONDS = 900

/** Returns a token for one request. */
export function signAppStoreJwt(
  { issuerId, keyId, privateKey }: AppStoreCredentials,
  nowMs: number,
): Promise<string> {
  const iat = Math.floor(nowMs / 1000)
  return new SignJWT({ iss: issuerId, iat, exp: iat + LIFETIME_SECONDS, aud: 'appstoreconnect-v1' })
    .setProtectedHeader({ alg: 'ES256', kid: keyId, typ: 'JWT' })
    .sign(privateKeyObject(privateKey))
}
