import { type OperationReport, operationId } from '../../../shared/daily/operations.ts'
import type { FireReason, TimerEntry } from '../../../shared/daily/timers/entry.ts'
import { timerFireLine, timerName } from '../../../shared/daily/timers/lines.ts'
import type { NotifyRequest } from '../notifications/router.ts'
import type { TimerChange } from './timer-store.ts'

interface TimerReportsDeps {
  publish(report: OperationReport): unknown
  notify(request: NotifyRequest): unknown
  system: string
}

const operationOf = (timer: TimerEntry) =>
  ({ id: operationId('timer', timer.id), kind: 'timer', title: timerName(timer) }) as const

/** The timer store's callbacks. They mirror each timer in the operations hub and tell the user when it fires. */
export function createTimerReports({ publish, notify, system }: TimerReportsDeps) {
  return {
    onChange(timer: TimerEntry, change: TimerChange): void {
      if (change === 'fired') return
      publish({
        ...operationOf(timer),
        status: change === 'canceled' ? 'canceled' : 'running',
        announce: false,
      })
    },

    onFire(shown: TimerEntry, reason: FireReason, timer: TimerEntry): unknown {
      console.log(`[jarn-timers] ${timer.id} fired (${reason})`)
      const lineOf = (entry: TimerEntry) =>
        timerFireLine(entry, entry.tellingAt ?? Date.now(), reason, system)
      const [line, whole] = [lineOf(shown), lineOf(timer)]
      const operation = operationOf(timer)
      // Filed as delivered when the notice below tells the user everything. Another account's user finds it listed later.
      const isTold = line === whole
      publish({
        ...operation,
        status: 'completed',
        result: whole,
        spoken: whole,
        ...(isTold ? { delivered: true } : { voice: 'list' }),
      })
      return notify({
        kind: shown.reminder ? 'reminder' : 'timer',
        title: shown.reminder ? 'Reminder' : 'Timer',
        body: line,
        sessionId: operation.id,
        urgency: 'high',
        speak: true,
        key: timer.id,
      })
    },
  }
}
