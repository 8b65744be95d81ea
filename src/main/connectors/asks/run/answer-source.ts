/*
 * Builds the source of an answer from the receipts of its calls and the links on its card. Blocked
 * calls are left out first, and without any other call there is no source. Links are gathered by
 * address, the table's before the items', and both lists are cut to a fixed length.
 */
import { secureAddress } from '../../../../shared/answers/addresses.ts'
import type { ConnectorAnswerSource } from '../../../../shared/connectors/asks.ts'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { ConnectorResultCard } from '../../../../shared/connectors/result-card.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import type { ConnectorReceipt } from '../../ledger/receipt.ts'
import { spokenTitle } from '../answers/spoken-item.ts'

const MAX_TOOLS = 12
const MAX_LINKS = 6
const MAX_TITLE_CHARS = 80

/** Says where an answer comes from. Returns undefined when no call was made. */
export function answerSource(
  { icon }: Pick<ConnectorCatalogEntry, 'icon'>,
  service: string,
  receipts: readonly ConnectorReceipt[],
  card?: ConnectorResultCard,
): ConnectorAnswerSource | undefined {
  // A call that ran and failed still counts, with its ok flag passed on.
  const made = receipts.filter(({ blocked }) => !blocked)
  if (made.length === 0) return undefined
  // Keyed by address in order of insertion: a repeated address keeps its first title and place.
  const links = new Map<string, string>()
  const { table, items = [] } = card ?? {}
  for (const { url, title } of [{ url: table?.url, title: table?.title ?? '' }, ...items]) {
    const address = secureAddress(url)
    if (address && !links.has(address))
      links.set(address, cutCharsSafe(spokenTitle(title), MAX_TITLE_CHARS) || service)
  }
  // Copies four fields by name, so the rest of a receipt doesn't leave with the answer.
  return {
    service,
    icon,
    tools: made.slice(0, MAX_TOOLS).map(({ tool, kind, ok, ms }) => ({ tool, kind, ok, ms })),
    links: [...links].slice(0, MAX_LINKS).map(([url, title]) => ({ title, url })),
  }
}
