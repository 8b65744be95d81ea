// Redacts what the user typed, saw or visited before it leaves the process.

import { oneLine } from '../util/one-line.ts'
import { urlDecoded } from '../util/url-decoded.ts'
import { DATA_URI, EMAIL, POSIX_HOME_PATH, WIN_HOME_PATH } from './scrub/scrub.ts'
import {
  ACCESS_CODE,
  entropicKey,
  JWT,
  maskSecrets,
  NOT_IN_UUID,
  SECRET_NAME,
  VENDOR_KEY,
} from './scrub/shapes.ts'

export const REDACTED = '[redacted]'
const TYPED_PREVIEW = 40
const MAX_UNPARSED_URL = 60

/** Matches at least `min` characters that mix upper case, lower case and digits. */
const mixedRun = (min: number) =>
  new RegExp(
    String.raw`(?<![A-Za-z\d])(?=[A-Z\d]*[a-z])(?=[a-z\d]*[A-Z])(?=[A-Za-z]*\d)[A-Za-z\d]{${min},}`,
    'g',
  )
const MIXED_RUN = mixedRun(20)
/** A web token or a vendor's key, anywhere in a text. */
export const TOKEN_ONCE = new RegExp(`${JWT.source}|${VENDOR_KEY.source}`)
/** Only a text that begins with a key is dropped whole; other text is still useful with the key masked. */
const KEY_PREFIX = new RegExp(`^(?:${TOKEN_ONCE.source})`)
const SECRET_SHAPES = [EMAIL, KEY_PREFIX, POSIX_HOME_PATH, WIN_HOME_PATH, MIXED_RUN]

/** A payment card's number or a social-security number. */
export const SENSITIVE_VALUE_SHAPE = new RegExp(
  String.raw`(?<!\d)(?=\d)${NOT_IN_UUID}(?:(?:\d[ -]?){13,18}\d|\d{3}-\d{2}-\d{4})(?!\d)`,
)
const CARD_OR_SSN_IN_TEXT = new RegExp(SENSITIVE_VALUE_SHAPE, 'g')
const PHONE_SHAPE =
  /(?<![\w+])(?:\+\d(?:[ ().-]{0,2}\d){7,14}|(?:1[ .-]?)?(?:\(\d{3}\)|\d{3})[ .-]?\d{3}[ .-]\d{4})(?!\d)/g

// Most screen text has no secrets. The character classes in a text decide which searches it needs.

const DIGIT = 1
const SMALL = 2
const CAPITAL = 4
const MIXED = DIGIT | SMALL | CAPITAL
/** Separates the parts of a number, or follows the word before a credential. */
const GAP = 8
const ASSIGNMENT = 16
/** Every address and every path has one. */
const PATH_SIGN = 32

