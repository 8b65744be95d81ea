import type { ConnectorResultCard } from '../../../shared/connectors/result-card.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { distinctItems } from './items.ts'
import { MAX_RESULT_ITEMS } from './limits.ts'

/** Joins the cards of one ask, given in the order of the calls. What was changed counts more than what was found. */
export function mergeResultCards(cards: readonly ConnectorResultCard[]): ConnectorResultCard | undefined {
  const changed = cards.filter(({ kind }) => kind === 'changed')
  const counted = changed.length > 0 ? changed : cards
  const newest = counted.at(-1)
  if (!newest) return undefined
  const { service, kind, table } = newest
  const own = counted.filter((card) => card.service === service).toReversed()
  const items = distinctItems(own.flatMap((card) => card.items))
  if (items.length === 0) return undefined
  const hidden = own.reduce((sum, { more }) => sum + more, 0)
  return {
    service,
    kind,
    items: items.slice(0, MAX_RESULT_ITEMS),
    more: hidden + Math.max(0, items.length - MAX_RESULT_ITEMS),
    ...presentFields({ table }),
  }
}
