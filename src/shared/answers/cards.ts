import { trimmedText } from '../util/cut-text.ts'
import type { JsonObject } from '../util/json.ts'
import { objectsOf, presentFields } from '../util/present.ts'
import { imageAddress, webAddress } from './addresses.ts'
import type { ResultCard } from './records.ts'

const CARDS_MAX = 6

function cardOf(entry: JsonObject): ResultCard {
  return {
    kind: entry.kind === 'place' || entry.kind === 'product' ? entry.kind : 'web',
    title: trimmedText(entry.title, 120),
    url: webAddress(entry.url),
    ...presentFields({
      subtitle: trimmedText(entry.subtitle, 160),
      price: trimmedText(entry.price, 40),
      rating: trimmedText(entry.rating, 40),
      badge: trimmedText(entry.badge, 40),
      imageUrl: imageAddress(entry.imageUrl),
      actionLabel: trimmedText(entry.actionLabel, 32),
    }),
  }
}

export function normalizeAnswerCards(raw: unknown): ResultCard[] {
  return objectsOf(raw)
    .map(cardOf)
    .filter(({ title, url }) => title && url)
    .slice(0, CARDS_MAX)
}
