import {
  isArtifactId,
  isEmailAddress,
  isFilePath,
  isHandleId,
  isUrl,
  isWorldId,
} from '../../src/shared/loop/plan/ids.ts'
import { parseWirePlan } from '../../src/shared/loop/plan/parse-wire-plan.ts'
import {
  emptyInterpretation,
  MAX_PLAN_STEPS,
  type WirePlan,
  wirePlanSchema,
} from '../../src/shared/loop/plan/wire-plan.ts'
import { asObject, type JsonObject, textOr } from '../../src/shared/util/json.ts'
import { objectsOf } from '../../src/shared/util/present.ts'
import { type Reading, readWith } from '../model/structured.ts'
import type { PlannerRequest } from './request.ts'

const ADVICE: Record<string, string | undefined> = {
  bad_input: "A step's input must be empty or the JSON text of one object.",
  bad_referent: 'Use only handles that you were shown and whose window, tab or session is still open.',
  bad_destination:
    'A destination needs a `from`, and an id that is a handle, a path, a URL, a mail address, "app:NAME" or "person:NAME".',
  bad_content: 'Each content item needs an id of its own.',
  cycle: 'Steps must not wait for each other.',
  duplicate_id: 'Each step needs an id of its own.',
  repeated_plan:
    'This plan has run already, and its results are above. Write only what is missing, take another way, or answer.',
  too_many_steps: `A plan has at most ${MAX_PLAN_STEPS} steps.`,
  two_answers: 'Write everything into one answer step.',
  unknown_after: '`after` may name only steps of this plan.',
  unknown_tool: 'Use only the listed tools.',
}

/** Adds what to do about it to the reason with which the plan parser, here or in the application, refused a plan. */
export function explained(reason: string): string {
  const advice = ADVICE[reason.split(':')[0]!]
  return advice ? `${reason}. ${advice}` : reason
}

const withoutNulls = (object: JsonObject): JsonObject =>
  Object.fromEntries(Object.entries(object).filter(([, value]) => value !== null))

const EMPTY_INTERPRETATION = { ...emptyInterpretation('do', 'result'), mode: '', speak: '' }

/** The value with its empty counterpart in place of each null. */
function withEmpties(given: unknown, empty: unknown): unknown {
  if (given === null) return empty ?? ''
  if (Array.isArray(given)) return given.map((item) => withEmpties(item, {}))
  const fields = asObject(given)
  if (!fields) return given
  return Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [name, withEmpties(value, asObject(empty)?.[name])]),
  )
}

const DESTINATION_PREFIX = new Map<unknown, string>([
  ['app', 'app:'],
  ['person', 'person:'],
  ['channel', 'person:'],
])
const ID_FORMS = [isHandleId, isArtifactId, isWorldId, isFilePath, isUrl, isEmailAddress]

/**
 * Models often write the plain name of an app, a person or a channel as the destination's id, or only the display name
 * of a person.
 */
function withDestinationId(interpretation: JsonObject): JsonObject {
  const destination = asObject(interpretation.destination)
  const prefix = DESTINATION_PREFIX.get(destination?.kind)
  const id = [destination?.id, prefix === 'person:' && destination?.display]
    .map((name) => textOr(name, '').trim())
    .find(Boolean)
  if (!prefix || !id || ID_FORMS.some((hasForm) => hasForm(id))) return interpretation
  const name = prefix === 'app:' ? id : id.replace(/\s+/g, '-')
  return { ...interpretation, destination: { ...destination, id: prefix + name } }
}

/** A server that ignores the schema may write null for an empty member, and an object in place of its JSON text. */
function toSchema(reply: unknown): unknown {
  const plan = asObject(reply)
  if (!plan || !Array.isArray(plan.steps)) return reply
  // A step without its effect counts as a read, which the user is not asked about, so a null stays and is refused.
  const steps = objectsOf(plan.steps).map(
    (step): JsonObject => ({
      ...withoutNulls(step),
      ...(step.effect === null && { effect: null }),
    }),
  )
  const interpretation =
    asObject(plan.interpretation) && asObject(withEmpties(plan.interpretation, EMPTY_INTERPRETATION))
  return {
    ...withoutNulls(plan),
    ...(interpretation && { interpretation: withDestinationId(interpretation) }),
    steps: steps.map((step) =>
      asObject(step.input) ? { ...step, input: JSON.stringify(step.input) } : step,
    ),
  }
}

/**
 * Refuses what the application's parser would refuse, which saves a turn. Only the application knows which ids are
 * still live, so every id that the model was shown counts as live here.
 */
export function readPlan(written: unknown, { situation, log }: PlannerRequest): Reading<WirePlan> {
  const reply = toSchema(written)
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
  if (!parsed.ok) return { ok: false, reason: explained(parsed.reason) }

  const { steps, ask, next } = parsed.plan
  const workWasDone = log.some(({ results }) => results.length > 0)
  if (steps.length === 0 && !ask && !(next === 'done' && workWasDone)) {
    return { ok: false, reason: 'empty_plan. Write a step, an answer or a question.' }
  }
  return readWith(wirePlanSchema)(reply)
}
