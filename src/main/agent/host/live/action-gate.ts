/*
 * Joins three things that have to share state: the verdict on a whole step, the gate for single
 * actions, and the confirm card. A yes passes through `confirm`, which leaves a token in the gate,
 * and the next matching commit can use it. The ledger given to the gate is also what
 * `committedEffects` counts.
 */
import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import { createEffectLedger } from '../../../safety/gate/effect-ledger.ts'
import { isCommitEffect } from '../../../safety/gate/facts/vocabulary.ts'
import { createLoopGate, type LoopGateDeps } from '../../../safety/gate/loop-gate.ts'
import { decide } from '../../../safety/gate/rules/decide.ts'
import { gateLogFields } from '../../../safety/gate/rules/log-fields.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import type { LoopDeps } from '../../loop/turn/deps.ts'

interface ActionGateDeps extends Pick<LoopGateDeps, 'judge' | 'outflow'> {
  log: Pick<ActionLog, 'append'>
  standingApprovals(): readonly StandingGrant[]
  confirm: LoopDeps['confirm']
}

/** Connects the safety gate to the loop: whole steps are judged here, and a computer step's actions by `loopGate`. */
export function createActionGate({
  log,
  standingApprovals,
  judge,
  outflow,
  confirm: askUser,
}: ActionGateDeps) {
  const ledger = createEffectLedger()
  const loopGate = createLoopGate({
    mode: 'enforce',
    ledger,
    standingApprovals,
    judge,
    outflow,
    log: log.append,
  })

  const judgeStep: LoopDeps['judgeStep'] = (ask_id, step, record) => {
    // The approvals are read at each step, so one that was withdrawn no longer counts.
    const decided = decide(record, { standingApprovals: standingApprovals() })
    log.append({
      t: 'gate',
      ask_id,
      at: Date.now(),
      step,
      gate: gateLogFields('step', loopGate.mode, record, decided),
    })
    return decided
  }

  /** A yes to a card of the running computer step approves one commit of that step. */
  const confirm: LoopDeps['confirm'] = async (request) => {
    const answer = await askUser(request)
    const act = loopGate.current()
    // A yes to a card of another ask or step is still returned to the caller, but leaves no token.
    if (answer !== true || act?.ask_id !== request.ask_id || act.step_id !== request.step.id) return answer
    // The card's effect comes first. The planned effect is the fallback when the card's is not a
    // commit, and with neither there is no token.
    const effect = [request.step.effect, act.plan_effect].find(isCommitEffect)
    if (effect) loopGate.grantToken({ effect, destination: act.destination?.id || act.destination?.display })
    return answer
  }

  return { loopGate, judgeStep, confirm, committedEffects: (askId: string) => ledger.rows(askId).length }
}
