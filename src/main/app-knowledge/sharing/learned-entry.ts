/*
 * Converts a scrubbed path into an atlas entry that is marked as learned and unverified. Each step
 * is reduced to a role, a label and perhaps an identifier, with named slots such as "{text}" where
 * content was removed. Steps left without a label are dropped, and the atlas parser then judges
 * the whole entry.
 */
import { ATLAS_CAPS } from '../../../shared/atlas/caps.ts'
import { ATLAS_SIDE_EFFECTS, type AtlasEntry, type AtlasStep } from '../../../shared/atlas/document.ts'
import { parseAtlasEntry } from '../../../shared/atlas/validate/entry.ts'
import { oneOf } from '../../../shared/util/json.ts'
import type { ScrubbedCandidate, ScrubbedStep } from './scrub/candidate.ts'

const ROLE = /^[a-z][a-z\d _-]*$/i
const IDENTIFIER = /^[\w.:-]{1,200}$/

const slot = (name: string) => `{${name}}`

function stepOf(step: ScrubbedStep): AtlasStep | undefined {
  const { action, label, identifier, app, url, keys, typedTextSlot } = step
  const role = step.role && ROLE.test(step.role) ? step.role : undefined
  const forms: Record<string, Partial<AtlasStep>> = {
    key: { role: 'key', label: keys },
    type: { role: role ?? 'type', label: slot(typedTextSlot ?? 'text') },
    activate: { role: 'app', label: app },
    open_url: { role: 'url', label: url ?? slot('url') },
  }
  // The default for actions on a control: its label, else the slot that replaced a removed label.
  const control = { role: role ?? 'element', label: label ?? (step.slot && slot(step.slot)) }
  // A special form overrides role and label even with undefined, so a "key" step without `keys`
  // loses its label and is dropped. `hasOwn` keeps an action named like an inherited property,
  // such as "constructor", from matching.
  const form = { ...control, ...(Object.hasOwn(forms, action) && forms[action]) }
  if (!form.label) return undefined
  const kept = identifier && IDENTIFIER.test(identifier) ? { identifier } : {}
  return { role: form.role, label: form.label, ...kept }
}

/** Returns null when the path has no steps or no goal left, or is malformed. */
export function learnedEntryFromScrubbed(
  { app, goal, invoke, params, landedCheck, sideEffect, source }: ScrubbedCandidate,
  version: string,
): AtlasEntry | null {
  // Goals over the length limit are left out whole, not shortened, while surplus goals and steps
  // are cut from the end.
  const parsed = parseAtlasEntry({
    app: { bundleId: app.bundleId, version, surface: 'native' },
    kind: 'learnedPath',
    goal: goal.filter(({ length }) => length <= ATLAS_CAPS.goal).slice(0, ATLAS_CAPS.goals),
    invoke: { steps: invoke.steps.map(stepOf).filter(Boolean).slice(0, ATLAS_CAPS.steps) },
    params: params.map(({ name }) => ({ name, required: true })),
    sideEffect: oneOf(ATLAS_SIDE_EFFECTS, sideEffect) ?? 'unknown',
    landedCheck,
    verified: false,
    source: { type: 'learned', runs: String(source.runs ?? 1) },
  })
  return parsed.ok ? parsed.value : null
}
