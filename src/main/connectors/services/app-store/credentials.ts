import { createPrivateKey, type KeyObject } from 'node:crypto'

/** What the user pastes, one value a field. They are stored together, as JSON. */
export interface AppStoreCredentials {
  issuerId: string
  keyId: string
  privateKey: string
  vendorNumber: string
}

const UUID = /^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i
const KEY_ID = /^[A-Z\d]{10}$/
const VENDOR_NUMBER = /^\d{5,12}$/
const PEM = /-----BEGIN PRIVATE KEY-----([\s\S]+?)-----END PRIVATE KEY-----/

/** A field that is wrong, in a sentence for the user. */
export class AppStoreKeyError extends Error {
  override readonly name = 'AppStoreKeyError'
}

/** A text field turns the line breaks of the pasted file into blanks. */
function normalizedKey(text: string): string {
  const base64 = PEM.exec(text.replaceAll('\\n', '\n'))?.[1]?.replace(/\s+/g, '')
  if (!base64) return text.trim()
  const lines = base64.match(/.{1,64}/g) ?? []
  return ['-----BEGIN PRIVATE KEY-----', ...lines, '-----END PRIVATE KEY-----'].join('\n')
}

export function privateKeyObject(pem: string): KeyObject {
  try {
    const key = createPrivateKey(pem)
    if (key.asymmetricKeyDetails?.namedCurve === 'prime256v1') return key
  } catch {
    // Not a key at all.
  }
  throw new AppStoreKeyError('That private key did not work. Paste the whole .p8 file.')
}

/** Throws `AppStoreKeyError` for the first value that does not look right. */
export function appStoreCredentials(values: Readonly<Record<string, string>>): AppStoreCredentials {
  const { issuerId = '', keyId = '', vendorNumber = '', privateKey = '' } = values
  const credentials = {
    issuerId: issuerId.trim(),
    keyId: keyId.trim().toUpperCase(),
    privateKey: normalizedKey(privateKey),
    vendorNumber: vendorNumber.trim(),
  }
  if (!UUID.test(credentials.issuerId))
    throw new AppStoreKeyError(
      'That Issuer ID does not look right. It is shown above the keys list in App Store Connect.',
    )
  if (!KEY_ID.test(credentials.keyId))
    throw new AppStoreKeyError('That Key ID does not look right. It is 10 letters and numbers.')
  if (!VENDOR_NUMBER.test(credentials.vendorNumber))
    throw new AppStoreKeyError(
      'That vendor number does not look right. It is in Payments and Financial Reports.',
    )
  privateKeyObject(credentials.privateKey)
  return credentials
}
