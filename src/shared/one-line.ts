/** The text as one line without control characters, cut to so many characters. */
export function oneLine(text: string, max = Number.POSITIVE_INFINITY): string {
  return text
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .trim()
    .slice(0, max)
}
