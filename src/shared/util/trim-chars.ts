// A pattern such as /[\s.]+$/ takes quadratic time on a long run in the middle of a text. These loops don't.

const isOneOf = (char: string, chars: string) =>
  chars.includes(char) || (chars.includes(' ') && char.trim() === '')

/** Removes the given characters from the end of the text. A space among them stands for all whitespace. */
export function trimEndChars(text: string, chars: string): string {
  let end = text.length
  while (end > 0 && isOneOf(text[end - 1]!, chars)) end--
  return text.slice(0, end)
}

/** Removes the given characters from the start of the text. A space among them stands for all whitespace. */
export function trimStartChars(text: string, chars: string): string {
  let start = 0
  while (start < text.length && isOneOf(text[start]!, chars)) start++
  return text.slice(start)
}

export const trimChars = (text: string, chars: string): string =>
  trimEndChars(trimStartChars(text, chars), chars)
