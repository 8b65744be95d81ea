import type { AtlasParam, RoleAndLabel } from '../../../../shared/atlas/document.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { buildSites, SEGMENT_SLOT, scrubSurface, scrubUrl } from './addresses.ts'
import { scrubGoal } from './goals.ts'
import { buildAllowlist, type CrowdCount, decideLabel, type LabelRules, scrubLanded } from './labels.ts'
import { identifierHasPersonalShape } from './personal-shapes.ts'

const MIN_USERS = 5
/** One chord: modifiers and one key. Anything else may be typed text. */
const CHORD =
  /^(?:(?:cmd|command|ctrl|control|alt|option|opt|shift|fn|super|meta)\+)*(?:[a-z\d]|f\d\d?|return|enter|tab|escape|esc|space|backspace|delete|up|down|left|right|home|end|page_?up|page_?down|[[\]\\;',./=`-])$/i

interface PathStep {
  /** "activate", "key", "type", "open_url", or an action on a control. */
  action: string
  role?: string
  label?: string
  identifier?: unknown
  axIdentifier?: unknown
  app?: string
  bundleId?: string
  url?: string
  keys?: string
  /** Names what was typed, without its content. */
  typedTextSlot?: string
}

/** A way through an application that worked, as it was recorded. */
export interface LearnedPathCandidate {
  app: { bundleId: string; name?: string; surface?: string }
  goal: readonly string[]
  invoke: { steps: readonly PathStep[] }
  params: readonly Pick<AtlasParam, 'name'>[]
  landedCheck: RoleAndLabel | null
  sideEffect: string
  source: { runs?: number }
}

/** Holds only what may leave this computer. */
export interface ScrubbedStep extends Omit<PathStep, 'axIdentifier' | 'identifier'> {
  identifier?: string
  /** Stands in place of a label or an address that was removed. */
  slot?: string
}

export interface ScrubbedCandidate extends Omit<LearnedPathCandidate, 'invoke'> {
  invoke: { steps: readonly ScrubbedStep[] }
}

export interface ScrubOptions {
  /** Sources of the texts that belong to applications; see `buildAllowlist`. */
  allowlist?: unknown
  /** The names of installed applications. */
  appNames?: readonly string[]
  crowd?: CrowdCount
  /** How many users must have seen a text before it counts as public. */
  minUsers?: number
  /** Known public sites. */
  sites?: unknown
}

function scrubAddress(address: string | undefined, rules: LabelRules): string | undefined {
  const url = address ? scrubUrl(address, rules) : null
  const pieces = url?.split('/').slice(1) ?? []
  return url && pieces.some((piece) => piece !== SEGMENT_SLOT) ? url : undefined
}

/**
 * Removes from a path all that may be the user's content. Returns null when nothing then ties the path to the application's
 * structure, or when it leads through a private site.
 */
export function scrubCandidate(
  candidate: LearnedPathCandidate,
  options: ScrubOptions,
): ScrubbedCandidate | null {
  const { app, goal, invoke, params, landedCheck, sideEffect, source } = candidate
  const { bundleId } = app
  const { appNames = [], crowd, minUsers = MIN_USERS } = options
  const rules: LabelRules = { allowlist: buildAllowlist(options.allowlist), bundleId, crowd, minUsers }
  const knownApps = new Set(appNames.map(normText))
  let anchors = 0
  let removedLabels = 0

  const anchor = <Value>(value: Value): Value => {
    if (value !== undefined) anchors++
    return value
  }

  function scrubStep({ action, role, label, identifier, axIdentifier, ...step }: PathStep): ScrubbedStep {
    const id = [identifier, axIdentifier].find(
      (each) => typeof each === 'string' && !identifierHasPersonalShape(each),
    ) as string | undefined
    const isKept = label !== undefined && decideLabel(label, role ?? '', rules).keep
    const url = anchor(scrubAddress(step.url, rules))
    const isKnownApp = step.bundleId || knownApps.has(normText(step.app ?? ''))
    return {
      action,
      role,
      identifier: id,
      label: isKept ? anchor(label) : undefined,
      slot: label !== undefined && !isKept ? `label${++removedLabels}` : undefined,
      app: action === 'activate' && isKnownApp ? anchor(step.app ?? '') : undefined,
      url,
      keys: step.keys && CHORD.test(step.keys) ? anchor(step.keys) : undefined,
      typedTextSlot: step.typedTextSlot,
    }
  }

  const steps = invoke.steps.map(scrubStep)
  if (anchors === 0) return null
  const surface = app.surface && scrubSurface(app.surface, { ...rules, sites: buildSites(options.sites) })
  if (surface === null) return null
  const goalRules = { ...rules, appNames: [...appNames, app.name ?? ''] }
  const goals = goal.map((text) => scrubGoal(text, goalRules)).filter((text) => text !== null)
  return {
    app: { bundleId, surface },
    goal: [...new Set(goals)],
    invoke: { steps },
    params: params.map(({ name }) => ({ name })),
    landedCheck: scrubLanded(landedCheck, rules),
    sideEffect,
    source: { runs: source.runs },
  }
}
