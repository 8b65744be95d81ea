// What the user typed, saw or visited is described with these before it leaves the process.

import { oneLine } from './one-line.ts'
import { entropicKey, isSecretName, JWT, VENDOR_KEY } from './scrub-shapes.ts'

const REDACTED = '[redacted]'
const TYPED_PREVIEW = 40
const MAX_UNPARSED_URL = 60

const EMAIL = /(?<![\w.%+-])[\w.%+-]+@(?:[\w-]+\.)+[a-z]{2,}/i
const HOME_PATH = /(?<![\w.~-])(?:\/(?:Users|home)\/[^\s/]|~\/)|(?<![a-z])[a-z]:[\\/]+Users[\\/]/i
const MIXED_RUN = /(?<![A-Za-z\d])(?=[A-Z\d]*[a-z])(?=[a-z\d]*[A-Z])(?=[A-Za-z]*\d)[A-Za-z\d]{20,}/

const SECRET_TOKEN = new RegExp(`${JWT.source}|${VENDOR_KEY.source}`)
const ASSIGNMENT = /(?<![\w-])([\w-]+)[ \t]?[=:][ \t]?[^\s&;,=]+/g
const DATA_IMAGE_URL = /data:image\//i
const CARD_OR_SSN_IN_TEXT = /(?<!\d)(?:\d[ -]?){12,18}\d(?!\d)|(?<!\d)\d{3}-\d{2}-\d{4}(?!\d)/g
const PHONE_SHAPE = /(?<![\w+])(?:\+?\d{1,3}[ .-]?)?(?:\(\d{3}\)|\d{3})[ .-]?\d{3}[ .-]\d{4}(?!\d)/g

/** In an address, only its start or the name of the folder of all users tells a home folder from a page. */
const URL_HOME_PATH = /^\/?(?:home|~)\/[^/]|(?:^|[\\/])Users[\\/][^\\/]/
const HEX_SECRET_SEGMENT = /^[\da-f]{32,}$/i
const LONG_TOKEN_SEGMENT = /^(?=.*\d)(?=.*[a-z])[a-z\d]{24,}$/i
const ENTROPY_TOKEN_SEGMENT = /^[\w-]{20,}$/
/** What follows such a segment opens a door. */
const URL_SENSITIVE_ROUTE =
  /^(?:activate|auth|callback|confirm(?:ation)?|hooks?|invit(?:e|es|ation|ations)|join|magic(?:-link)?|otp|password-?reset|recover|reset(?:-password)?|tokens?|unsubscribe|verif(?:y|ication)|webhooks?)$/i
const SLACK_WEBHOOK_ID = /^B[A-Z\d]{8,}$/
const ROUTE_SECRET_SEGMENT = /^(?=.*(?:\d|[a-z][A-Z]))[\w.~=-]{6,}$/

/** Whether a value looks like a key, a password or something personal. */
export function looksSecret(text: string): boolean {
  return [EMAIL, SECRET_TOKEN, HOME_PATH, MIXED_RUN].some((pattern) => text.search(pattern) >= 0)
}

function maskAssignments(text: string): string {
  return text.replace(ASSIGNMENT, (all, name) => (isSecretName(name) ? `${name} ${REDACTED}` : all))
}

const withoutText = ({ length }: string) => `${length} chars ${REDACTED}`

/** Describes typed text by its length and its beginning. */
export function redactTyped(text: string): string {
  if (!text) return '0 chars'
  if (looksSecret(text)) return withoutText(text)
  const line = oneLine(text)
  const preview = line.slice(0, TYPED_PREVIEW).replaceAll('"', "'")
  return `${text.length} chars "${preview}${line.length > TYPED_PREVIEW ? '…' : ''}"`
}

function decodeUrlSegment(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

const isHomePath = (path: string) => URL_HOME_PATH.test(path) || URL_HOME_PATH.test(decodeUrlSegment(path))

/** `previous` is the segment before it, as it stands in the address. */
export function isSecretUrlSegment(segment: string, previous = ''): boolean {
  if (!segment || segment === REDACTED) return false
  const holdsSecret = (text: string) => maskAssignments(text) !== text || looksSecret(text)
  return (
    holdsSecret(segment) ||
    holdsSecret(decodeUrlSegment(segment)) ||
    HEX_SECRET_SEGMENT.test(segment) ||
    LONG_TOKEN_SEGMENT.test(segment) ||
    (ENTROPY_TOKEN_SEGMENT.test(segment) && entropicKey(segment)) ||
    ((URL_SENSITIVE_ROUTE.test(previous) || SLACK_WEBHOOK_ID.test(previous)) &&
      ROUTE_SECRET_SEGMENT.test(segment))
  )
}

export function scrubUrlHostPath(hostPath: string): string {
  if (isHomePath(hostPath)) return withoutText(hostPath)
  const [host = '', ...segments] = hostPath.split('/')
  return [
    looksSecret(host) ? REDACTED : host,
    ...segments.map((segment, index) =>
      isSecretUrlSegment(segment, segments[index - 1] ?? host) ? REDACTED : segment,
    ),
  ].join('/')
}

/** An address as host and path, without the segments that look secret. */
export function redactUrl(address: string): string {
  const trimmed = address.trim()
  if (DATA_IMAGE_URL.test(trimmed)) return REDACTED
  const url = URL.parse(trimmed)
  if (url) return scrubUrlHostPath(`${url.host}${url.pathname}`.replace(/\/$/, ''))

  const text = trimmed.replace(/[?#].*$/s, '').trim()
  if (isHomePath(text)) return withoutText(text)
  if (looksSecret(text)) return redactTyped(text)
  return maskAssignments(scrubUrlHostPath(text))
    .replace(CARD_OR_SSN_IN_TEXT, REDACTED)
    .replace(PHONE_SHAPE, REDACTED)
    .slice(0, MAX_UNPARSED_URL)
}
