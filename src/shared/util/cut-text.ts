/** The first `max` UTF-16 code units, without a surrogate pair cut in half at the end. */
export function cutCharsSafe(text: string, max: number): string {
  return text.length <= max ? text : text.slice(0, max).replace(/[\ud800-\udbff]$/, '')
}

/** The text within `max` characters; a text that was cut ends in an ellipsis. */
export function ellipsize(text: string, max: number): string {
  return text.length <= max ? text : `${cutCharsSafe(text, max - 1).trimEnd()}…`
}

const CUT_NOTE_ROOM = 40

/** The text within `max` characters; a text that was cut ends in a note of how much is missing. */
export function cutWithNote(text: string, max: number): string {
  if (text.length <= max) return text
  const kept = cutCharsSafe(text, max - CUT_NOTE_ROOM)
  return `${kept}\n(cut: ${text.length - kept.length} more characters)`
}

/** The value trimmed and cut to `max`; empty when it is not a string. */
export function trimmedText(value: unknown, max = Number.POSITIVE_INFINITY): string {
  return typeof value === 'string' ? cutCharsSafe(value.trim(), max).trimEnd() : ''
}

/** The value cut to `max`, with its spaces; empty when it is not a string. */
export const cutValue = (value: unknown, max: number): string =>
  typeof value === 'string' ? cutCharsSafe(value, max) : ''
