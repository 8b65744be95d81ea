import { fnv1a } from '../../../../shared/util/fnv1a.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { isSecureRow, type ScreenRow } from '../privacy/sensitive-rows.ts'

export const SKETCH_SIZE = 64

const smallest = (hashes: number[]) => [...new Set(hashes)].sort((a, b) => a - b).slice(0, SKETCH_SIZE)

/** A fixed-size sample of the rows, so that comparing two states costs the same however many rows they have. */
export function stateSketch(rows: readonly ScreenRow[]): number[] {
  const textOf = (row: ScreenRow) =>
    isSecureRow(row) ? `${row.tag}|[secure]` : `${row.tag?.toLowerCase()}|${oneLine(row.label ?? '', 200)}`
  return smallest(rows.map((row) => fnv1a(textOf(row))))
}

/** Estimates the share of rows that two states have in common. */
export function sketchSimilarity(one: readonly number[], other: readonly number[]): number {
  const sample = smallest([...one, ...other])
  if (sample.length === 0) return 1
  return sample.filter((hash) => one.includes(hash) && other.includes(hash)).length / sample.length
}
