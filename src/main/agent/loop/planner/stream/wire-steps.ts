import { isHandleId, isWorldId } from '../../../../../shared/loop/plan/ids.ts'
import { closesApp, type LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import { hasReference } from '../../../../../shared/loop/plan/references.ts'
import { type CheckSpec, type WireStep, wireStepSchema } from '../../../../../shared/loop/plan/wire-plan.ts'
import { READ_TOOLS } from '../../../../../shared/loop/steps.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../../shared/util/json.ts'
import { READ_ONLY_FILES_ACTIONS } from '../../plan/shape-steps.ts'
import { firstStepAt, objectAt } from './partial-json.ts'

const EARLY_TOOLS = [...READ_TOOLS, 'open', 'files', 'service']

/** Trims a check, and moves an address that the planner put into the target of "url_is" to its value. */
export function normalizeWireCheck<Check>(check: Check): CheckSpec | Check {
  const fields = asObject(check)
  if (!fields) return check
  const trimmed = (key: string) => textOr(fields[key], '').trim()
  const [kind, target, value] = [trimmed('kind'), trimmed('target'), trimmed('value')]
  const namesPage = target === '' || target === 'front' || (isHandleId(target) && !target.startsWith('s'))
  return kind === 'url_is' && !value && !namesPage
    ? { kind, target: 'front', value: target }
    : { kind, target, value }
}

const normalizedChecks = (checks: unknown) => (Array.isArray(checks) ? checks.map(normalizeWireCheck) : [])

/** Returns null for a value that is not a well-formed step. */
export function asWireStep(value: unknown): WireStep | null {
  const step = asObject(value)
  if (!step) return null
  const checks = { wait_for: normalizedChecks(step.wait_for), done_when: normalizedChecks(step.done_when) }
  return wireStepSchema.safeParse({ ...step, ...checks }).data ?? null
}

/** Returns the first step of a plan's text once that step's object has closed. */
export const firstStepOf = (text: string): WireStep | null => asWireStep(objectAt(text, firstStepAt(text)))

export function wireStepFromToolUse(tool: string, fields: JsonObject, id: string): WireStep | null {
  const input = asObject(fields.input) ? JSON.stringify(fields.input) : fields.input
  return asWireStep({ ...fields, id, tool, input })
}

/** A step's input in a form that is equal however its top-level keys were ordered. */
function stableJson(raw: string): string {
  const text = raw.trim()
  const input = text ? asObject(parseJson(text)) : {}
  if (!input) return text
  return JSON.stringify(Object.fromEntries(Object.entries(input).sort(([a], [b]) => (a < b ? -1 : 1))))
}

function comparable(step: WireStep): string {
  const { id, tool, action, target, text, effect, input, uses, after, wait_for, done_when } = step
  return JSON.stringify([
    id,
    tool,
    action,
    target,
    text,
    effect || 'read',
    stableJson(input),
    uses,
    after,
    wait_for,
    done_when,
  ])
}

export function sameStreamedWireStep(streamed: unknown, final: unknown): boolean {
  const [a, b] = [asWireStep(streamed), asWireStep(final)]
  return a !== null && b !== null && comparable(a) === comparable(b)
}

/** Whether a streamed step may be handed to the loop before its plan is complete. */
export function isReadOnlyWireStep(step: WireStep): boolean {
  const [tool, action, effect] = [step.tool.trim(), step.action.trim(), step.effect.trim()]
  if (tool === 'service') return effect === 'read'
  // Opening something is labelled "change" as often as "read", and loses nothing either way.
  if (tool === 'open') return ['', 'read', 'change'].includes(effect) && !step.input.includes('"close"')
  if (effect && effect !== 'read') return false
  if (tool === 'files') return READ_ONLY_FILES_ACTIONS.includes(action)
  if (tool === 'session') return action === 'read'
  return tool === 'answer' || READ_TOOLS.includes(tool)
}

/** Whether the parsed step may run before its plan is complete. */
export function earlyStepOk(step: LoopStep): boolean {
  if (!EARLY_TOOLS.includes(step.tool) || closesApp(step)) return false
  if (step.effect !== 'read' && !(step.tool === 'open' && step.effect === 'change')) return false
  if (step.tool === 'files' && !READ_ONLY_FILES_ACTIONS.includes(step.action ?? '')) return false
  if (step.after.length > 0 || step.wait_for.length > 0) return false
  return !hasReference([step.text, step.target]) && !hasReference(step.input) && !isWorldId(step.target ?? '')
}
