import type { ConnectorResultCard } from '../../../../shared/connectors/result-card.ts'
import { wholeWords } from '../../../../shared/util/phrase-pattern.ts'
import { MAX_RESULT_ITEMS } from '../../results/limits.ts'

/**
 * Leaves out what the model read on the way to an answer about single items. An answer that names none keeps all, and
 * what was changed always stays. `found` also has the items for which the card has no room.
 */
export function namedItems(
  card: ConnectorResultCard,
  answer: string,
  found = card.items,
): ConnectorResultCard {
  const { kind, table } = card
  const items = found.filter(({ title }) => wholeWords(title).test(answer)).slice(0, MAX_RESULT_ITEMS)
  if (kind === 'changed' || items.length === 0) return card
  const titles = new Set(items.map(({ title }) => title))
  const rows = table?.rows.filter(({ cells }) => cells.some((cell) => titles.has(cell))) ?? []
  const { table: _all, rest: _rest, ...rest } = card
  return { ...rest, items, more: 0, ...(table && rows.length > 0 && { table: { ...table, rows, more: 0 } }) }
}
