/*
 * Connects the operation channels to the hub. A report and a delivery state are checked before the
 * hub sees them, while an operation id is passed on as it came.
 */
import { DELIVERY_STATES } from '../../../shared/daily/operations.ts'
import { OPERATIONS_IPC } from '../../../shared/ipc/daily.ts'
import { listOf } from '../../../shared/util/present.ts'
import type { Handle } from '../ipc.ts'
import type { OperationHub } from './hub.ts'
import { isReport } from './records.ts'

export function registerOperationOps(handle: Handle, hub: OperationHub): void {
  handle(OPERATIONS_IPC.get, () => hub.snapshot())
  handle(OPERATIONS_IPC.publish, (_event, report) => (isReport(report) ? hub.publish(report) : null))
  handle(OPERATIONS_IPC.acknowledge, (_event, operationId) => hub.acknowledge(operationId))
  handle(OPERATIONS_IPC.deliver, (_event, ids, wanted) => {
    // An unknown state finds nothing here, so the call answers 0 without reaching the hub.
    const state = DELIVERY_STATES.find((known) => known === wanted)
    return state ? hub.deliver(listOf(ids), state) : 0
  })
}
