/** Turns the planner's untrusted reply into a plan that the loop can run, or refuses it with a reason. */
import { z } from 'zod'
import { asObject, type JsonObject, parseJson, textOr } from '../../util/json.ts'
import type { BindingContext } from './binding.ts'
import { withOwnText } from './content-text.ts'
import { hasCycle, upstreamOf } from './dependencies.ts'
import { freeStepId, isHandleId } from './ids.ts'
import { type Parsed, parseInterpretation, type Refused, refused } from './interpretation.ts'
import { channelOf, type LoopPlan, type LoopStep, planSignature } from './loop-plan.ts'
import { mapStrings, relinkRefs } from './references.ts'
import { renameSourceSteps, repairStepIds } from './repair-step-ids.ts'
import { PLANNER_TOOLS } from './tools/table.ts'
import {
  CHANNELS,
  CHECK_KINDS,
  EFFECTS,
  type Effect,
  isOneOf,
  LOOP_TOOL_NAMES,
  type LoopToolName,
  RECEIPT_CHECK_KINDS,
} from './vocabulary.ts'
import { type CheckSpec, MAX_PLAN_STEPS, type WireStep, wirePlanSchema } from './wire-plan.ts'

export interface PlanParseContext {
  /** The names of the tools offered in this ask. */
  tools: Iterable<string>
  priorStepIds: Iterable<string>
  /** The earlier steps that only gathered data. */
  priorReadIds?: Iterable<string>
  artifactIds: Iterable<string>
  turn: number
  /** The handle ids that are live in this ask. */
  situationIds: Iterable<string>
  focusIds: Iterable<string>
  /** The `planSignature` of each plan already run, oldest first. */
  priorPlans: Iterable<string>
}

export type PlanParseResult = { ok: true; plan: LoopPlan } | Refused

const SAY_MAX = 160

// The interpretation has refusal reasons of its own.
const outerSchema = wirePlanSchema.extend({ interpretation: z.unknown().optional() })

export function parseWirePlan(value: unknown, context: PlanParseContext): PlanParseResult {
  const shaped = outerSchema.safeParse(value)
  if (!shaped.success) return refused('bad_shape', shaped.error.issues[0]?.path.join('.') || 'plan')
  if (shaped.data.steps.length > MAX_PLAN_STEPS) return refused('too_many_steps')
  const wire = repairStepIds(shaped.data)

  const ids = wire.steps.map((step) => step.id)
  const duplicate = ids.find((id, index) => ids.indexOf(id) !== index)
  if (duplicate) return refused('duplicate_id', duplicate)
  if (hasCycle(wire.steps)) return refused('cycle')

  const priorIds = new Set(context.priorStepIds)
  const scope = {
    steps: wire.steps,
    priorIds,
    tools: new Set(context.tools),
    reassigned: reassign(ids, priorIds, context.turn),
    repaired: new Map(shaped.data.steps.map(({ id }, index) => [id, ids[index]!])),
  }
  const steps: LoopStep[] = []
  for (const given of wire.steps) {
    const step = parseStep(given, scope)
    if (!step.ok) return step
    steps.push(step.value)
  }
  // The card shows one answer, so a second would replace the first.
  if (steps.filter(({ tool }) => tool === 'answer').length > 1) return refused('two_answers')

  const relinked = renameSourceSteps(wire.interpretation, (id) => scope.reassigned.get(id) ?? id)
  const parsed =
    wire.interpretation == null
      ? undefined
      : parseInterpretation(relinked, bindingContextOf(steps, priorIds, context))
  if (parsed && !parsed.ok) return parsed
  const interpretation = parsed?.value
  const plan: LoopPlan = {
    steps: steps.map((step) => withOwnText(step, interpretation)),
    ack: wire.ack,
    reading: wire.reading,
    next: wire.next,
    ...(interpretation && { interpretation }),
    ...(wire.ask.question.trim() && { ask: wire.ask }),
  }
  return repeatsEarlierPlan(plan, [...context.priorPlans]) ? refused('repeated_plan') : { ok: true, plan }
}

/** An ask has one id space, so a step that reuses an id of an earlier turn gets a fresh one. */
function reassign(ids: string[], priorIds: ReadonlySet<string>, turn: number): Map<string, string> {
  const taken = new Set([...priorIds, ...ids])
  const reassigned = new Map<string, string>()
  for (const id of ids.filter((id) => priorIds.has(id))) {
    const fresh = freeStepId(`${id.slice(0, 10)}_t${turn}`, taken)
    taken.add(fresh)
    reassigned.set(id, fresh)
  }
  return reassigned
}

interface StepScope {
  steps: WireStep[]
  priorIds: ReadonlySet<string>
  tools: ReadonlySet<string>
  reassigned: ReadonlyMap<string, string>
  /** The ids as the planner wrote them, to those that follow the pattern. */
  repaired: ReadonlyMap<string, string>
}

