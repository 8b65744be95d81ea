import { rm } from 'node:fs/promises'
import { perAccount } from '../../../lifecycle/kept.ts'
import { createOutflows } from '../../../safety/outflow/outflows.ts'
import { createControlJudge } from '../../../safety/verdicts/control-judge.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { StandingApprovalsStore } from '../../loop/confirm/standing-approvals.ts'
import type { LoopDeps } from '../../loop/turn/deps.ts'
import type { AgentDeps } from '../agent-deps.ts'
import { createActionGate } from './action-gate.ts'

interface AskSafetyParts {
  log: Pick<ActionLog, 'append'>
  /** Shows the confirm card. */
  confirm: LoopDeps['confirm']
}

export type AskSafety = ReturnType<typeof installAskSafety>

/** What an ask may do and send: the gate, the user's standing approvals, and what each ask has read. */
export function installAskSafety(
  { lifecycle, verdicts }: Pick<AgentDeps, 'lifecycle' | 'verdicts'>,
  { log, confirm }: AskSafetyParts,
) {
  const outflows = createOutflows()
  const standingApprovals: StandingApprovalsStore = perAccount(
    lifecycle.keepApart('approvals', { memory: () => standingApprovals.eraseAll() }),
    (storagePath) => new StandingApprovalsStore({ storagePath }),
    (store) => store.dispose(),
  )
  const forgetSent = () => rm(sentRecord, { force: true })
  const sentRecord: string = lifecycle.keep('sentRecord', { asks: forgetSent, memory: forgetSent })
  const gate = createActionGate({
    ledgerPath: sentRecord,
    log,
    standingApprovals: () => standingApprovals.listActive(),
    confirm,
    judge: createControlJudge(verdicts.runVerdict),
    outflow: outflows.of,
  })

  lifecycle.onCleanUp('will-quit', 'agent', () => standingApprovals.dispose())
  return { ...gate, outflows, standingApprovals }
}
