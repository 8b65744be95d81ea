/** A Markdown link such as "[Screen Time](…)" is part of the text. */
const BLOCK_START_RE =
  /\[\s*(?:now|screen|session memory|follow[- ]?up|bracketed|live screenshot)\b(?![^[\]]*\]\()/i

/** Splits off the context that Jarn appends to a line: from a tag such as "[screen" to the end. */
export function splitInjectedContext(text: string): { spoken: string; context: string } {
  const at = BLOCK_START_RE.exec(text)?.index ?? text.length
  return { spoken: text.slice(0, at).trim(), context: text.slice(at).trim() }
}

export const stripInjectedContext = (text: string): string => splitInjectedContext(text).spoken
