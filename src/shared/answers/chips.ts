import { trimmedText } from '../util/cut-text.ts'
import { parseJson } from '../util/json.ts'
import { objectsOf } from '../util/present.ts'

/** One click takes an offer, so an offer must declare an effect that commits nothing. */
export const offerable = (effect: unknown): boolean => effect === 'read' || effect === 'change'

/** Reads chips that a model wrote as JSON text: a list, one object, or several objects in a row. */
function chipsFromString(text: string): unknown[] {
  const trimmed = text.trim()
  if (!/^[[{]/.test(trimmed)) return []
  const whole = parseJson(trimmed)
  if (whole !== undefined) return Array.isArray(whole) ? whole : [whole]
  return (trimmed.match(/\{[^{}]*\}/g) ?? []).map(parseJson).filter((chip) => chip !== undefined)
}

export function offerableChipAsks(chips: unknown): string[] {
  return objectsOf(typeof chips === 'string' ? chipsFromString(chips) : chips)
    .filter(({ effect }) => offerable(effect))
    .map(({ ask }) => trimmedText(ask))
    .filter(Boolean)
}
