/*
 * Turns the watcher's pushed lists into one report for an ended command. A push first hands the
 * uncertain records to the result check reminder; then a new record with a line goes to the live
 * voice line, or is parked when that refuses it. The reminder and the queue share the key from
 * `terminalCheckId`, so a spoken mention can be matched to its check.
 */
import type { TerminalWatchRecord } from '../../../../shared/coding/terminal-watch.ts'
import { operationId } from '../../../../shared/daily/operations.ts'
import type { QueuedDeliveries } from '../queue/queued-deliveries.ts'
import type { ResultCheckReminder } from '../quiet/result-check-reminder.ts'

interface AnnouncerDeps {
  queued: Pick<QueuedDeliveries, 'sayDelegated' | 'parkDelegated'>
  resultChecks: Pick<ResultCheckReminder, 'updateSource' | 'noteMentioned'>
  /** Tells the watcher that the record was handled. */
  ack(id: string): void
}

const terminalCheckId = ({ id }: TerminalWatchRecord) => operationId('terminal', id)

/**
 * Parts that don't apply come out as "" or false and are filtered away: a failed command without a
 * place gives four lines.
 */
function terminalWatchFacts({ line, where, status }: TerminalWatchRecord): string {
  return [
    'A terminal command Jarn started for the user earlier has ended. This is separate from the current conversation.',
    `Say this, result first, in one short sentence: ${line}`,
    where && `Where: ${where}`,
    status === 'uncertain' && 'Do not say it worked or failed: the result was not readable.',
    status === 'failed' && 'Offer to look at it. Do not guess the cause.',
    'No preamble, no em dashes.',
  ]
    .filter(Boolean)
    .join('\n')
}

/** Returns the handler of the watcher's list, which says or parks each ended command once. */
export function createTerminalWatchAnnouncer({ queued, resultChecks, ack }: AnnouncerDeps) {
  const handled = new Set<string>()

  function announce(record: TerminalWatchRecord): void {
    const [facts, key] = [terminalWatchFacts(record), terminalCheckId(record)]
    // Marked before delivery, so a record whose delivery throws is not announced again by a later
    // push.
    handled.add(record.id)
    if (queued.sayDelegated('done', facts, key)) {
      console.log(`[jarn-termwatch] ${record.id} ${record.status} said through the live line`)
      // A parked result has not been heard yet, so it does not count as mentioned.
      if (record.status === 'uncertain') resultChecks.noteMentioned([key])
    } else queued.parkDelegated('done', facts, key)
    ack(record.id)
  }

  return (records: readonly TerminalWatchRecord[]): void => {
    try {
      const uncertain = records.filter(({ status }) => status === 'uncertain')
      resultChecks.updateSource(
        'terminal',
        uncertain.map((record) => ({ id: terminalCheckId(record), outcome: 'uncertain' })),
      )
      for (const record of records)
        if (record.announce && record.line && !handled.has(record.id)) announce(record)
    } catch (error) {
      // Records behind the one that threw are still unhandled, and get their turn when a later
      // push lists them.
      console.warn('[jarn-termwatch] push ignored', error)
    }
  }
}
