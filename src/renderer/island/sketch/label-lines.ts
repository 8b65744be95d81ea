/** Hyphenates a word that is longer than a line. */
const piecesOf = (word: string, limit: number): string[] =>
  word.length > limit ? [`${word.slice(0, limit - 1)}-`, ...piecesOf(word.slice(limit - 1), limit)] : [word]

/** Wraps a label into at most two lines of `limit` characters. */
export function labelLines(text: string, limit = 16): string[] {
  const lines: string[] = []
  for (const word of text
    .split(/\s+/)
    .flatMap((each) => piecesOf(each, limit))
    .filter(Boolean)) {
    const last = lines.at(-1)
    if (last !== undefined && last.length + 1 + word.length <= limit) lines[lines.length - 1] += ` ${word}`
    else if (lines.length < 2) lines.push(word)
    else return [lines[0]!, `${last!.slice(0, limit - 1)}…`]
  }
  return lines
}