function parseStep(
  given: WireStep,
  { steps, priorIds, tools, reassigned, repaired }: StepScope,
): Parsed<LoopStep> {
  const tool = given.tool.trim()
  if (!isOneOf(LOOP_TOOL_NAMES, tool) || !tools.has(tool)) return refused('unknown_tool', tool)
  const givenInput = given.input.trim() ? asObject(parseJson(given.input)) : {}
  if (!givenInput) return refused('bad_input', given.id)
  const planned = given.effect.trim() || 'read'
  if (!isOneOf(EFFECTS, planned)) return refused('bad_effect', given.id)
  const badCheck = [...given.wait_for, ...given.done_when].find(({ kind }) => !isOneOf(CHECK_KINDS, kind))
  if (badCheck) return refused('bad_check', badCheck.kind)
  const inPlan = (id: string) => steps.some((step) => step.id === id)
  const unknownLink = given.after.find((id) => !inPlan(id) && !priorIds.has(id))
  if (unknownLink !== undefined) return refused('unknown_after', unknownLink)

  const upstream = upstreamOf(given, steps)
  const renamed = (id: string) => reassigned.get(id) ?? id
  // A reused id that is not upstream still means the earlier turn's step.
  const linked = (id: string) => (upstream.has(id) ? renamed(id) : id)
  const relink = (text: string) => relinkRefs(text, (id) => linked(repaired.get(id) ?? id))
  const checkOf = ({ kind, target: untrimmed, value }: CheckSpec): CheckSpec => {
    const target = untrimmed.trim()
    if (!isOneOf(RECEIPT_CHECK_KINDS, kind)) return { kind, target: relink(target), value: relink(value) }
    return { kind, target: target === given.id ? renamed(target) : linked(target), value }
  }

  const skill = given.skill?.trim()
  const input: JsonObject = { ...(skill && { skill }), ...mapStrings(givenInput, relink) }
  const action = relink(given.action.trim())
  const target = relink(given.target.trim())
  const say = given.say.trim().slice(0, SAY_MAX)
  return {
    ok: true,
    value: {
      id: renamed(given.id),
      tool,
      ...(action && { action }),
      ...(target && { target }),
      ...(given.text.trim() && { text: relink(given.text) }),
      input,
      uses: given.uses.map(linked),
      // Steps of earlier turns have ended, and the batch would wait for them in vain.
      after: given.after.filter(inPlan).map(renamed),
      wait_for: given.wait_for.map(checkOf),
      done_when: given.done_when.map(checkOf),
      effect: effectOf(tool, action || textOr(input.action, ''), planned),
      ...(say && { say }),
      channel: isOneOf(CHANNELS, given.channel) ? given.channel : channelOf({ tool, input }),
      ...(given.content_ref && { content_ref: given.content_ref }),
    },
  }
}

/** The gate judges a step by its effect, so an action that always changes or deletes cannot be labelled lower. */
function effectOf(tool: LoopToolName, action: string, planned: Effect): Effect {
  const least = PLANNER_TOOLS[tool].actions?.[action.trim().toLowerCase()]?.leastEffect
  return least && (planned === 'read' || planned === 'change') ? least : planned
}

/** Reading the same thing again is useful once another plan has run in between. */
function repeatsEarlierPlan(plan: LoopPlan, priorPlans: string[]): boolean {
  if (plan.steps.length === 0) return false
  const signature = planSignature(plan)
  return plan.steps.every((step) => step.effect === 'read')
    ? priorPlans.at(-1) === signature
    : priorPlans.includes(signature)
}

/** Their output says what they did, also when they change nothing. */
const REPORTING_TOOLS: readonly LoopToolName[] = ['open', 'computer', 'guide']

function bindingContextOf(
  steps: LoopStep[],
  priorIds: ReadonlySet<string>,
  context: PlanParseContext,
): BindingContext {
  const changes = steps.filter((step) => step.effect !== 'read')
  const gated = changes.filter((step) => PLANNER_TOOLS[step.tool].gated)
  const targetsOf = (tool: LoopToolName) =>
    gated.flatMap((step) => (step.tool === tool && step.target ? [step.target] : []))
  return {
    situation: new Set(context.situationIds),
    artifacts: new Set(context.artifactIds),
    focus: new Set(context.focusIds),
    steps: new Set([...priorIds, ...steps.map((step) => step.id)]),
    sources: new Set([
      ...(context.priorReadIds ?? []),
      ...steps
        .filter(({ tool, effect }) => effect === 'read' && !REPORTING_TOOLS.includes(tool))
        .map(({ id }) => id),
    ]),
    // Only handles can be stale. An app name is a valid target although it binds to nothing.
    actingTargets: new Set(
      steps.flatMap((step) => (step.target && isHandleId(step.target) ? [step.target] : [])),
    ),
    fileTarget: targetsOf('files')[0],
    gatedScreen: targetsOf('computer').find(isHandleId),
    gatedService: targetsOf('service')[0],
    readsOnly: changes.length === 0,
    gated: gated.length > 0,
  }
}
