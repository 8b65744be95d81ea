/** How the planner read the ask, validated against the ids that the plan may use. */
import { asObject, type JsonObject, textOr } from '../../util/json.ts'
import { type BindingContext, bindingOk } from './binding.ts'
import { isFilePath, isUrl } from './ids.ts'
import { LACKS, type Lacks } from './lacks.ts'
import {
  CONFIDENCES,
  CONTENT_SOURCES,
  type Confidence,
  type ContentSource,
  DESTINATION_KINDS,
  type DestinationKind,
  INTERPRETATION_MODES,
  type InterpretationMode,
  isOneOf,
  ORDERED_EFFECTS,
  type OrderedEffect,
  PROVENANCES,
  type Provenance,
  SPEAK_VALUES,
  type Speak,
  STOP_VALUES,
  type StopBefore,
} from './vocabulary.ts'

const REFERENT_LIMIT = 8
const CONTENT_LIMIT = 8
const CONTENT_TEXT_LIMIT = 20_000

interface PlanReferent {
  phrase: string
  id: string
  from: Provenance
  confidence: Confidence
}

export interface PlanDestination {
  kind: DestinationKind
  id: string
  display: string
  account?: string
  from: Provenance
}

interface PlanContent {
  id: string
  text: string
  from: ContentSource
  source_step?: string
}

export interface PlanConstraints {
  stop_before?: StopBefore
  same_tab?: boolean
  new_window?: boolean
  editor?: string
  browser?: string
  ordered?: OrderedEffect
}

export interface PlanInterpretation {
  mode: InterpretationMode
  speak: Speak
  lacks?: Lacks
  referents: PlanReferent[]
  destination?: PlanDestination
  content: PlanContent[]
  constraints: PlanConstraints
}

export type Refused = { ok: false; reason: string }
export type Parsed<Value> = { ok: true; value: Value } | Refused

export const refused = (code: string, detail?: string): Refused => ({
  ok: false,
  reason: detail === undefined ? code : `${code}:${detail.slice(0, 40)}`,
})

const trimmed = (value: unknown) => textOr(value, '').trim()

export function parseInterpretation(value: unknown, context: BindingContext): Parsed<PlanInterpretation> {
  const given = asObject(value)
  if (!given) return refused('bad_interpretation')
  const { mode, speak } = given
  if (!isOneOf(INTERPRETATION_MODES, mode)) return refused('bad_mode')
  if (!isOneOf(SPEAK_VALUES, speak)) return refused('bad_speak')
  const givenDestination = asObject(given.destination)
  const givenConstraints = asObject(given.constraints)
  if (
    !Array.isArray(given.referents) ||
    !Array.isArray(given.content) ||
    !givenDestination ||
    !givenConstraints
  ) {
    return refused('bad_interpretation')
  }

  const referents = parseReferents(given.referents, context)
  if (!referents.ok) return referents
  const destination = parseDestination(givenDestination, context)
  if (!destination.ok) return destination
  const lacks = trimmed(given.lacks)
  const content = parseContent(given.content, context)
  if (!content.ok) return content
  const constraints = parseConstraints(givenConstraints)
  if (!constraints.ok) return constraints
  return {
    ok: true,
    value: {
      mode,
      referents: referents.value,
      ...(destination.value && { destination: destination.value }),
      content: content.value,
      constraints: constraints.value,
      speak,
      ...(isOneOf(LACKS, lacks) && { lacks }),
    },
  }
}

function parseReferents(items: unknown[], context: BindingContext): Parsed<PlanReferent[]> {
  const referents: PlanReferent[] = []
  for (const item of items.slice(0, REFERENT_LIMIT)) {
    const { phrase, id: givenId, from, confidence } = asObject(item) ?? {}
    if (typeof phrase !== 'string' || typeof givenId !== 'string') return refused('bad_referent')
    if (!isOneOf(PROVENANCES, from) || !isOneOf(CONFIDENCES, confidence)) return refused('bad_referent')
    const id = givenId.trim()
    if (bindingOk(id, context)) {
      referents.push({ phrase: phrase.trim().slice(0, 80), id: id.slice(0, 200), from, confidence })
    } else if (context.actingTargets?.has(id)) return refused('bad_referent', id)
  }
  return { ok: true, value: referents }
}

function parseDestination(given: JsonObject, context: BindingContext): Parsed<PlanDestination | undefined> {
  const none = { ok: true, value: undefined } as const
  const kind = trimmed(given.kind)
  if (!kind) return none
  if (
    !isOneOf(DESTINATION_KINDS, kind) ||
    typeof given.id !== 'string' ||
    typeof given.display !== 'string'
  ) {
    return refused('bad_destination')
  }
  const required = context.gated && !context.readsOnly
  const display = given.display.trim()
  const id = given.id.trim() || impliedDestinationId(kind, display, context)
  if (!id) return required ? refused('bad_destination') : none

  const from = isOneOf(PROVENANCES, given.from) ? given.from : undefined
  if (!from && !(kind === 'file' && context.fileTarget)) return refused('bad_destination')
  if (!bindingOk(id, context)) return required ? refused('bad_destination', id) : none

  const account = trimmed(given.account).slice(0, 200)
  return {
    ok: true,
    value: {
      kind,
      id: id.slice(0, 200),
      display: display.slice(0, 160) || id.slice(0, 200),
      ...(account && { account }),
      from: from ?? 'step',
    },
  }
}

function impliedDestinationId(kind: DestinationKind, display: string, context: BindingContext): string {
  const { fileTarget, gatedScreen, gatedService } = context
  if (kind === 'file' && fileTarget && bindingOk(fileTarget, context)) return fileTarget
  if ((kind === 'file' || kind === 'tab') && (isFilePath(display) || isUrl(display))) return display
  if ((kind === 'app' || kind === 'tab') && gatedScreen && bindingOk(gatedScreen, context)) return gatedScreen
  return kind === 'app' && gatedService ? `app:${gatedService}` : ''
}

function parseContent(items: unknown[], context: BindingContext): Parsed<PlanContent[]> {
  const content: PlanContent[] = []
  for (const item of items.slice(0, CONTENT_LIMIT)) {
    const { id: givenId, text, from, source_step } = asObject(item) ?? {}
    const id = trimmed(givenId)
    if (!id || typeof text !== 'string' || !isOneOf(CONTENT_SOURCES, from)) return refused('bad_content')
    if (content.some((earlier) => earlier.id === id)) return refused('bad_content')
    const source = trimmed(source_step)
    // For words of the user or the planner, a source step only tells what they rest on.
    const isQuoted = from === 'step' || from === 'read'
    content.push({
      id,
      text: text.slice(0, CONTENT_TEXT_LIMIT),
      from,
      ...(isQuoted && context.sources?.has(source) && { source_step: source }),
    })
  }
  return { ok: true, value: content }
}

function parseConstraints(given: JsonObject): Parsed<PlanConstraints> {
  const constraints: PlanConstraints = {}
  const stopBefore = trimmed(given.stop_before)
  if (isOneOf(STOP_VALUES, stopBefore)) constraints.stop_before = stopBefore
  else if (stopBefore) return refused('bad_constraints')
  for (const key of ['same_tab', 'new_window'] as const) {
    const flag = given[key]
    if (typeof flag === 'boolean') constraints[key] = flag
  }
  for (const key of ['editor', 'browser'] as const) {
    const name = trimmed(given[key]).slice(0, 80)
    if (name) constraints[key] = name
  }
  const ordered = trimmed(given.ordered)
  if (isOneOf(ORDERED_EFFECTS, ordered)) constraints.ordered = ordered
  return { ok: true, value: constraints }
}
