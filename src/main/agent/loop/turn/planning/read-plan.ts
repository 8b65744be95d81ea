/*
 * Turns a received wire plan into one that can run, or gives the parser's reason for refusing it.
 * The steps are normalized, ids are rebound where the ask supports it, the plan is parsed against
 * the ask's tools, earlier steps and live ids, and the parsed steps are then put in order.
 */
import { type PlanParseResult, parseWirePlan } from '../../../../../shared/loop/plan/parse-wire-plan.ts'
import { rebindPlanIds } from '../../../../../shared/loop/plan/rebind-plan-ids.ts'
import type { WirePlan } from '../../../../../shared/loop/plan/wire-plan.ts'
import {
  awaitQuoted,
  holdClaims,
  normalizeStepEffect,
  relocateSelfOpenWaitFor,
  sequenceFileUses,
  sequencePostActLooks,
} from '../../plan/shape-steps.ts'
import { asWireStep } from '../../planner/stream/wire-steps.ts'
import { isGatheringRoute } from '../../policy/routes.ts'
import type { Ask } from '../ask.ts'

/** The ids of the Situation's rows, and of what the ask's steps have opened since. */
function liveIdsOf({ situation, deps }: Ask): Set<string> {
  const rows = [...situation.windows, ...situation.tabs, ...situation.sessions]
  return new Set([...rows.map(({ id }) => id), ...(deps.liveIds?.() ?? [])])
}

/** Parses a plan against what the ask knows now, and shapes its steps for running. */
export function readPlan(ask: Ask, received: WirePlan, turn: number): PlanParseResult {
  const { deps, state, situation } = ask
  const liveIds = liveIdsOf(ask)
  // A step that asWireStep cannot convert stays as it came and is left to the parser.
  const normalized = { ...received, steps: received.steps.map((step) => asWireStep(step) ?? step) }
  const parsed = parseWirePlan(
    deps.rebind ? rebindPlanIds(normalized, liveIds, deps.rebind).wire : normalized,
    {
      tools: Object.keys(deps.tools),
      priorStepIds: state.all.map(({ id }) => id),
      priorReadIds: state.tries
        .filter(({ read, route }) => read && isGatheringRoute(route))
        .map(({ id }) => id),
      artifactIds: ask.artifacts.ids,
      turn,
      situationIds: liveIds,
      focusIds: situation.focus?.map(({ id }) => id) ?? [],
      priorPlans: state.ranPlans,
    },
  )
  // The shaping below needs parsed steps, so a refusal goes back to the caller unchanged.
  if (!parsed.ok) return parsed
  const { interpretation } = parsed.plan
  const steps = parsed.plan.steps.map(normalizeStepEffect).map(relocateSelfOpenWaitFor)
  // The calls work from the inside out: looks after an act are placed first, then file uses, then
  // the waits for quoted results. holdClaims comes last and sees the final order.
  const ordered = awaitQuoted(sequenceFileUses(sequencePostActLooks(steps)), interpretation)
  return { ok: true, plan: { ...parsed.plan, steps: holdClaims(ordered) } }
}
