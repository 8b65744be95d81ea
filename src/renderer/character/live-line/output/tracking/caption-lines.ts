import { oneLine } from '../../../../../shared/util/one-line.ts'

const SPOKEN_LINE_MAX_CHARS = 64

/** Joins pieces into lines of at most `width`. A longer piece stands alone. */
function pack(pieces: string[], width: number): string[] {
  const lines: string[] = []
  for (const piece of pieces) {
    const last = lines.at(-1)
    if (last !== undefined && last.length + 1 + piece.length <= width)
      lines[lines.length - 1] = `${last} ${piece}`
    else lines.push(piece)
  }
  return lines
}

/** Wraps at the narrowest width that needs no more lines than `max` does, so that no line is left with one word. */
function wrapBalanced(text: string, max: number): string[] {
  const words = text.split(' ')
  let lines = pack(words, max)
  for (let width = max - 1; width >= 1; width--) {
    const narrower = pack(words, width)
    if (narrower.length > lines.length) break
    lines = narrower
  }
  return lines
}

/** Splits a transcript into caption lines: at sentences, then at clauses, then at words. */
export function splitSpokenLines(text: string, max = SPOKEN_LINE_MAX_CHARS): string[] {
  return oneLine(text)
    .split(/(?<=[.!?…]) /)
    .filter(Boolean)
    .flatMap((sentence) => pack(sentence.split(/(?<=[,;:]) /), max))
    .flatMap((run) => (run.length > max ? wrapBalanced(run, max) : [run]))
}
