import {
  isArtifactId,
  isEmailAddress,
  isFilePath,
  isHandleId,
  isUrl,
  isWorldId,
} from '../../src/shared/loop/plan/ids.ts'
import { parseWirePlan } from '../../src/shared/loop/plan/parse-wire-plan.ts'
import { PLANNER_TOOLS } from '../../src/shared/loop/plan/tools/table.ts'
import {
  CHECK_KINDS,
  CONFIDENCES,
  CONTENT_SOURCES,
  DESTINATION_KINDS,
  EFFECTS,
  INTERPRETATION_MODES,
  isOneOf,
  LOOP_TOOL_NAMES,
  PROVENANCES,
  SPEAK_VALUES,
  STOP_VALUES,
} from '../../src/shared/loop/plan/vocabulary.ts'
import {
  emptyInterpretation,
  MAX_PLAN_STEPS,
  type WirePlan,
  wirePlanSchema,
} from '../../src/shared/loop/plan/wire-plan.ts'
import { asObject, type JsonObject, textOr } from '../../src/shared/util/json.ts'
import { objectsOf } from '../../src/shared/util/present.ts'
import { parseWrittenJson, type Reading, readWith } from '../model/structured.ts'
import type { PlannerRequest } from './request.ts'

const listed = (words: readonly string[]): string => words.join(', ')

const ADVICE: Record<string, string | undefined> = {
  bad_shape: 'That member is missing or of the wrong type. Write every member, as in the examples.',
  bad_input: "A step's input must be empty or the JSON text of one object.",
  bad_effect: `An effect is one of ${listed(EFFECTS)}.`,
  bad_check: `A check is one of ${listed(CHECK_KINDS)}.`,
  bad_interpretation: 'Write every member of the interpretation, as in the examples.',
  bad_mode: `A mode is one of ${listed(INTERPRETATION_MODES)}.`,
  bad_speak: `\`speak\` is one of ${listed(SPEAK_VALUES)}.`,
  bad_referent: `Use only handles that you were shown and whose window, tab or session is still open. A referent's \`from\` is one of ${listed(PROVENANCES)}, and its \`confidence\` one of ${listed(CONFIDENCES)}.`,
  bad_destination: `A destination's \`kind\` is empty or one of ${listed(DESTINATION_KINDS)}, its \`from\` is one of ${listed(PROVENANCES)}, and its \`id\` is a live handle, a path, a URL, a mail address, "app:NAME" or "person:NAME".`,
  bad_content: `Each content item needs an id of its own, and a \`from\` that is one of ${listed(CONTENT_SOURCES)}.`,
  bad_constraints: `\`stop_before\` is empty or one of ${listed(STOP_VALUES)}.`,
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

const ID_FORMS = [isHandleId, isArtifactId, isWorldId, isFilePath, isUrl, isEmailAddress]
const hasIdForm = (name: string): boolean => ID_FORMS.some((hasForm) => hasForm(name))

/**
 * Models often write a plain name as the destination's id, such as an app's, a person's, a note's or a file's, or only the
 * display name. A person is named by it. Anything else is where the plan's changes go.
 */
function withDestinationId(interpretation: JsonObject, steps: readonly JsonObject[]): JsonObject {
  const destination = asObject(interpretation.destination)
  const kind = textOr(destination?.kind, '')
  const named = [destination?.id, destination?.display].map((name) => textOr(name, '').trim())
  const id = named.find((name) => name && name !== 'front')
  if (!kind || !id || hasIdForm(named[0]!)) return interpretation
  const withId = (id: string) => ({ ...interpretation, destination: { ...destination, id } })
  if (kind === 'person' || kind === 'channel')
    return withId(hasIdForm(id) ? id : `person:${id.replace(/\s+/g, '-')}`)
  const targets = steps
    .filter(({ effect }) => effect !== 'read')
    .map(({ target }) => textOr(target, '').trim())
  const place = kind === 'app' ? undefined : [...named, ...targets].find(hasIdForm)
  return withId(place ?? `app:${id}`)
}

const word = (value: unknown): string => textOr(value, '').trim().toLowerCase()
const texts = (value: unknown = []) => (typeof value === 'string' ? [value].filter(Boolean) : value)

/** A step without its effect counts as a read, which the user is not asked about, so a gated step must name it. */
function effectOf(tool: string, effect: unknown): string | null {
  const isGated = isOneOf(LOOP_TOOL_NAMES, tool) && PLANNER_TOOLS[tool].gated
  return word(effect) || (isGated ? null : 'read')
}

function stepToSchema(given: JsonObject): JsonObject {
  const { tool, uses, after, ...step } = withoutNulls(given)
  const input = asObject(step.input) ?? asObject(parseWrittenJson(textOr(step.input, '')))
  return {
    ...step,
    tool: word(tool),
    effect: effectOf(word(tool), step.effect),
    ...(input && { input: JSON.stringify(input) }),
    uses: texts(uses),
    after: texts(after),
  }
}

/** Earlier versions of the application read `partial` of the answer. */
const markedPartial = (step: ReturnType<typeof stepToSchema>) =>
  step.tool === 'answer'
    ? {
        ...step,
        input: JSON.stringify({ ...asObject(parseWrittenJson(textOr(step.input, ''))), partial: true }),
      }
    : step

/**
 * A server that ignores the schema may write null for an empty member, one text in place of a list, and an object in place
 * of its JSON text.
 */
function toSchema(reply: unknown): unknown {
  const plan = asObject(reply)
  if (!plan || !Array.isArray(plan.steps)) return reply
  const steps = objectsOf(plan.steps).map(stepToSchema)
  const interpretation =
    asObject(plan.interpretation) && asObject(withEmpties(plan.interpretation, EMPTY_INTERPRETATION))
  return {
    ...withoutNulls(plan),
    ...(typeof plan.ask === 'string' && { ask: { question: plan.ask } }),
    ...(interpretation && { interpretation: withDestinationId(interpretation, steps) }),
    next: word(plan.next) === 'continue' ? 'continue' : 'done',
    steps: interpretation && textOr(interpretation.lacks, '') ? steps.map(markedPartial) : steps,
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
