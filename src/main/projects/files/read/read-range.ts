export const READ_LINES_MAX = 2000

/** The part of a file that is asked for, in lines counted from 1. */
export interface ReadRange {
  offset?: number
  limit?: number
  /** The last lines. Never together with `offset`. */
  tail?: number
}

const MOST = { offset: Number.MAX_SAFE_INTEGER, limit: READ_LINES_MAX, tail: READ_LINES_MAX }

/** Reads the range from what a model sent. Throws for a range that makes no sense. */
export function readRange(input: Readonly<Record<string, unknown>>): ReadRange {
  const range: ReadRange = {}
  for (const field of ['offset', 'limit', 'tail'] as const) {
    const given = input[field]
    if (given === undefined || given === null) continue
    const lines = typeof given === 'number' || typeof given === 'string' ? Number(given) : Number.NaN
    if (!Number.isFinite(lines) || lines < 1)
      throw new Error(`${field} must be a whole number of lines, 1 or more.`)
    range[field] = Math.min(Math.floor(lines), MOST[field])
  }
  if (range.tail && range.offset) throw new Error('Use either tail or offset, not both.')
  return range
}
