import { isSecretName, redactSecretShapes } from './shapes.ts'

/** The maximum length of a message or an exception's text. */
export const CAP_MESSAGE = 1024
/** The maximum length of a text within a record. */
export const CAP_BAG = 256
const CAP_KEY = 64
/** Longer text is not even searched. */
const HARD_CAP = 64 * 1024
export const MAX_KEYS = 50
export const MAX_ITEMS = 20
export const MAX_DEPTH = 4
export const NESTED = '[nested]'

export const DATA_URI = /data:[\w.+-]+\/[\w.+-]+(?:;[\w.+=-]+)*,[^\s"'\\<>)]*/gi
const BASE64_RUN = /(?<![\w+/-])[A-Za-z0-9+/]{128,}={0,2}/g
export const EMAIL = /(?<![\p{L}\p{N}._%+-])[\p{L}\p{N}._%+-]+(?:@|%40)(?:[\p{L}\p{N}-]+\.)+\p{L}{2,}/gu

const WORD = String.raw`[^\s"'<>|:;()\\/~]+`
const EXTENSION = String.raw`\.[A-Za-z][A-Za-z\d]{0,6}`
/**
 * A space belongs to a path when a name continues after it: a folder's ("Application Support/"), or the
 * file's, up to its extension ("my tax.pdf") or a closing quote.
 */
const restOfPath = (separator: string) =>
  String.raw`(?:[^\s"'<>|:;()]+| (?=(?:${WORD} ){0,2}${WORD}${separator})|(?<!${EXTENSION}) (?=(?:${WORD} ){0,4}${WORD}(?:${EXTENSION}|')(?!\w)))*`
const POSIX_REST = restOfPath('/')
export const POSIX_HOME_PATH = new RegExp(
  String.raw`(?<![\w.~-]|\b[A-Za-z]:)(?:/System/Volumes/Data|(?:/mnt)?/[a-z](?=/Users/))?(?:/(?:Users|home)/[^\s/"'<>|:;()]|~/)${POSIX_REST}`,
  'g',
)
const DARWIN_TMP_PATH = new RegExp(`(?:/private)?/var/folders/${POSIX_REST}`, 'g')
const WIN_REST = restOfPath(String.raw`[\\/]`)
export const WIN_HOME_PATH = new RegExp(
  String.raw`(?<![A-Za-z])[a-z]:[\\/]{1,2}Users[\\/]{1,2}${WIN_REST}`,
  'gi',
)
/** Another disk than the system's, and a folder of the user's own beside the system's, holds only their files. */
const POSIX_DISK_PATH = new RegExp(
  String.raw`(?<![\w.~-])/(?:Volumes|(?:run/)?media|mnt)/[^\s/"'<>|:;()]${POSIX_REST}`,
  'g',
)
const WIN_DISK_PATH = new RegExp(
  String.raw`(?<![A-Za-z])(?:(?<!\\)\\{2,4}[\w.$-]+\\{1,2}|[d-z]:[\\/]{1,2}|c:[\\/]{1,2}(?!(?:Windows|Program Files(?: \(x86\))?|ProgramData|Users)[\\/]))[^\s\\/"'<>|:;()]${WIN_REST}`,
  'gi',
)
/** The parser's error quotes the text that it could not read. */
const UNREADABLE_JSON = /".{0,60}?"(?:\.\.\.)?(?= is not valid JSON)/gs

const TOKEN = /^[\w.:,/\\@+~#%=$*()[\]-]+$/
const HAS_DIGIT_AND_CASES = /^(?=.*\d)(?=.*[a-z])(?=.*[A-Z])/

/** Jarn's own file at the end of a path. On Windows it is installed in the user's folder, and stacks need the names. */
const ownFile = (path: string) => /[\\/]app\.asar[\\/]\S*/.exec(path)?.[0] ?? ''

/** Redacts text before it leaves this machine. Text longer than `cap` is replaced by its length, never truncated. */
export function redactText(text: string, cap = CAP_MESSAGE): string {
  if (!text) return text
  if (text.length > HARD_CAP) return `[redacted-${text.length}-chars]`
  const clean = redactSecretShapes(text.replace(DATA_URI, '[image-data-redacted]'))
    .replace(BASE64_RUN, (run) => (HAS_DIGIT_AND_CASES.test(run) ? '[binary-data-redacted]' : run))
    .replace(EMAIL, '[email-redacted]')
    .replace(POSIX_HOME_PATH, (path) => `~/[path-redacted]${ownFile(path)}`)
    .replace(DARWIN_TMP_PATH, '[tmp-path-redacted]')
    .replace(WIN_HOME_PATH, (path) => `~\\[path-redacted]${ownFile(path)}`)
    .replace(POSIX_DISK_PATH, (path) => `[path-redacted]${ownFile(path)}`)
    .replace(WIN_DISK_PATH, (path) => `[path-redacted]${ownFile(path)}`)
    .replace(UNREADABLE_JSON, '"[text-redacted]"')
  return clean.length > cap ? `[redacted-${clean.length}-chars]` : clean
}

/** Whether a text looks like an identifier, a number or a code rather than free text. */
export function isToken(text: string): boolean {
  return TOKEN.test(text)
}

export function redactKey(key: string): string {
  return redactText(key, CAP_KEY)
}

/** Scrubs a value before it leaves this machine. Returns undefined when nothing of it may. */
export function scrubValue(value: unknown, cap: number, depth: number, tokensOnly: boolean): unknown {
  if (typeof value === 'string') {
    const clean = redactText(value, cap)
    return tokensOnly && !isToken(clean) ? undefined : clean
  }
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  if (typeof value === 'boolean') return value
  if (typeof value !== 'object' || value === null) return undefined
  if (depth >= MAX_DEPTH) return NESTED
  if (Array.isArray(value)) {
    const items = value
      .slice(0, MAX_ITEMS)
      .map((item) => scrubValue(item, cap, depth + 1, tokensOnly))
      .filter((item) => item !== undefined)
    return value.length > MAX_ITEMS ? [...items, `[+${value.length - MAX_ITEMS}-more]`] : items
  }
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) return '[binary-omitted]'
  return scrubBag(value, cap, depth + 1, tokensOnly)
}

/** Scrubs a record of short values before it leaves this machine. */
export function scrubBag(
  record: unknown,
  cap = CAP_BAG,
  depth = 0,
  tokensOnly = true,
): Record<string, unknown> {
  const kept: [string, unknown][] = []
  if (typeof record !== 'object' || record === null) return {}
  for (const [key, value] of Object.entries(record)) {
    if (kept.length === MAX_KEYS) break
    const secret = typeof value === 'string' && value !== '' && isSecretName(key)
    const clean = secret ? '[redacted]' : scrubValue(value, cap, depth, tokensOnly)
    if (clean !== undefined) kept.push([redactKey(key), clean])
  }
  return Object.fromEntries(kept)
}
