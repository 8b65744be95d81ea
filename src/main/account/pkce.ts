import { createHash, randomBytes } from 'node:crypto'

/** Proves that the client which finishes a sign-in is the one that started it. */
export interface PkcePair {
  verifier: string
  challenge: string
}

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~'
/** Higher bytes are discarded, because they would bias the result towards the alphabet's first characters. */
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
