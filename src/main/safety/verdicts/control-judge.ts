import type { RunVerdict } from '../../../shared/safety/run-verdict.ts'
import type { LoopGateDeps } from '../gate/loop-gate.ts'

/** Creates the loop gate's hook that asks what pressing a control does. */
export function createControlJudge(runVerdict: RunVerdict): NonNullable<LoopGateDeps['judge']> {
  return async ({ is_default_button, plan_effect, label = '', ...facts }, gateMode, act) => {
    const control = { ...facts, label, isDefault: is_default_button, planEffect: plan_effect }
    const { status, mode, answers } = await runVerdict(
      'control',
      { observed: {}, control },
      { askId: act.ask_id, stepId: act.step_id, ...(gateMode !== 'enforce' && { mode: 'shadow' }) },
    )
    // A shadow verdict must not let a press through.
    const answer = mode === 'live' ? answers.control_commits : undefined
    return { band: answer?.band ?? 'abstain', choice: answer?.choice, status }
  }
}
