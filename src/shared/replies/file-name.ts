const MAX_NAME_CHARS = 80
const TRAILING_FILLER_RE = /(?:,? (?:please|thanks|thank you|for me|right now|now)){1,3}[.!]?$/i
const PLACE_PHRASE_RE =
  /^(?:in|on|into|onto|inside|within|for|at|from|to|about|under|over|of|with|by|near)\s+\S/i
/** No separators and nothing that a shell reads. A leading hyphen would be read as an option. */
const SAFE_NAME_RE = /^[\p{L}\p{N}._][\p{L}\p{M}\p{N} ._+-]*$/u

/** Returns a spoken name as a file name, or "" when it is no safe file name. */
export function safeFileName(raw: string): string {
  const name = raw.trim().replace(TRAILING_FILLER_RE, '').trim()
  if (name.length > MAX_NAME_CHARS || PLACE_PHRASE_RE.test(name)) return ''
  return name !== '.' && !name.includes('..') && SAFE_NAME_RE.test(name) ? name : ''
}
