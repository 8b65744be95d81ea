const MAX_TERM_CHARS = 80

/**
 * The form of a word that may stand inside the quotation marks of a Spotlight query: letters, digits and harmless marks.
 * A quotation mark or a backslash could end the quoted text, and "*" matches anything.
 */
const spotlightTerm = (term: string): string =>
  term
    .normalize('NFC')
    .replace(/[^\p{L}\p{M}\p{N} ._&+#@-]+/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, MAX_TERM_CHARS)

export const spotlightTerms = (terms: readonly string[] = []): string[] =>
  terms.map(spotlightTerm).filter(Boolean)
