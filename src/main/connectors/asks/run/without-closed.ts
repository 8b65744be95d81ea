import type { ConnectorResultCard } from '../../../../shared/connectors/result-card.ts'
import { isPlainObject } from '../../../../shared/util/json.ts'
import { connectorResultCard } from '../../results/result-card.ts'
import { isClosed, statusOf } from '../direct/record-status.ts'
import { pageItems } from '../direct/reply-items.ts'

/**
 * The card of a list without its closed records. Undefined when none is open. A single record stays, since it answers
 * "is ENG-42 still open?".
 */
export function withoutClosed(card: ConnectorResultCard, reply: string): ConnectorResultCard | undefined {
  const records = pageItems(reply)?.items ?? []
  if (records.length < 2) return card
  const open = records.filter((record) => {
    const status = isPlainObject(record) && statusOf(record)
    return !status || !isClosed(status)
  })
  if (open.length === records.length) return card
  return connectorResultCard({ structuredContent: open, content: [] }, card.service, card.kind)
}
