/** The words of a text, to be compared: in small letters, with one blank between them and no signs. */
export const normText = (text: string): string =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()