/** Each character's class by its code; 0 for characters that trigger no search. */
const CHARACTER_KINDS = new Uint8Array(0x10000)
for (const [kind, characters] of [
  [DIGIT, '0123456789'],
  [SMALL, 'abcdefghijklmnopqrstuvwxyz'],
  [CAPITAL, 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'],
  [GAP, ' \t.-'],
  [ASSIGNMENT, ':='],
  [PATH_SIGN, '@/\\+'],
] as const) {
  for (const character of characters) CHARACTER_KINDS[character.charCodeAt(0)] = kind
}

/** Telephones, payment cards and the like. */
const PRIVATE_NUMBER = /\d(?:[ -]?\d){8}|\d\d[ .-]\d{4}/
const SECRET_ASSIGNMENT = new RegExp(
  String.raw`[:=](?<=(?:${SECRET_NAME}|authorization)\\*["']?[ \t]{0,3}.)`,
  'i',
)
/** The start of a private key, or a word or an option that precedes a credential. */
const CREDENTIAL_MARK = /-----|\b(?:bearer|basic|dpop)[ \t]|(?<!\S)-(?:-\w|u\b)/i
const RANDOM_RUN = /[\w-]{20}/
/** Vendors' keys begin with a fixed prefix, usually followed by a separator. */
const KEY_BEGINNING = /[_.-][\w-]{8}|A[KS]IA|AIza|eyJ/
const SHORTEST_KEY = 13

function mayHide(text: string): boolean {
  let kinds = 0
  for (let at = 0; at < text.length; at++) kinds |= CHARACTER_KINDS[text.charCodeAt(at)]!
  return (
    (kinds & PATH_SIGN) !== 0 ||
    ((kinds & DIGIT) !== 0 && (PRIVATE_NUMBER.test(text) || text.search(ACCESS_CODE) >= 0)) ||
    ((kinds & ASSIGNMENT) !== 0 && SECRET_ASSIGNMENT.test(text)) ||
    ((kinds & GAP) !== 0 && CREDENTIAL_MARK.test(text)) ||
    ((kinds & MIXED) === MIXED && RANDOM_RUN.test(text)) ||
    (text.length >= SHORTEST_KEY && KEY_BEGINNING.test(text) && TOKEN_ONCE.test(text))
  )
}

const WEB_ADDRESS = /https?:\/\/[^\s"<>]+/gi
/** In code, the text after an address must stay, so "&" is part of the address only between two query fields. */
const WEB_ADDRESS_IN_CODE = /https?:\/\/(?:[^\s"'`<>()[\]{};|\\&]|&(?=[\w.%-]+=))+/gi
const HOME_PREFIX_G =
  /(?<![\w.~-])(?:\/(?:Users|home)\/|[a-z]:[\\/]{1,2}Users[\\/]{1,2})(?:[^\s\\/"'`<>|:;()]| (?=[\w.-]+[\\/]))+/gi
const LONG_TOKEN_G = mixedRun(32)

/** In an address, a home folder is recognised only at the start of the path or by the name of the users' folder. */
const URL_HOME_PATH = /^\/?(?:home|~)\/[^/]|(?:^|[\\/])Users[\\/][^\\/]/
const HEX_SECRET_SEGMENT = /^[\da-f]{32,}$/i
const LONG_TOKEN_SEGMENT = /^(?=.*\d)(?=.*[a-z])[a-z\d]{24,}$/i
const ENTROPY_TOKEN_SEGMENT = /^[\w-]{20,}$/
/** The segment after one of these grants access, like a reset or invite token. */
const URL_SENSITIVE_ROUTE =
  /^(?:activate|auth|callback|confirm(?:ation)?|hooks?|invit(?:e|es|ation|ations)|join|magic(?:-link)?|otp|password-?reset|recover|reset(?:-password)?|tokens?|unsubscribe|verif(?:y|ication)|webhooks?)$/i
const SLACK_WEBHOOK_ID = /^B[A-Z\d]{8,}$/
const ROUTE_SECRET_SEGMENT = /^(?=.*(?:\d|[a-z][A-Z]))[\w.~=-]{6,}$/

/** Whether a value looks like a key, a password or something personal. */
export function looksSecret(text: string): boolean {
  return mayHide(text) && SECRET_SHAPES.some((shape) => text.search(shape) >= 0)
}

function maskPrivate(text: string): string {
  return [ACCESS_CODE, CARD_OR_SSN_IN_TEXT, PHONE_SHAPE].reduce(
    (masked, shape) => masked.replace(shape, REDACTED),
    maskSecrets(text, REDACTED),
  )
}

const withoutText = ({ length }: string) => `${length} chars ${REDACTED}`

/** Describes typed text by its length and its beginning. */
export function redactTyped(text: string): string {
  if (!text) return '0 chars'
  if (looksSecret(text) || maskPrivate(text) !== text) return withoutText(text)
  const line = oneLine(text)
  const preview = line.slice(0, TYPED_PREVIEW).replaceAll('"', "'")
  return `${text.length} chars "${preview}${line.length > TYPED_PREVIEW ? '…' : ''}"`
}

const isHomePath = (path: string) => URL_HOME_PATH.test(path) || URL_HOME_PATH.test(urlDecoded(path))

function holdsSecret(segment: string): boolean {
  const holds = (text: string) => mayHide(text) && (maskSecrets(text, '') !== text || looksSecret(text))
  const decoded = urlDecoded(segment)
  return holds(segment) || (decoded !== segment && holds(decoded))
}

/** `previous` is the segment before it, as it stands in the address. */
function isSecretUrlSegment(segment: string, previous = ''): boolean {
  if (!segment || segment === REDACTED) return false
  return (
    holdsSecret(segment) ||
    HEX_SECRET_SEGMENT.test(segment) ||
    LONG_TOKEN_SEGMENT.test(segment) ||
    (ENTROPY_TOKEN_SEGMENT.test(segment) && entropicKey(segment)) ||
    isRouteToken(segment, previous)
  )
}

/** Whether a path's segment is the token after a route that grants access, such as "reset". */
export function isRouteToken(segment: string, previous: string): boolean {
  return (
    (URL_SENSITIVE_ROUTE.test(previous) || SLACK_WEBHOOK_ID.test(previous)) &&
    ROUTE_SECRET_SEGMENT.test(segment)
  )
}

function scrubUrlHostPath(hostPath: string): string {
  if (isHomePath(hostPath)) return withoutText(hostPath)
  const [host = '', ...segments] = hostPath.split('/')
  return [
    looksSecret(host) ? REDACTED : host,
    ...segments.map((segment, index) =>
      isSecretUrlSegment(segment, segments[index - 1] ?? host) ? REDACTED : segment,
    ),
  ].join('/')
}

const withoutQuery = (address: string) => address.replace(/[?#].*$/s, '').trim()

/** An address as host and path, without the segments that look secret. */
export function redactUrl(address: string): string {
  const trimmed = address.trim()
  if (trimmed.search(DATA_URI) >= 0) return REDACTED
  const url = URL.parse(trimmed)
  // "shop.example:8080/cart" and "password: x" also parse, as addresses without a host.
  if (url && (url.host || url.pathname.startsWith('/')))
    return scrubUrlHostPath(`${url.host}${url.pathname}`.replace(/\/$/, ''))

  const text = withoutQuery(trimmed)
  if (isHomePath(text)) return withoutText(text)
  if (looksSecret(text)) return redactTyped(text)
  return maskPrivate(scrubUrlHostPath(text))
    .replace(/[ \t]{0,3}[=:][ \t]{0,3}(?=\[redacted\])/g, ' ')
    .slice(0, MAX_UNPARSED_URL)
}

/** Redacts an address for the journal. One without a scheme is already a host and a path, and keeps its length. */
export function scrubUrl(address: string): string {
  const hasScheme = /^\s*[a-z][a-z\d+.-]*:/i.test(address)
  const hostPath = hasScheme ? redactUrl(address) : scrubUrlHostPath(withoutQuery(address))
  // The first segment may not be a host, so it is checked too.
  return hostPath.replace(/^[^/]+/, (first) => (holdsSecret(first) ? REDACTED : first))
}

/** Whether a field of this name holds an address. */
export function isLinkName(name: string): boolean {
  return /url|href/i.test(name)
}

/** Scrubs screen text before it leaves the process. `key` names the field that it came from. */
export function scrubVerdictString(text: string, key = ''): string {
  return isLinkName(key) ? redactUrl(text) : scrubScreenText(text)
}

/** The same for a field that holds no address. */
export function scrubScreenText(text: string): string {
  if (!mayHide(text)) return text
  const clean = text.replace(DATA_URI, REDACTED)
  if (looksSecret(clean)) return withoutText(clean)
  return maskPrivate(clean.replace(WEB_ADDRESS, (address) => redactUrl(address)))
}

/** Removes secrets from a line of code and keeps its meaning. */
export function scrubCodeLine(line: string): string {
  const clean = line
    .replace(DATA_URI, REDACTED)
    .replace(WEB_ADDRESS_IN_CODE, (address) => redactUrl(address))
    .replace(HOME_PREFIX_G, '~')
    .replace(EMAIL, '[email]')
  return maskSecrets(clean, REDACTED).replace(LONG_TOKEN_G, REDACTED)
}
