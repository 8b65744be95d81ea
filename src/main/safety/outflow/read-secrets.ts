import { maskSecrets } from '../../../shared/redaction/scrub/shapes.ts'
import { looksLikeSecret } from '../../../shared/safety/secret-shape.ts'

const MARK = '\0'
/** A shorter one is also part of ordinary words and numbers. */
const MIN_SECRET = 6

/** "Your code is 483 920" and "483920 is your sign-in code". */
const ONE_TIME_CODE =
  /\b(?:(?:code|passcode|otp|pin)\b[^\d\n]{0,30}(\d{3}[ -]?\d{3,5})|(\d{3}[ -]?\d{3,5}) is your\b[^\n]{0,40}\bcode)\b/gi

/** What a link in a mail proves, as in "/reset?token=9fK2mQ7x". An id is not secret, and services need it. */
const LINK_TOKEN = /[?&#](?:[\w-]*token|code|key|auth|ticket|sig|signature|otp)=([\w.-]{8,})/gi

const DIGITS = 'zero one two three four five six seven eight nine'.split(' ')
const DIGIT_WORD = new RegExp(`\\b(?:${DIGITS.join('|')})\\b`, 'gi')
/** "Four eight three" for 483 */
const withDigits = (text: string) =>
  text.replace(DIGIT_WORD, (word) => String(DIGITS.indexOf(word.toLowerCase())))

const squeezed = (text: string) =>
  text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '')

/** Returns what stands in the place of each mark. */
function maskedParts(line: string, masked: string): string[] {
  const [first = '', ...kept] = masked.split(MARK)
  let at = first.length
  return kept.map((after) => {
    const end = after ? line.indexOf(after, at) : line.length
    const part = line.slice(at, end)
    at = end + after.length
    return part
  })
}

/** The passwords, keys and one-time codes in what was read. They are private at any length. */
export function createReadSecrets() {
  const places = new Map<string, Set<string>>()

  return {
    add(text: string, place: string): void {
      const keep = (secret: string) => places.set(secret, (places.get(secret) ?? new Set()).add(place))
      for (const [, after, before = after] of text.matchAll(ONE_TIME_CODE)) keep(squeezed(before!))
      for (const [, token] of text.matchAll(LINK_TOKEN)) keep(squeezed(token!))
      const masked = maskSecrets(text, MARK)
      if (masked === text) return
      const maskedLines = masked.split('\n')
      const lines = text.split('\n').filter((line, at) => line !== maskedLines[at] && looksLikeSecret(line))
      for (const secret of lines.flatMap((line) => maskedParts(line, maskSecrets(line, MARK))).map(squeezed))
        if (secret.length >= MIN_SECRET) keep(secret)
    },

    /** Whether the text has a secret that was not read at this place. */
    isIn(text: string, place: string): boolean {
      if (places.size === 0) return false
      const given = [text, withDigits(text)].map(squeezed)
      return [...places].some(
        ([secret, from]) => !from.has(place) && given.some((each) => each.includes(secret)),
      )
    },
  }
}
