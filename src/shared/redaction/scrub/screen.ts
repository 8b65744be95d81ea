import { mapMatches } from './links.ts'
import { NESTED } from './scrub.ts'
import { isSecretName, JWT, LONG_HEX, MEETING_PASSCODE, maskSecrets, VENDOR_KEY } from './shapes.ts'

/** Replaces a secret in text that was read from the screen. */
export const HIDDEN_SECRET = '[hidden-secret]'
const MAX_MASK_DEPTH = 12

const LINK = /https?:\/\/[^\s<>"'`]+/gi
const CREDENTIAL_PAGE =
  /\b(?:passwords?|passkeys?|passphrase|credentials|(?:api|access|secret|signing|recovery) (?:keys?|tokens?|codes?)|client secrets?)\b/i
const LABEL_LINE =
  /^([ \t]*(?:[\w-]+[ \t]){0,3}(?:password|passphrase|passcode|secret|token|(?:api|access|private) key)[ \t]+)(?=\S*[\d!@#$%^&*])\S{6,}[ \t]*$/gim
const STRONG_PASSWORD = /(?<!\S)(?=\S*[a-z])(?=\S*[A-Z])(?=\S*\d)\S{8,64}(?!\S)/g
/**
 * Words, names with a number, numbers with words ("3-Bedroom"), versions, dates ("15-Jan-2026"), prices ("$5/Month"),
 * addresses and file names.
 */
const PLAIN_TOKEN =
  /^[("']*(?:\p{L}+[\d.,-]*|\d+(?:-(?:\p{Lu}?\p{Ll}+|\p{Lu}+))+|\d{1,2}-\p{L}{3}-\d{4}|[$€£]\d[\d.,]*\/\p{L}+|v?\d[\d.,:/-]*[A-Za-z]{0,4}|[\w.+-]+@[\w.-]+|[\w-]+\.[a-z]{2,5}|\[.*\])[)"'.,:;!?]*$/u
/** The name of a field that holds an id. */
export const ID_KEY = /^(?:id|uuid|guid)$|[a-z\d]I[dD]$|[_-](?:id|ID)$/

/** Masks a text without links. `credentials` means that it comes from a page of passwords or keys. */
function maskPart(text: string, credentials: boolean): string {
  const masked = maskSecrets(text, HIDDEN_SECRET).replace(LABEL_LINE, `$1${HIDDEN_SECRET}`)
  if (!credentials) return masked
  // Forty hex digits are a commit hash, not a key.
  return masked
    .replace(LONG_HEX, (run) => (run.length === 40 ? run : HIDDEN_SECRET))
    .replace(STRONG_PASSWORD, (word) => (PLAIN_TOKEN.test(word) ? word : HIDDEN_SECRET))
}

/** Hides the secrets in a text that was read from the screen; its links still work. */
export function maskScreenSecrets(text: string): string {
  if (!text) return text
  const credentials = CREDENTIAL_PAGE.test(text)
  const maskLink = (link: string) => link.replace(JWT, HIDDEN_SECRET).replace(VENDOR_KEY, HIDDEN_SECRET)
  const mask = (part: string) => mapMatches(part, LINK, maskLink, (words) => maskPart(words, credentials))
  return mapMatches(text, MEETING_PASSCODE, (invitation) => invitation, mask)
}

/** A copy of plain data in which every text is masked, except ids. */
export function maskSecretsDeep(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') return maskScreenSecrets(value)
  if (typeof value !== 'object' || value === null) return value
  if (depth > MAX_MASK_DEPTH) return NESTED
  if (Array.isArray(value)) return value.map((item) => maskSecretsDeep(item, depth + 1))
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => {
      if (typeof item !== 'string') return [key, maskSecretsDeep(item, depth + 1)]
      if (ID_KEY.test(key)) return [key, item]
      return [key, item && isSecretName(key) ? HIDDEN_SECRET : maskScreenSecrets(item)]
    }),
  )
}
