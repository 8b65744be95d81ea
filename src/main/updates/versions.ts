import type { SemVer } from 'semver'
import parse from 'semver/functions/parse.js'

const IDENTIFIERS = '[0-9A-Za-z-]+(?:\\.[0-9A-Za-z-]+)*'
/** The library's strict mode refuses leading zeros, and its loose mode accepts more than this. */
const VERSION = new RegExp(`^v?\\d+\\.\\d+\\.\\d+(?:-${IDENTIFIERS})?(?:\\+${IDENTIFIERS})?$`)

export function parseSemVer(value: unknown): SemVer | null {
  const text = String(value ?? '').trim()
  return VERSION.test(text) ? parse(text, { loose: true }) : null
}

/** Returns true if `a` is later than `b`, and false if either is not a version. */
export function isNewerVersion(a: unknown, b: unknown): boolean {
  const [first, second] = [parseSemVer(a), parseSemVer(b)]
  return first !== null && second !== null && first.compare(second) > 0
}
