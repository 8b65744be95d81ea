import { createHash, randomBytes } from 'node:crypto'

/** Proves at the end of a sign-in that it ends where it began. */
export interface PkcePair {
  verifier: string
  challenge: string
}

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~'
/** Bytes from here on would make the alphabet's first characters likelier than the others. */
const ACCEPTED_BYTES = 256 - (256 % ALPHABET.length)

export function generateRandomString(length = 128): string {
  let text = ''
  while (text.length < length) {
    for (const byte of randomBytes(length)) {
      if (byte < ACCEPTED_BYTES && text.length < length) text += ALPHABET[byte % ALPHABET.length]
    }
  }
  return text
}

export function generatePKCE(): PkcePair {
  const verifier = generateRandomString()
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') }
}
