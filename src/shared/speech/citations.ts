const FOOTNOTE = String.raw`\[[1-9]\d?\](?:\(https?:[^\s()]*\))?`
const FOOTNOTES = `${FOOTNOTE}(?:,? ?${FOOTNOTE})*`
/** In "Press [1]." and "Go to page [2].", the number is what the sentence says. */
const NUMBERED = String.raw`\b(?:and|are|at|by|choose|click|column|enter|from|in|is|item|key|line|number|of|on|option|or|page|pick|press|row|see|select|step|tap|to|type|use)`
/** "It is Canberra.[1]" and "It is Canberra [1][2].", but not "items[0]" or the choices of "Save it? [1] Yes [2] No". */
const FOOTNOTES_RE = new RegExp(
  `(?:(?<=[.!?])|(?<=[.!]) (?=\\[)(?!.*\\w \\[\\d+\\] \\w))${FOOTNOTES}(?=\\s|$)|(?<!${NUMBERED}|[\\],:]) ${FOOTNOTES}(?=[.!?,;]|$)`,
  'gim',
)
/** "(Source: Wikipedia)", and brackets that hold only links. */
const BRACKETED_SOURCE_RE =
  / ?\((?:sources?: (?:[^()\n]|\([^()\n]*\))*|(?:\[[^[\]\n]*\]\(https?:[^\s()]*\)[,; ]*)+)\)/gi

/** Removes the marks and brackets that name where a statement comes from. */
export const stripCitations = (text: string): string =>
  text.replace(FOOTNOTES_RE, '').replace(BRACKETED_SOURCE_RE, '')
