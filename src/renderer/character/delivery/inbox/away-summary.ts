/*
 * Sums up missed outcomes as finished, failed and waiting, leaving out groups that are empty; a
 * canceled outcome counts as finished.
 */
import type { OperationOutcome, OperationStatus } from '../../../../shared/daily/operations.ts'
import { countOf, listWords } from '../../../../shared/util/words.ts'

/** Counts the missed outcomes in one line. Returns "" when there is nothing to count. */
export function awayOpener(outcomes: readonly Pick<OperationOutcome, 'status'>[]): string {
  const count = (...statuses: OperationStatus[]) =>
    outcomes.filter(({ status }) => statuses.includes(status)).length
  const done = count('completed', 'canceled')
  const failed = count('failed')
  const waiting = count('waiting_for_input', 'waiting')
  // Two completed, one canceled and one waiting give "3 things finished" and "1 needs you". The
  // failed part is empty and filtered out.
  const parts = [
    done > 0 ? `${countOf(done, 'thing')} finished` : '',
    failed > 0 ? `${failed} failed` : '',
    waiting > 0 ? `${waiting} ${waiting === 1 ? 'needs' : 'need'} you` : '',
  ].filter(Boolean)
  if (parts.length === 0) return ''
  return `While you were away, ${listWords(parts)}. ${outcomes.length === 1 ? "It's" : "They're"} in the notch.`
}
