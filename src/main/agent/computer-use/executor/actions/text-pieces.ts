/** The focus is checked again after this many characters, so that a switch of apps ends the typing. */
const PIECE_CHARS = 24

/** Splits text between characters as a reader sees them. A tab is a piece of its own, because it moves the focus. */
export function piecesOf(text: string): string[] {
  const pieces: string[] = []
  for (const { segment } of new Intl.Segmenter().segment(text)) {
    const last = pieces.at(-1)
    if (last === undefined || last === '\t' || segment === '\t' || last.length >= PIECE_CHARS)
      pieces.push(segment)
    else pieces[pieces.length - 1] += segment
  }
  return pieces
}
