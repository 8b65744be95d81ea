/** Normalises a text for comparison: lower case, single spaces, no punctuation. */
export const normText = (text: string): string =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()
