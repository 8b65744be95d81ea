import { asObject } from '../../util/json.ts'
import { freeStepId, isStepId } from './ids.ts'
import { relinkRefs } from './references.ts'
import type { WireStep } from './wire-plan.ts'

function baseOf(id: string): string {
  const plain = id
    .toLowerCase()
    .replace(/[^a-z0-9_]+/g, '_')
    .replace(/^_+|_+$/g, '')
  return (/^[a-z]/.test(plain) ? plain : `s${plain}`).slice(0, 13)
}

/** Gives every step an id in the step id pattern. Returns the same object when no id needs repair. */
export function repairStepIds<Plan extends { steps: WireStep[]; interpretation?: unknown }>(
  wire: Plan,
): Plan {
  const ids = wire.steps.map((step) => step.id)
  if (ids.every(isStepId)) return wire

  const taken = new Set(ids.filter(isStepId))
  const repaired = new Map<string, string>()
  for (const id of new Set(ids.filter((id) => !isStepId(id)))) {
    const fresh = freeStepId(baseOf(id), taken)
    taken.add(fresh)
    repaired.set(id, fresh)
  }
  const rename = (id: string) => repaired.get(id) ?? id
  const steps = wire.steps.map((step) => ({
    ...step,
    id: rename(step.id),
    after: step.after.map(rename),
    uses: step.uses.map(rename),
  }))
  if (wire.interpretation === undefined) return { ...wire, steps }
  return { ...wire, steps, interpretation: renameSourceSteps(wire.interpretation, rename) }
}

/** Maps what each content item names as its source. The interpretation is not validated yet and may have any shape. */
export function renameSourceSteps(interpretation: unknown, rename: (id: string) => string): unknown {
  const given = asObject(interpretation)
  if (!given || !Array.isArray(given.content)) return interpretation
  const content = given.content.map((item) => {
    const { source_step: source, text } = asObject(item) ?? {}
    return {
      ...item,
      ...(typeof source === 'string' && { source_step: rename(source) }),
      ...(typeof text === 'string' && { text: relinkRefs(text, rename) }),
    }
  })
  return { ...given, content }
}
