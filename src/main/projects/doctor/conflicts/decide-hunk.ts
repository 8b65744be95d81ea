import type { ConflictHunk } from './segments.ts'

export interface HunkDecision {
  lines: string[]
  /** "one" side's lines, lines of "both", or the "incoming" side because no rule decided. */
  took: 'one' | 'both' | 'incoming'
}

/** For larger conflicts, the comparison line by line would take too long. */
const COMPARED_MAX = 4_000_000

const bare = (line: string) => line.trim()
const isBlank = (lines: readonly string[]) => lines.every((line) => !bare(line))
const sameLines = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((line, at) => line === b[at])

/** The position of each line of `part` in `whole`, in order; null when one is missing there. */
function positionsIn(whole: readonly string[], part: readonly string[]): number[] | null {
  const positions: number[] = []
  let at = 0
  for (const line of part) {
    while (at < whole.length && bare(whole[at]!) !== bare(line)) at++
    if (at === whole.length) return null
    positions.push(at++)
  }
  return positions
}

const covers = (whole: readonly string[], part: readonly string[]) => positionsIn(whole, part) !== null

/** For each line of `from`, its position in `to` when both share it in a longest common sequence. */
function alignment(from: readonly string[], to: readonly string[]): (number | undefined)[] {
  const [a, b] = [from.map(bare), to.map(bare)]
  const lengths = Array.from({ length: a.length + 1 }, () => new Uint32Array(b.length + 1))
  for (let i = a.length - 1; i >= 0; i--)
    for (let j = b.length - 1; j >= 0; j--)
      lengths[i]![j] =
        a[i] === b[j] ? lengths[i + 1]![j + 1]! + 1 : Math.max(lengths[i + 1]![j]!, lengths[i]![j + 1]!)
  const aligned: (number | undefined)[] = Array(a.length).fill(undefined)
  for (let i = 0, j = 0; i < a.length && j < b.length; )
    if (a[i] === b[j]) aligned[i++] = j++
    else if (lengths[i + 1]![j]! >= lengths[i]![j + 1]!) i++
    else j++
  return aligned
}

/**
 * Applies the deletions of one side to the edits of the other. Returns null when the deleting side did more than delete,
 * and when the other side has changed a deleted line.
 */
function applyDeletion(
  other: readonly string[],
  base: readonly string[],
  deleter: readonly string[],
): string[] | null {
  if (base.length * other.length > COMPARED_MAX) return null
  const positions = positionsIn(base, deleter)
  if (!positions || positions.length === base.length) return null
  const kept = new Set(positions)
  const inOther = alignment(base, other)
  const removed = new Set(inOther.filter((_, at) => !kept.has(at)))
  return removed.has(undefined) ? null : other.filter((_, at) => !removed.has(at))
}

/** Decides one conflict. `incoming` is the side that is being brought in, by git's name for it. */
export function decideHunk({ ours, base, theirs }: ConflictHunk, incoming: 'ours' | 'theirs'): HunkDecision {
  const one = (lines: string[]): HunkDecision => ({ lines, took: 'one' })
  if (sameLines(ours, theirs)) return one(ours)
  if (base && sameLines(ours, base)) return one(theirs)
  if (base && sameLines(theirs, base)) return one(ours)
  const onlyAdded = !base || isBlank(base)
  if (onlyAdded && isBlank(ours)) return one(theirs)
  if (onlyAdded && isBlank(theirs)) return one(ours)
  if (!onlyAdded) {
    const merged = applyDeletion(ours, base, theirs) ?? applyDeletion(theirs, base, ours)
    if (merged) return { lines: merged, took: 'both' }
  }
  if (covers(ours, theirs) && covers(theirs, base ?? [])) return one(ours)
  if (covers(theirs, ours) && covers(ours, base ?? [])) return one(theirs)
  if (base && isBlank(base)) return { lines: [...ours, ...theirs], took: 'both' }
  return { lines: incoming === 'ours' ? ours : theirs, took: 'incoming' }
}
