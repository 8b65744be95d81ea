import { asObject, numberOr } from '../../../../shared/util/json.ts'
import type { GuideEdgeReply, GuideEdgeRequest } from '../guide-edge.ts'
import { logCoach } from '../run.ts'
import {
  COACH_PLAN_MAX_MILESTONES,
  COACH_PLAN_MIN_MILESTONES,
  type RouteMilestone,
  readRoutePlan,
} from './read-plan.ts'
import { buildPlanAsk, buildPlanRepairAsk } from './texts.ts'

interface RoutePlanRequest {
  ask: string
  /** The instruction that led nowhere, which the new plan must avoid. */
  failedInstruction?: string
  /** Sends one request about the current screen. */
  send(request: Pick<GuideEdgeRequest, 'mode' | 'ask'>): Promise<GuideEdgeReply>
  stale(): boolean
}

function planResponseDebug(reply: GuideEdgeReply): string {
  const cut = (value: unknown, max: number) => String(value ?? '').slice(0, max)
  const quoted = (value: unknown) => JSON.stringify(cut(value, 400))
  const { success, status, reason, error, milestones, _model } = reply
  if (success !== true)
    return `success=false status=${status} reason=${cut(reason, 60)} error=${cut(error, 200)}`
  const step = asObject(reply.step)
  return [
    `milestones=${Array.isArray(milestones) ? `${milestones.length} ${quoted(JSON.stringify(milestones))}` : 'none'}`,
    `accepted=${COACH_PLAN_MIN_MILESTONES}-${COACH_PLAN_MAX_MILESTONES}`,
    `_model=${_model ?? 'none'}`,
    ...(step
      ? [
          `action=${step.action}`,
          ...['say', 'detail', 'answer', 'note'].map((name) => `${name}=${quoted(step[name])}`),
        ]
      : ['step=none']),
  ].join(' ')
}

/**
 * Resolves to null when there is no route to follow. It costs at most four requests: the first, a retry after a
 * server error, one in the older mode, and a repair.
 */
export async function fetchRoutePlan({
  ask,
  failedInstruction,
  send,
  stale,
}: RoutePlanRequest): Promise<RouteMilestone[] | null> {
  const planAsk = buildPlanAsk(ask, failedInstruction)
  let mode: 'plan' | 'coach' = 'plan'
  let reply = await send({ mode, ask: planAsk })
  if (numberOr(reply.status, 0) >= 500 && !stale()) {
    logCoach(`route plan failed status=${reply.status} — one retry`)
    reply = await send({ mode, ask: planAsk })
  }
  if ((reply.status === 404 || reply.kind === 'unknown_mode') && !stale()) {
    logCoach(`route plan: edge has no plan mode (status=${reply.status}) — legacy coach-channel fallback`)
    mode = 'coach'
    reply = await send({ mode, ask: planAsk })
  }
  const read = readRoutePlan(reply)
  if (read.ok) return read.milestones
  const isAnswered = reply.success === true || reply.reason === 'unparseable'
  if (read.singleHop || !isAnswered || stale()) {
    logCoach(`no route plan (${read.problem}): ${planResponseDebug(reply)}`)
    return null
  }

  logCoach(`route plan broke the plan schema (${read.problem}) — one repair request`)
  const bad = read.raw ?? reply.milestones ?? null
  reply = await send({ mode, ask: buildPlanRepairAsk(ask, bad, read.problem, failedInstruction) })
  const repair = readRoutePlan(reply)
  logCoach(
    repair.ok
      ? `route plan repaired: ${repair.milestones.length} milestones`
      : `no route plan (${repair.problem}): ${planResponseDebug(reply)}`,
  )
  return repair.ok ? repair.milestones : null
}
