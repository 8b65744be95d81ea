/**
 * Judges by spelling alone whether a word looks like a made-up name, from mixed case, digits,
 * joined parts, rare opening consonants or rare endings.
 */
const ENGLISH_ONSETS = new Set(
  `bl br ch cl cr dr dw fl fr gh gl gn gr kn ph pl pn pr ps qu rh sc sh sk sl sm sn sp sq st sw th tr tw wh
  wr`.split(/\s+/),
)
const RARE_SUFFIX_RE = /(?:[aeiou][qv]|[^aeiou]x|[bcdfgkmpt]r|ctl|base|hub|ly[sx]|gma|ixa|oku|azi)$/

/** Whether a token is spelled like a name that no English dictionary has. */
export function looksNonDictionary(raw: string): boolean {
  const token = raw.trim()
  if (token.length < 2 || !/[A-Za-z]/.test(token)) return false
  if (/[a-z\d][A-Z]|[A-Za-z]\d|\d[A-Za-z]|[A-Za-z\d][-_.][A-Za-z\d]/.test(token)) return true
  const onset = /^[b-df-hj-np-tv-xz_]{2,}/i.exec(token)?.[0].toLowerCase()
  // A word of consonants alone, such as "tmp", is taken for an abbreviation and not a name.
  if (onset?.length === token.length) return false
  if (onset && !ENGLISH_ONSETS.has(onset.slice(0, 2))) return true
  // A rare ending counts only with a leading capital, since ordinary lower-case words can share
  // it.
  return /^[A-Z][a-z]/.test(token) && RARE_SUFFIX_RE.test(token)
}
