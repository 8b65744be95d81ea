import type { FileFindRequest } from '../../../../shared/connectors/file-find.ts'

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

/**
 * Tells which words of a request mean screenshots, and not a name or text: macOS names a screenshot in the user's language,
 * but marks each one the same way. A document or text "about screenshots" is none.
 */
export function screenshotWords({
  kinds = [],
  textTerms = [],
}: Pick<FileFindRequest, 'kinds' | 'textTerms'>) {
  const mayBeScreenshot = kinds.includes('image') || kinds.length + textTerms.length === 0
  return (term: string): boolean => mayBeScreenshot && /^screenshots?$/i.test(term)
}

export const spotlightTerms = (terms: readonly string[] = []): string[] =>
  terms.map(spotlightTerm).filter(Boolean)
