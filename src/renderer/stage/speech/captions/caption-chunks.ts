import { oneLine } from '../../../../shared/util/one-line.ts'
import { clausesOf, sentencesOf } from './split-text.ts'

interface CaptionRow {
  words: string[]
  /** The position of the row's first word in the whole caption. */
  startIndex: number
}

/** Cuts a clause without a natural break into parts of equal word counts. */
function cutClause(clause: string, maxChars: number): string[] {
  const words = clause.split(' ')
  const perPart = Math.ceil(words.length / Math.ceil(clause.length / maxChars))
  const parts: string[] = []
  for (let at = 0; at < words.length; at += perPart) parts.push(words.slice(at, at + perPart).join(' '))
  return parts
}

function piecesOf(sentence: string, maxChars: number): string[] {
  if (sentence.length <= maxChars) return [sentence]
  const pieces: string[] = []
  let open = ''
  for (const clause of clausesOf(sentence)) {
    const joined = open ? `${open} ${clause}` : clause
    if (joined.length <= maxChars) {
      open = joined
      continue
    }
    if (open) pieces.push(open)
    open = clause.length <= maxChars ? clause : ''
    if (!open) pieces.push(...cutClause(clause, maxChars))
  }
  return open ? [...pieces, open] : pieces
}

/** Divides a caption into rows, at the ends of sentences and clauses where possible. */
export function captionChunks(text: string, maxChars: number): CaptionRow[] {
  const rows: string[] = []
  for (const piece of sentencesOf(oneLine(text)).flatMap((sentence) => piecesOf(sentence, maxChars))) {
    const last = rows.at(-1)
    const joined = `${last} ${piece}`
    if (last && /[.!?]$/.test(last) && joined.length <= maxChars) rows[rows.length - 1] = joined
    else if (piece) rows.push(piece)
  }
  let startIndex = 0
  return rows.map((row) => {
    const words = row.split(' ')
    startIndex += words.length
    return { words, startIndex: startIndex - words.length }
  })
}
