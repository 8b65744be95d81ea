/** All blanks and control characters but single spaces, which can stay. */
const BREAKS = /[\s\p{Cc}]{2,}|[^\S ]|\p{Cc}/gu

/** The text as one line without control characters, cut to so many characters. */
export function oneLine(text: string, max = Number.POSITIVE_INFINITY): string {
  return text.replace(BREAKS, ' ').trim().slice(0, max)
}
