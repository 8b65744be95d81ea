import { cutCharsSafe } from './cut-text.ts'

/** Matches all whitespace and control characters except single spaces. */
const BREAKS = /[\s\p{Cc}]{2,}|[^\S ]|\p{Cc}/gu

/** Returns the text as one line without control characters, cut to `max` characters. */
export function oneLine(text: string, max = Number.POSITIVE_INFINITY): string {
  return cutCharsSafe(text.replace(BREAKS, ' ').trim(), max)
}
