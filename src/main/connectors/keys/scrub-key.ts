import { JWT, redactSecretShapes, VENDOR_KEY } from '../../../shared/redaction/scrub/shapes.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'

const MARK = '[key-redacted]'
/** A shorter part would also hit ordinary words. */
const MIN_PART = 8
const MIN_LINE = 16
const MAX_DEPTH = 200
const PEM_EDGE = /^-----(?:BEGIN|END)\b/
const PEM_BLOCK =
  /-----BEGIN [A-Z\d ]{0,40}PRIVATE KEY-----[\s\S]*?(?:-----END [A-Z\d ]{0,40}PRIVATE KEY-----|$)/g
/** Inside a JSON text a line break stands as a backslash and an "n". */
const LINE_BREAK = /\r?\n|\\n/

/** The texts by which a stored key could be recognised, the longest first. */
export function secretParts(secret: string | null | undefined): string[] {
  const whole = secret?.trim()
  if (!whole) return []
  const members = Object.values(asObject(parseJson(whole)) ?? {}).filter((each) => typeof each === 'string')
  const parts = [whole, ...members].flatMap((text) => [
    text.trim(),
    ...text
      .split(LINE_BREAK)
      .map((line) => line.trim())
      .filter((line) => line.length >= MIN_LINE && !PEM_EDGE.test(line)),
  ])
  const distinct = new Set(parts.filter((part) => part === whole || part.length >= MIN_PART))
  return [...distinct].sort((a, b) => b.length - a.length)
}

const withoutParts = (text: string, parts: readonly string[]): string =>
  parts.reduce((clean, part) => clean.replaceAll(part, MARK), text)

/** For messages and logs. */
export const scrubKey = (text: string, parts: readonly string[]): string =>
  redactSecretShapes(withoutParts(text, parts))

/**
 * For what a service returned. It masks only what is certainly a key: an id, a hash and a page's cursor look as
 * random, and the next call needs them.
 */
const scrubData = (text: string, parts: readonly string[]): string =>
  withoutParts(text, parts).replace(PEM_BLOCK, MARK).replace(JWT, MARK).replace(VENDOR_KEY, MARK)

/** Returns the same value when there is nothing to scrub. */
export function scrubValue<Value>(value: Value, parts: readonly string[], depth = 0): Value {
  let changed = false
  const scrub = <Part>(part: Part): Part => {
    const clean = scrubValue(part, parts, depth + 1)
    changed ||= clean !== part
    return clean
  }
  if (typeof value === 'string') return scrubData(value, parts) as Value
  if (typeof value !== 'object' || value === null) return value
  if (depth >= MAX_DEPTH) return '[nested]' as Value
  const clean = Array.isArray(value)
    ? value.map(scrub)
    : Object.fromEntries(Object.entries(value).map(([key, member]) => [scrub(key), scrub(member)]))
  return changed ? (clean as Value) : value
}

/** Keeps the error's class, by which the host decides what to do. */
export function scrubError(error: unknown, parts: readonly string[]): unknown {
  if (typeof error === 'string') return scrubKey(error, parts)
  if (!(error instanceof Error)) return error
  try {
    error.message = scrubKey(error.message, parts)
    if (error.stack) error.stack = scrubKey(error.stack, parts)
    if (error.cause !== undefined) error.cause = scrubError(error.cause, parts)
  } catch {
    // The message can't be replaced.
  }
  return error
}
