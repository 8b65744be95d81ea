/*
 * Shapes the final result of an ask from its answer and the run's totals. A source that the answer
 * already carries is kept; otherwise one is built from the ledger's receipts and the card.
 */
import type { ConnectorAnswerSource } from '../../../../shared/connectors/asks.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { SpokenAnswer } from '../answers/count-line.ts'
import type { DirectAnswer } from '../direct/answer-from-items.ts'
import { answerSource } from './answer-source.ts'
import type { ConnectorRun } from './run.ts'

export type Answer = SpokenAnswer & Pick<DirectAnswer, 'card'> & { source?: ConnectorAnswerSource }

/** The result of an ask that ends with this answer. */
export function answered(run: ConnectorRun, { text, card, walk, source: from }: Answer) {
  const { entry, service, ledger, writeProposed, costUsd } = run
  // Without a call that was made there is no source, and the field is then left out of the result.
  const source = from ?? answerSource(entry, service, ledger.report(false).receipts, card)
  return {
    outcome: 'answered' as const,
    writeProposed,
    toolCalls: run.calls.made(),
    costUsd,
    ms: run.elapsedMs(),
    text,
    ...presentFields({ card, walk, source }),
  }
}
