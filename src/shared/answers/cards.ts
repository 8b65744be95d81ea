/*
 * Turns raw entries into at most six result cards, cleaning each field and dropping cards that
 * lack a title or a usable address.
 */
import { trimmedText } from '../util/cut-text.ts'
import type { JsonObject } from '../util/json.ts'
import { objectsOf, presentFields } from '../util/present.ts'
import { secureAddress, webAddress } from './addresses.ts'
import type { ResultCard } from './records.ts'
import { cellText, labelText } from './visuals/fields.ts'

const CARDS_MAX = 6

/**
 * Any kind other than 'place' or 'product' becomes 'web'.
 */
function cardOf(entry: JsonObject): ResultCard {
  return {
    kind: entry.kind === 'place' || entry.kind === 'product' ? entry.kind : 'web',
    title: labelText(entry.title, 120),
    url: webAddress(entry.url),
    ...presentFields({
      subtitle: labelText(entry.subtitle, 160),
      price: cellText(entry.price, 40),
      rating: cellText(entry.rating, 40),
      badge: trimmedText(entry.badge, 40),
      imageUrl: secureAddress(entry.imageUrl),
      actionLabel: trimmedText(entry.actionLabel, 32),
    }),
  }
}

/**
 * Filtering comes before the cut, so unusable entries don't take up places.
 */
export function normalizeAnswerCards(raw: unknown): ResultCard[] {
  return objectsOf(raw)
    .map(cardOf)
    .filter(({ title, url }) => title && url)
    .slice(0, CARDS_MAX)
}
