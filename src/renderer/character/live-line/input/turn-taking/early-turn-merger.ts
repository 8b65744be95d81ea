/*
 * Keeps the words of an interrupted turn for a short while, so that the user's next words can
 * complete them. `holdUnspoken` stores a text and `mergeWith` takes it out again, joined with the
 * new one. Joining compares simplified forms to spot repetition but returns the original wording.
 */
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { trimEndChars } from '../../../../../shared/util/trim-chars.ts'

const DEFAULT_EARLY_MERGE_TTL_MS = 8000

/**
 * Only a-z, digits and apostrophes survive, so a text in another script becomes empty.
 */
const comparisonForm = (text: string) =>
  oneLine(
    text
      .toLowerCase()
      .replace(/[’‘]/g, "'")
      .replace(/[^a-z\d'\s]+/g, ' '),
  )

function withoutTrailingBreak(text: string): string {
  let rest = trimEndChars(text, '…—-,')
  // Dots are removed only in threes, so a plain full stop stays. "to...—" loses the dash, then the
  // dots.
  while (rest.endsWith('...')) rest = trimEndChars(rest.slice(0, -3), '…—-,')
  return rest.trim()
}

/** Joins two non-empty texts, leaving out the one that the other repeats. */
function mergeInterruptedTurn(previous: string, next: string): string {
  const [before, after] = [comparisonForm(previous), comparisonForm(next)]
  // The added spaces make the match end at a whole word, so "opener" does not count as repeating
  // "open". The test of `before` keeps two texts with empty forms from passing as a repeat, which
  // would lose the first.
  if (before && `${after} `.startsWith(`${before} `)) return next
  if (after && before.endsWith(` ${after}`)) return previous
  // A text made up only of break marks would be trimmed to nothing, so it is kept as it was.
  return `${withoutTrailingBreak(previous) || previous} ${next}`
}

/** Holds a turn that the user interrupted before it was answered, and joins it with their next words. */
export class EarlyTurnMerger {
  readonly #ttlMs: number
  #heldText = ''
  #heldAt = 0

  constructor(ttlMs = DEFAULT_EARLY_MERGE_TTL_MS) {
    this.#ttlMs = ttlMs
  }

  holdUnspoken(text: string, now = Date.now()): void {
    if (!text.trim()) return
    // Text that is still fresh is joined with the new one, and the time limit then restarts for
    // the whole.
    this.#heldText = this.mergeWith(text, now).text
    this.#heldAt = now
  }

  /** Consumes the held turn. */
  mergeWith(nextText: string, now = Date.now()): { text: string; merged: boolean; previous: string } {
    const next = oneLine(nextText)
    // Must be read before `clear` wipes it. A stale text comes back empty and is dropped by the
    // same call.
    const previous = this.pending(now)
    this.clear()
    const merged = Boolean(previous && next)
    return { text: merged ? mergeInterruptedTurn(previous, next) : previous || next, merged, previous }
  }

  pending(now = Date.now()): string {
    return now - this.#heldAt <= this.#ttlMs ? this.#heldText : ''
  }

  clear(): void {
    this.#heldText = ''
    this.#heldAt = 0
  }
}
