import type { ScriptObjects } from './script-objects.ts'

/** What a script may do without a question, from the mildest to the strongest. */
const RUN_EFFECTS = ['read', 'open', 'create', 'modify_own'] as const
export const ASKED_EFFECTS = ['delete', 'overwrite', 'send'] as const
/** Between these the judges choose; "other" is for everything else. */
export const SCRIPT_EFFECTS = [...RUN_EFFECTS, ...ASKED_EFFECTS, 'other'] as const

export type RunEffect = (typeof RUN_EFFECTS)[number]
export type AskedEffect = (typeof ASKED_EFFECTS)[number]
export type ScriptEffect = RunEffect | AskedEffect
export type EffectProbabilities = Record<(typeof SCRIPT_EFFECTS)[number], number>

/** Undefined for an effect that always needs a yes. */
const strengthOf = (effect: ScriptEffect) => {
  const place = (RUN_EFFECTS as readonly string[]).indexOf(effect)
  return place < 0 ? undefined : place
}

export const likeliestRunEffect = (probabilities: EffectProbabilities): RunEffect =>
  RUN_EFFECTS.reduce((best, effect) => (probabilities[effect] > probabilities[best] ? effect : best))

/** What the user has allowed scripts to do for the rest of the run. */
export interface ScriptGrant extends ScriptObjects {
  effect: ScriptEffect
}

const same = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((name, at) => name === other[at])

/** Whether a rewritten script does no more than one that the user has allowed. */
export function grantCovers(grant: ScriptGrant, effect: ScriptEffect, objects: ScriptObjects): boolean {
  const [strength, granted] = [strengthOf(effect), strengthOf(grant.effect)]
  if (strength === undefined ? effect !== grant.effect : granted !== undefined && strength > granted)
    return false
  const { apps, targets, places, range, mentions } = objects
  if (!same(apps, grant.apps) || !same(places, grant.places) || !same(range, grant.range)) return false
  // Without the contained item's name, or with an extra mention, the script would affect the whole folder.
  if (range.includes('of') && !same(mentions, grant.mentions)) return false
  return targets.length > 0 && targets.every((target) => grant.targets.includes(target))
}
