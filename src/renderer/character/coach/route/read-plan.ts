import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { GuideEdgeReply } from '../guide-edge.ts'

export const COACH_PLAN_MIN_MILESTONES = 2
export const COACH_PLAN_MAX_MILESTONES = 8
const MILESTONE_MAX = 160

export interface RouteMilestone {
  goal: string
  /** What the screen shows when the goal is reached. May be empty. */
  signature: string
}

type RoutePlanCheck =
  { ok: true; milestones: RouteMilestone[] } | { ok: false; problem: string; singleHop: boolean }

const refused = (problem: string, singleHop = false): RoutePlanCheck => ({ ok: false, problem, singleHop })
const encodedStructure = (text: string) => /^(?:\{.*\}|\[.*\])$/s.test(text.trim())
const cleanPlanText = (value: unknown) => oneLine(trimmedText(value))

function milestoneListOf(value: unknown): unknown[] | null {
  const list = asObject(value)?.milestones ?? value
  return Array.isArray(list) ? list : null
}

/** Returns the problem as a string. */
function milestoneOf(item: unknown): RouteMilestone | string {
  const parts = typeof item === 'string' ? item.split('::') : null
  const given = parts ? { goal: parts[0], signature: parts.slice(1).join('::') } : asObject(item)
  if (!given) return 'a milestone is not a string'
  if (typeof given.goal !== 'string') return 'a milestone has no goal text'
  const [goal, signature] = [cleanPlanText(given.goal), cleanPlanText(given.signature)]
  if (!goal) return 'a milestone is empty'
  if (encodedStructure(goal) || encodedStructure(signature))
    return 'a milestone holds encoded JSON instead of a sentence'
  if (goal.length > MILESTONE_MAX) return `a milestone is longer than ${MILESTONE_MAX} characters`
  return { goal, signature: signature.slice(0, MILESTONE_MAX) }
}

function checkRoutePlan(value: unknown): RoutePlanCheck {
  const read = milestoneListOf(value)?.map(milestoneOf)
  if (!read) return refused('no milestones array')
  const problem = read.find((each) => typeof each === 'string')
  if (problem) return refused(problem)
  if (read.length === 1) return refused('one milestone (no route)', true)
  if (read.length < COACH_PLAN_MIN_MILESTONES) return refused('no milestones')
  if (read.length > COACH_PLAN_MAX_MILESTONES)
    return refused(`more than ${COACH_PLAN_MAX_MILESTONES} milestones`)
  return { ok: true, milestones: read.filter((each) => typeof each !== 'string') }
}

/** Splices in the plans that a model wrote as JSON text inside a milestone. Null when one of them is not a plan. */
function unwrapEncodedPlan(value: unknown): unknown[] | null {
  const pieces = milestoneListOf(value)?.map((item) => {
    const encoded =
      typeof item === 'string' &&
      item
        .split('::')
        .map((_part, at, parts) => parts.slice(at).join('::'))
        .find(encodedStructure)
    return encoded ? milestoneListOf(parseJson(encoded)) : [item]
  })
  return pieces?.every((piece) => piece !== null) ? pieces.flat() : null
}

/** The places where a backend without the plan mode puts a plan. */
function stepPlanValues(reply: GuideEdgeReply): unknown[] {
  const { plan, answer, say, detail, note } = asObject(reply.step) ?? {}
  const encoded = [answer, say, detail, note].map((text) => trimmedText(text)).filter(encodedStructure)
  return [...[asObject(plan)?.checklist].filter(Array.isArray), ...encoded.map(parseJson).filter(Boolean)]
}

/** `raw` is the value that was checked. Of several bad ones it is the first. */
export function readRoutePlan(reply: GuideEdgeReply): RoutePlanCheck & { raw: unknown } {
  if (reply.success !== true) return { ...refused('no answer'), raw: null }
  const candidates = [...[reply.milestones].filter(Array.isArray), ...stepPlanValues(reply)]
  for (const raw of candidates) {
    const good = [raw, unwrapEncodedPlan(raw)].map(checkRoutePlan).find(({ ok }) => ok)
    if (good) return { ...good, raw }
  }
  const [raw = null] = candidates
  return { ...checkRoutePlan(raw), raw }
}
