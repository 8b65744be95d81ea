import { isArtifactId, isHandleId } from '../../src/shared/loop/plan/ids.ts'
import { parseWirePlan } from '../../src/shared/loop/plan/parse-wire-plan.ts'
import { MAX_PLAN_STEPS, type WirePlan, wirePlanSchema } from '../../src/shared/loop/plan/wire-plan.ts'
import { type Reading, readWith } from '../model/structured.ts'
import type { PlannerRequest } from './request.ts'

const ADVICE: Record<string, string> = {
  bad_input: "A step's input must be empty or the JSON text of one object.",
  bad_referent: 'Use only handles that you were shown.',
  bad_destination:
    'A destination needs a `from`, and an id that is a handle, a path, a URL, a mail address, "app:NAME" or "person:NAME".',
  bad_content: 'Each content item needs an id of its own.',
  cycle: 'Steps must not wait for each other.',
  duplicate_id: 'Each step needs an id of its own.',
  too_many_steps: `A plan has at most ${MAX_PLAN_STEPS} steps.`,
  unknown_after: '`after` may name only steps of this plan.',
  unknown_tool: 'Use only the listed tools.',
}

/**
 * Refuses what the application's parser would refuse, which saves a turn. Only the application knows which ids are
 * still live, so every id that the model was shown counts as live here.
 */
export function readPlan(reply: unknown, { situation, log }: PlannerRequest): Reading<WirePlan> {
  const words =
    JSON.stringify([situation, log.map(({ results }) => results)])
      .replace(/\\./g, ' ')
      .match(/[\w-]+/g) ?? []
  const parsed = parseWirePlan(reply, {
    tools: situation.tools,
    priorStepIds: log.flatMap(({ results }) => results.map(({ id }) => id)),
    artifactIds: words.filter(isArtifactId),
    turn: log.length + 1,
    situationIds: words.filter(isHandleId),
    focusIds: situation.focus?.map(({ id }) => id) ?? [],
    priorPlans: [],
  })
  if (!parsed.ok)
    return { ok: false, reason: `${parsed.reason}. ${ADVICE[parsed.reason.split(':')[0]!] ?? ''}`.trim() }

  const { steps, ask, next } = parsed.plan
  const workWasDone = log.some(({ results }) => results.length > 0)
  if (steps.length === 0 && !ask && !(next === 'done' && workWasDone)) {
    return { ok: false, reason: 'empty_plan. Write a step, an answer or a question.' }
  }
  return readWith(wirePlanSchema)(reply)
}
