const MARK = '\uE001'
const PLACEHOLDER_RE = /\uE001(\d+)\uE001/g

/** Runs `rewrite` on the text with each match of the global `pattern` replaced by a placeholder, then restores them. */
export function withSpansHeld(text: string, pattern: RegExp, rewrite: (text: string) => string): string {
  const held: string[] = []
  const masked = text.replace(pattern, (span) => `${MARK}${held.push(span) - 1}${MARK}`)
  return rewrite(masked).replace(PLACEHOLDER_RE, (_, index) => held[Number(index)] ?? '')
}
