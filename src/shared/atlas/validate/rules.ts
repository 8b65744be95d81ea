import { asObject, type JsonObject } from '../../util/json.ts'
import { ATLAS_CAPS } from '../caps.ts'
import type { RoleAndLabel } from '../document.ts'

/** Ends the check of a row. `at` is the path of the field that failed. */
class Reject extends Error {
  readonly reason: string
  readonly at: string

  constructor(reason: string, at: string) {
    super(`${reason} at ${at}`)
    this.reason = reason
    this.at = at
  }
}

export type Parsed<Row> = { ok: true; value: Row } | { ok: false; reason: string; at: string }

/** Runs a parser that rejects by throwing. */
export function parsed<Row>(parse: () => Row): Parsed<Row> {
  try {
    return { ok: true, value: parse() }
  } catch (error) {
    if (error instanceof Reject) return { ok: false, reason: error.reason, at: error.at }
    return { ok: false, reason: 'unparseable', at: '' }
  }
}

export function fail(reason: string, at: string): never {
  throw new Reject(reason, at)
}

/** Control characters, and marks that change the direction of the text. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
const CONTROL = /[\u0000-\u001f\u007f-\u009f\u2028-\u202e\u2066-\u2069]/
/** Real markup, but not a placeholder such as <file>. */
const MARKUP =
  /<!--|<!doctype|<\/\s*[a-z]|<(?:script|iframe|svg|img|html|div|span|br|embed)\b|<[a-z][\w-]*\s[^<>]*=\s*["']/i
const SCRIPTY = /\b(?:javascript|vbscript)\s*:|\bdata\s*:\s*text\/html|\bon(?:click|load|error)\s*=/i

interface TextFlags {
  optional?: boolean
  allowEmpty?: boolean
  /** Line breaks and tabs are allowed, as in a script. */
  multiline?: boolean
}

/** Returns the trimmed text, or an empty one where the flags allow it. */
export function text(value: unknown, cap: number, at: string, flags: TextFlags = {}): string {
  if (value === undefined || value === null) return flags.optional ? '' : fail('missing', at)
  if (typeof value !== 'string') fail('not_string', at)
  const trimmed = value.trim()
  if (!trimmed) return flags.optional || flags.allowEmpty ? '' : fail('empty', at)
  if (trimmed.length > cap) fail('too_long', at)
  if (CONTROL.test(flags.multiline ? trimmed.replace(/[\t\r\n]/g, '') : trimmed)) fail('control_char', at)
  if (MARKUP.test(trimmed)) fail('markup', at)
  if (SCRIPTY.test(trimmed)) fail('script', at)
  return trimmed
}

/** Returns undefined for a text that is absent or empty. */
export const optionalText = (value: unknown, cap: number, at: string, flags?: TextFlags) =>
  text(value, cap, at, { ...flags, optional: true }) || undefined

/** Checks the length before any item is read. */
export function list(value: unknown, cap: number, at: string, least = 0): unknown[] {
  if (!Array.isArray(value)) fail('not_array', at)
  if (value.length > cap) fail('too_many', at)
  if (value.length < least) fail('too_few', at)
  return value
}

interface ListCaps {
  count: number
  length: number
  least?: number
}

export function textList(value: unknown, { count, length, least = 0 }: ListCaps, at: string): string[] {
  if (value === undefined && least === 0) return []
  return list(value, count, at, least).map((item, index) => text(item, length, `${at}[${index}]`))
}

/** Returns undefined for a list that is absent or empty. */
export function optionalTextList(value: unknown, caps: ListCaps, at: string): string[] | undefined {
  const items = textList(value ?? undefined, caps, at)
  return items.length > 0 ? items : undefined
}

/** Keeps the valid rows of a list. Returns undefined when there is none. */
export function goodRows<Row>(value: unknown, cap: number, parse: (row: unknown) => Row): Row[] | undefined {
  if (!Array.isArray(value)) return undefined
  const rows = value.slice(0, cap).flatMap((row) => {
    const result = parsed(() => parse(row))
    return result.ok ? [result.value] : []
  })
  return rows.length > 0 ? rows : undefined
}

export const object = (value: unknown, at: string): JsonObject => asObject(value) ?? fail('not_object', at)

export function boolean(value: unknown, at: string): boolean {
  if (typeof value !== 'boolean') fail('not_boolean', at)
  return value
}

export const oneOfSet = <Value>(values: readonly Value[], value: unknown, at: string): Value =>
  values.find((each) => each === value) ?? fail('not_allowed', at)

export function matching(
  value: unknown,
  { cap, pattern, reason }: { cap: number; pattern: RegExp; reason: string },
  at: string,
) {
  const found = text(value, cap, at)
  return pattern.test(found) ? found : fail(reason, at)
}

const ISO_DATE = /^\d{4}-\d{2}-\d{2}(?:T\d{2}:\d{2}(?::\d{2}(?:\.\d{1,9})?)?(?:Z|[+-]\d{2}:?\d{2})?)?$/

export function isoDate(value: unknown, at: string): string {
  if (value === undefined || value === null || value === '') fail('missing', at)
  const date = text(value, ATLAS_CAPS.isoDate, at)
  return ISO_DATE.test(date) && !Number.isNaN(Date.parse(date)) ? date : fail('bad_date', at)
}

/** Runs the rule unless the field is absent or empty. */
export const whenGiven = <Value>(
  value: unknown,
  at: string,
  rule: (value: unknown, at: string) => Value,
): Value | undefined => (value === undefined || value === null || value === '' ? undefined : rule(value, at))

const BUNDLE_ID = /^(?:cli:)?[A-Za-z0-9][A-Za-z0-9._-]{0,199}$/
const VERSION = /^[A-Za-z0-9][A-Za-z0-9._+-]{0,39}$/

/** The id of an application, or of a command-line tool after "cli:". */
export const isBundleId = (value: unknown): value is string =>
  typeof value === 'string' && BUNDLE_ID.test(value)
/** The version of an installed application. */
export const isAppVersion = (value: unknown): value is string =>
  typeof value === 'string' && VERSION.test(value)

export const bundleId = (value: unknown, at: string) =>
  matching(value, { cap: 204, pattern: BUNDLE_ID, reason: 'bad_bundle_id' }, at)

/** Also takes "*", which stands for any version. */
export function version(value: unknown, at: string): string {
  const found = text(value, 40, at)
  return found === '*' || isAppVersion(found) ? found : fail('bad_version', at)
}

export function httpsOrigin(value: unknown, at: string): string {
  const found = text(value, ATLAS_CAPS.url, at)
  return found.startsWith('https://') && URL.parse(found)?.origin === found ? found : fail('bad_origin', at)
}

export function httpsUrl(value: unknown, at: string): string {
  const found = text(value, ATLAS_CAPS.url, at)
  if (/\s/.test(found)) fail('url_whitespace', at)
  const url = URL.parse(found)
  return url?.protocol === 'https:' && !url.username && !url.password ? found : fail('bad_url', at)
}

/** Schemes that run code, read files or connect to a server, where a link should only open an application. */
const BLOCKED_SCHEMES: readonly string[] = [
  'javascript',
  'vbscript',
  'data',
  'blob',
  'file',
  'about',
  'view-source',
  'ftp',
  'smb',
  'afp',
  'nfs',
  'telnet',
]

/** A path inside the application or site, or an absolute address. */
export function invokeUrl(value: unknown, at: string): string {
  const found = text(value, ATLAS_CAPS.url, at)
  if (/\s/.test(found)) fail('url_whitespace', at)
  if (found.startsWith('//')) fail('url_scheme_relative', at)
  if (found.startsWith('/')) return found
  if (!URL.canParse(found)) fail('bad_url', at)
  const scheme = found.slice(0, found.indexOf(':')).toLowerCase()
  if (BLOCKED_SCHEMES.includes(scheme)) fail('url_scheme_blocked', at)
  return /^[a-z][a-z\d+.-]*$/.test(scheme) ? found : fail('bad_url', at)
}

const ROLE = /^[A-Za-z][\w -]{0,59}$/

export function roleAndLabel(value: unknown, at: string): RoleAndLabel {
  const { role, label } = object(value, at)
  return {
    role: matching(role, { cap: 60, pattern: ROLE, reason: 'bad_role' }, `${at}.role`),
    label: text(label, ATLAS_CAPS.label, `${at}.label`),
  }
}
