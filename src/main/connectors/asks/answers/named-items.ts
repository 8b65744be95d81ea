import type { ConnectorResultCard } from '../../../../shared/connectors/result-card.ts'
import { wholeWords } from '../../../../shared/util/phrase-pattern.ts'

/**
 * Leaves out what the model read on the way to an answer about single items. An answer that names none keeps all, and
 * what was changed always stays.
 */
export function namedItems(card: ConnectorResultCard, answer: string): ConnectorResultCard {
  const { kind, table } = card
  const items = card.items.filter(({ title }) => wholeWords(title).test(answer))
  if (kind === 'changed' || items.length === 0) return card
  const titles = new Set(items.map(({ title }) => title))
  const rows = table?.rows.filter(({ cells }) => cells.some((cell) => titles.has(cell))) ?? []
  const { table: _all, rest: _rest, ...rest } = card
  return { ...rest, items, more: 0, ...(table && rows.length > 0 && { table: { ...table, rows, more: 0 } }) }
}
