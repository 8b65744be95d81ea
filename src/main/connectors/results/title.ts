import { asObject, textOr } from '../../../shared/util/json.ts'
import { cleanText, MAX_TITLE_CHARS } from './clean-text.ts'

const partText = (part: unknown): string | undefined => {
  const { plain_text, text } = asObject(part) ?? {}
  return textOr(plain_text, textOr(asObject(text)?.content, undefined))
}

/** Whether a list holds the parts of one formatted text. */
export const isRichText = (value: readonly unknown[]): boolean =>
  value.length > 0 && value.every((part) => partText(part) !== undefined)

/** The title that a value holds: a text, the parts of a formatted one, or a record around such a list. */
export function titleOf(value: unknown): string {
  if (typeof value === 'string') return cleanText(value, MAX_TITLE_CHARS)
  if (Array.isArray(value))
    return cleanText(value.map((part) => textOr(part, partText(part) ?? '')).join(''), MAX_TITLE_CHARS)
  const title = asObject(value)?.title
  return Array.isArray(title) ? titleOf(title) : ''
}
