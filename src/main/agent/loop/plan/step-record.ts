/*
 * Turns a planned step and the reading of the ask into the record that the gate judges. The step's
 * effect decides how much goes in: one outside COMMIT_EFFECTS carries neither destination nor
 * approvals. That effect is taken as it stands, so a value from relayEffect counts here only once
 * the caller has put it into the step.
 */
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { channelOf } from '../../../../shared/loop/plan/loop-plan.ts'
import type { Channel, Effect, Provenance, StopBefore } from '../../../../shared/loop/plan/vocabulary.ts'
import { COMMIT_EFFECTS, isOneOf } from '../../../../shared/loop/plan/vocabulary.ts'
import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import { type OneShotApproval, orderedApprovals } from '../../../../shared/safety/approvals.ts'

/** What the action gate judges for a planned step. */
export interface StepRecord {
  effect: Effect
  effect_from: 'plan'
  plan_effect: Effect
  channel: Channel
  act: 'step'
  destination?: { id: string; display: string; from: Provenance }
  host: Record<string, never>
  reversible: boolean
  user_said: { stop_before?: StopBefore; approved: OneShotApproval[] }
  /**
   * Left out, rather than empty, when there are no grants.
   */
  standing_approvals?: readonly StandingGrant[]
}

export function stepRecord(
  step: LoopStep,
  interpretation: PlanInterpretation | undefined,
  standingApprovals: readonly StandingGrant[] = [],
): StepRecord {
  const commits = isOneOf(COMMIT_EFFECTS, step.effect)
  const destination = commits ? interpretation?.destination : undefined
  // A stop_before is passed on whatever the effect and outweighs an order: with both set, approved
  // stays empty.
  const { stop_before, ordered } = interpretation?.constraints ?? {}
  return {
    effect: step.effect,
    effect_from: 'plan',
    plan_effect: step.effect,
    channel: (interpretation && step.channel) || channelOf(step),
    act: 'step',
    ...(destination && {
      destination: { id: destination.id, display: destination.display, from: destination.from },
    }),
    host: {},
    reversible: step.effect !== 'delete',
    user_said: stop_before
      ? { stop_before, approved: [] }
      : { approved: commits ? orderedApprovals(ordered, destination?.from) : [] },
    ...(standingApprovals.length > 0 && { standing_approvals: standingApprovals }),
  }
}
