import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { ConnectorLedger } from '../../ledger/connector-ledger.ts'
import { mergeResultCards } from '../../results/merge-cards.ts'
import { collectionAnswerText, type SpokenAnswer } from '../answers/count-line.ts'
import { COUNTING, partialAnswer, wordsAbout } from '../answers/partial-answer.ts'
import { answerFromItems } from '../direct/answer-from-items.ts'
import { readCoversAsk } from '../direct/covers-ask.ts'
import { OPEN_ASK } from '../direct/list-plan.ts'
import { isWholeList } from '../direct/reply-items.ts'
import type { ServiceCalls } from './service-calls.ts'

interface LateAnswer {
  entry: ConnectorCatalogEntry
  /** The service's spoken name. */
  service: string
  ask: string
  calls: ServiceCalls
  ledger: ConnectorLedger
  /** The service's spoken name, or "I" when the model took too long. */
  slowOne: string
  /** Why the model did not get to answer, as a clause. */
  why: string
}

/** Answers a count when every read listed exactly what the ask counts. */
function countInHand({ entry, service, ask, calls }: LateAnswer): SpokenAnswer | undefined {
  const { cards, reads, lastList, lastPaging } = calls
  if (!COUNTING.test(ask) || reads.length === 0) return undefined
  if (!reads.every((read) => readCoversAsk(entry, ask, read))) return undefined
  const list = lastList()
  if (!list) return collectionAnswerText({ service, cards, ask, paging: lastPaging(), hasMore: true })
  const open = OPEN_ASK.test(ask)
  const complete = isWholeList(list, reads.at(-1)?.input.limit)
  return answerFromItems({ service, ask, records: list.items, complete, open })
}

/** What is said when the model did not get to answer. */
export function lateAnswer(late: LateAnswer): SpokenAnswer {
  const { entry, service, ask, calls, ledger, slowOne, why } = late
  const writes = ledger.report(true).receipts.filter(({ kind, blocked }) => kind === 'write' && !blocked)
  if (writes.length > 0) {
    const mayHaveLanded = writes.some(({ ok, uncertain }) => ok || uncertain)
    const isVerified = writes.every(({ ok, readback }) => ok && readback === 'verified')
    if (isVerified) return { text: `${why}, but the change is there.` }
    return {
      text: mayHaveLanded ? ledger.finish(`${why}.`) : `${why}, and nothing was changed.`,
    }
  }
  ledger.fromRead = true
  const counted = countInHand(late)
  if (counted) return counted
  // A card holds only the first items of a long list.
  const records = calls.lastList()?.items ?? []
  const listed = answerFromItems({ service, ask, records, complete: false, open: false })?.card
  const card = listed ?? mergeResultCards(calls.cards)
  const partial =
    card && partialAnswer({ service, slowOne, card, ask, about: wordsAbout(entry), limitedCount: true })
  return partial ?? { text: `${slowOne} took too long to answer. Ask me again in a moment.` }
}
