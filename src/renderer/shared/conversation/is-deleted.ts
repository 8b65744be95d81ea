import type { PageDeletion } from '../../../shared/ipc/memory.ts'
import { retellingOf } from '../../../shared/memory/retold.ts'

/** Whether the user has had this ask deleted. Without an ask, the text is what Jarn said or noted by itself. */
export type IsDeleted = (ask: string, text?: string) => boolean

/** Stores cut long asks at different lengths. */
const COMPARED_CHARS = 200

export function deletedBy(deletion: PageDeletion): IsDeleted {
  if (deletion.of === 'facts') {
    const retells = retellingOf(deletion.facts)
    return (ask, text = '') => retells(`${ask} ${text}`) === 'all'
  }
  if (deletion.of !== 'session') return () => true
  const asks = new Set(deletion.session.asks.map((ask) => ask.trim().slice(0, COMPARED_CHARS)))
  return (ask) => asks.has(ask.trim().slice(0, COMPARED_CHARS))
}
