/*
 * Turns what happens to a timer into an operation report and, when it fires, a notice. The timer
 * store calls onFire first and then onChange with "fired", so the completed report comes from
 * onFire alone.
 */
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

/**
 * The id depends only on the timer's id, so the reports on one timer share one operation.
 */
const operationOf = (timer: TimerEntry) =>
  ({ id: operationId('timer', timer.id), kind: 'timer', title: timerName(timer) }) as const

/** The timer store's callbacks. They mirror each timer in the operations hub and tell the user when it fires. */
export function createTimerReports({ publish, notify, system }: TimerReportsDeps) {
  return {
    onChange(timer: TimerEntry, change: TimerChange): void {
      // Going on would publish "running" right after onFire has published "completed".
      if (change === 'fired') return
      publish({
        ...operationOf(timer),
        status: change === 'canceled' ? 'canceled' : 'running',
        announce: false,
      })
    },

    onFire(timer: TimerEntry, reason: FireReason): unknown {
      console.log(`[jarn-timers] ${timer.id} fired (${reason})`)
      // Uses the moment of firing that the store recorded, and the present time only if there is
      // none.
      const line = timerFireLine(timer, timer.tellingAt ?? Date.now(), reason, system)
      const operation = operationOf(timer)
      // The notice below tells the user.
      publish({ ...operation, status: 'completed', result: line, spoken: line, delivered: true })
      // Returned so that the store can wait for the delivery before it starts counting the timer
      // as told.
      return notify({
        kind: timer.reminder ? 'reminder' : 'timer',
        title: timer.reminder ? 'Reminder' : 'Timer',
        body: line,
        sessionId: operation.id,
        urgency: 'high',
        speak: true,
        key: timer.id,
      })
    },
  }
}
