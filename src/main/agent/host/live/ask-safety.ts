/*
 * Sets up the safety state that asks share and hands it out as one object. The outflows feed both
 * the judge of controls and the gate's outflow check, so both see the same record of an ask. The
 * standing approvals are kept per account and read by the gate through a function. The lifecycle
 * clears and disposes of what is stored here.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { createCallAsUser } from '../../../backend/call-as-user.ts'
import { perAccount } from '../../../lifecycle/kept.ts'
import { createOrdersReader } from '../../../safety/orders/orders-reader.ts'
import { createOutflows } from '../../../safety/outflow/outflows.ts'
import { createControlJudge } from '../../../safety/verdicts/control-judge.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { StandingApprovalsStore } from '../../loop/confirm/standing-approvals.ts'
import type { LoopDeps } from '../../loop/turn/deps.ts'
import type { AgentDeps } from '../agent-deps.ts'
import { createActionGate } from './action-gate.ts'
import { judgeByOrders } from './judge-by-orders.ts'

interface AskSafetyParts {
  log: Pick<ActionLog, 'append'>
  /** Shows the confirm card. */
  confirm: LoopDeps['confirm']
}

export type AskSafety = ReturnType<typeof installAskSafety>

/** What an ask may do and send: the gate, the user's standing approvals, and what each ask has read. */
export function installAskSafety(
  { lifecycle, verdicts, backend }: Pick<AgentDeps, 'lifecycle' | 'verdicts' | 'backend'>,
  { log, confirm }: AskSafetyParts,
) {
  const outflows = createOutflows(createOrdersReader(createCallAsUser(backend.access)))
  // The eraser names the constant that is still being assigned. That works because it runs later,
  // when the store exists.
  const standingApprovals: StandingApprovalsStore = perAccount(
    lifecycle.keepApart('approvals', { memory: () => standingApprovals.eraseAll() }),
    (storagePath) => new StandingApprovalsStore({ storagePath }),
    (store) => store.dispose(),
  )
  const gate = createActionGate({
    log,
    // Asks the store each time, so the gate follows changes and a switch of account.
    standingApprovals: () => standingApprovals.listActive(),
    confirm,
    judge: judgeByOrders(createControlJudge(verdicts.runVerdict), outflows),
    outflow: outflows.of,
  })

  // Earlier versions wrote what was sent into a file that nothing read.
  lifecycle.onStart('agent', () => rm(join(lifecycle.placeOf('actionLog'), 'effects.jsonl'), { force: true }))
  lifecycle.onCleanUp('will-quit', 'agent', () => standingApprovals.dispose())
  // The `confirm` in the gate replaces the plain one that was passed in. Calling the plain one
  // would show the card but leave no token after a yes.
  return { ...gate, outflows, standingApprovals }
}
