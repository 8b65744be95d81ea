import type { NotifyOpened, ReminderRequest } from '../shared/daily/notifications.ts'
import type { DeliveryState, OperationReport, OperationsSnapshot } from '../shared/daily/operations.ts'
import type { TimerRequest, TimerSelector } from '../shared/daily/timers/entry.ts'
import { NOTIFY_IPC, OPERATIONS_IPC, RESULT_CHECKS_IPC, TIMER_IPC } from '../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

const { background } = IPC_DOMAIN

/** The members of the operations hub that both the character page and the island use. */
export function outcomeMembers({ invokeOp, onDomainEvent }: IpcClient) {
  return {
    getOperations: () => invokeOp(background, OPERATIONS_IPC.get),
    onOperationsUpdate: (callback: (snapshot: OperationsSnapshot) => void) =>
      onDomainEvent(background, OPERATIONS_IPC.update, callback),
    /** Takes the ids of outcomes, not of operations. Returns how many changed. */
    deliverOutcomes: (ids: readonly string[], state: DeliveryState) =>
      invokeOp(background, OPERATIONS_IPC.deliver, ids, state),
  }
}

/** Timers, reminders, and the results that the user has yet to hear of. */
export function dailyMembers(client: IpcClient) {
  const { invokeOp, onDomainEvent } = client
  return {
    ...outcomeMembers(client),
    /** Returns the outcome that the report filed, if any. */
    publishOperation: (report: OperationReport) => invokeOp(background, OPERATIONS_IPC.publish, report),
    /** Marks all of the operation's open outcomes as delivered. */
    acknowledgeOperation: (operationId: string) =>
      invokeOp(background, OPERATIONS_IPC.acknowledge, operationId),

    onNotifySpeak: (callback: (line: string) => void) =>
      onDomainEvent(background, NOTIFY_IPC.speak, callback),
    /** Returns the lines held for this page. Call it after subscribing with `onNotifySpeak`. */
    takeNotifySpoken: () => invokeOp(background, NOTIFY_IPC.takeSpoken),

    /** The user has clicked the notice. */
    onNotifyOpened: (callback: (notice: NotifyOpened) => void) =>
      onDomainEvent(background, NOTIFY_IPC.opened, callback),

    resultCheckQuiet: (options?: { selfMicOpen?: boolean }) =>
      invokeOp(background, RESULT_CHECKS_IPC.quiet, options),
    resultChecksMentioned: () => invokeOp(background, RESULT_CHECKS_IPC.mentioned),
    /** Returns whether anything changed. */
    markResultChecks: (ids: readonly string[], mentioned: boolean) =>
      invokeOp(background, RESULT_CHECKS_IPC.mark, ids, mentioned),
    onResultChecksChanged: (callback: (mentioned: string[]) => void) =>
      onDomainEvent(background, RESULT_CHECKS_IPC.changed, callback),

    setTimer: (request: TimerRequest) => invokeOp(background, TIMER_IPC.set, request),
    cancelTimer: (which?: TimerSelector) => invokeOp(background, TIMER_IPC.cancel, which),
    listTimers: () => invokeOp(background, TIMER_IPC.list),
    createReminder: (request: ReminderRequest) => invokeOp(background, TIMER_IPC.reminderCreate, request),
  }
}
