import { oneLine } from '../../../../shared/util/one-line.ts'

const WORD_MS = 110
const CHARACTER_MS = 45
const CLAUSE_PAUSE_MS = 160
const SENTENCE_PAUSE_MS = 320

function wordMs(word: string): number {
  const pause = /[.!?]$/.test(word) ? SENTENCE_PAUSE_MS : /[,;:]$/.test(word) ? CLAUSE_PAUSE_MS : 0
  return WORD_MS + word.length * CHARACTER_MS + pause
}

/** Estimates when each word of a spoken text starts, and how long the text takes. */
export function wordTimings(text: string): { at: number[]; total: number } {
  let total = 0
  const at = oneLine(text)
    .split(' ')
    .filter(Boolean)
    .map((word) => {
      const start = total
      total += wordMs(word)
      return start
    })
  return { at, total }
}
