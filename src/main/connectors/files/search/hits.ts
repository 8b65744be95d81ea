/*
 * Makes hits of one shape from loosely typed search rows, and sifts lists of hits. A row without a
 * path gives no hit; other missing fields become null, or for the name the last part of the path.
 * The sift keeps the order it is given.
 */
import { basename } from 'node:path'
import type { FileHit } from '../../../../shared/connectors/file-find.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { numberOr, textOr } from '../../../../shared/util/json.ts'
import { isNoisePath, scopeOf } from './scopes.ts'

const FIRST_PLAUSIBLE_YEAR = 1990
const DAY_MS = 24 * 3_600_000

/** Files from other computers can carry dates of 1904 or of the next century. */
function plausibleDate(value: unknown): string | null {
  // Text that can't be read as a date parses to NaN, which fails both comparisons and so gives
  // null. The day of slack lets a clock that runs slightly ahead pass.
  const text = textOr(value, '')
  const time = Date.parse(text)
  const isPlausible = new Date(time).getFullYear() >= FIRST_PLAUSIBLE_YEAR && time <= Date.now() + DAY_MS
  return isPlausible ? text : null
}

export function hitFromHelper(row: JsonObject): FileHit | undefined {
  const path = textOr(row.path, '')
  if (!path) return undefined
  return {
    path,
    name: textOr(row.name, '') || basename(path),
    kind: textOr(row.kind, null),
    contentType: textOr(row.contentType, null),
    lastUsed: plausibleDate(row.lastUsed),
    modified: plausibleDate(row.modified),
    added: plausibleDate(row.added),
    size: numberOr(row.size, null),
  }
}

/** Drops repeats, what no person wrote, and what lies outside the scopes or in a blocked folder. */
export function cleanFileHits(
  hits: readonly FileHit[],
  scopes: readonly string[],
  isBlocked: (path: string) => boolean,
): FileHit[] {
  const seen = new Set<string>()
  return hits.filter(({ path }) => {
    // Paths that differ only in case count as one file, and the first is kept.
    const key = path.toLowerCase()
    if (!path.startsWith('/') || seen.has(key)) return false
    seen.add(key)
    return scopeOf(path, scopes) !== undefined && !isNoisePath(path, scopes) && !isBlocked(path)
  })
}
