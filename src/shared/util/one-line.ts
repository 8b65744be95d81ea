/** Matches all whitespace and control characters except single spaces. */
const BREAKS = /[\s\p{Cc}]{2,}|[^\S ]|\p{Cc}/gu

/** Returns the text as one line without control characters, cut to `max` characters. */
export function oneLine(text: string, max = Number.POSITIVE_INFINITY): string {
  return text.replace(BREAKS, ' ').trim().slice(0, max)
}
