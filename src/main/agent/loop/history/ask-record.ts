/*
 * Folds the log entries of one ask into a single record of what was said, planned, done, shown and
 * offered. `foldRecord` needs the ask's own entry and then works out each part from the same list
 * of entries, without changing them. The entries must be in log order, because the last end and
 * the last written answer count, and the running time is taken from the last entry. Plans hold
 * what a model wrote, so their fields are read through helpers that tolerate wrong types.
 */
import { offerable, offerableChipAsks } from '../../../../shared/answers/chips.ts'
import type { DoneBasis, LoopStatus, SpokenLine } from '../../../../shared/loop/outcome.ts'
import type { PlannerStamp, TurnFront } from '../../../../shared/loop/planner.ts'
import type { AskVia } from '../../../../shared/loop/request.ts'
import type { ThreadEntry, ThreadStep } from '../../../../shared/loop/situation.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { askEntryOf } from '../action-log/ask-index.ts'
import { type ActionLogEntry, type EntryOf, entriesOf, keptSteps } from '../action-log/entries.ts'
import { linkLinesOf, outputsOf } from '../action-log/hit.ts'
import { type BoundReferent, boundIn, effectivePlans } from './bound-referents.ts'
import { openStepsOf } from './open-steps.ts'

/**
 * Applied after empty offers are gone, so an empty one never takes one of the five places.
 */
const OFFERED_MAX = 5
const OFFER_CHARS = 200

/**
 * The steps are those that the plan listed, whether or not they ran; what ran is in
 * `AskRecord.steps`.
 */
interface RecordedTurn {
  turn: number
  steps: { id: string; tool: string; channel?: string }[]
  front?: TurnFront
  model?: string
  lane?: string
  planner?: PlannerStamp
  reading?: string
  why?: string
  /** The question that the plan asked. */
  ask?: string
  /** Another plan was to follow. */
  continues?: true
  error?: string
}

export type RecordedStep = Pick<EntryOf<'step'>, 'turn' | 'effect' | 'result' | 'target' | 'sent'>

/** One ask, folded from its entries in the action log. */
export interface AskRecord {
  ask_id: string
  said: string
  own?: string
  via: AskVia
  follows?: string
  started_at: number
  /**
   * "running" is no status of an end entry. It is set when there is none, and `turns` and `ms`
   * then cover the log so far.
   */
  outcome: { status: LoopStatus | 'running'; done_basis: DoneBasis; turns: number; ms: number }
  turns: RecordedTurn[]
  steps: RecordedStep[]
  /**
   * Kept apart from `steps`, which come from step entries, because these have begun without a
   * result.
   */
  openSteps: ThreadStep[]
  spoken: SpokenLine[]
  inputs: { part: string; ok: boolean }[]
  artifacts: ThreadEntry['outputs']
  answer?: string
  links?: string[]
  /** The answer's tables, steps and cards as the planner wrote them, in JSON. */
  visuals?: string
  offered?: string[]
  focus?: BoundReferent[]
  refusals?: string[]
}

/**
 * A plan can be missing, as when the planner failed, or have steps that are no list. The turn is
 * still recorded, with no steps and with its `error` if there is one.
 */
function turnOf({ turn, plan, front, model, lane, planner, error }: EntryOf<'plan'>): RecordedTurn {
  return {
    turn,
    steps: objectsOf(plan?.steps).map(({ id, tool, channel }) => ({
      id: textOr(id, ''),
      tool: textOr(tool, ''),
      ...presentFields({ channel: trimmedText(channel) }),
    })),
    ...presentFields({
      front,
      model,
      lane,
      planner,
      reading: trimmedText(plan?.reading),
      why: trimmedText(plan?.why),
      ask: trimmedText(plan?.ask?.question),
      continues: plan?.next === 'continue' && (true as const),
      error,
    }),
  }
}

/** The text of the last answer step or text artifact, whichever came later; empty when there is none. */
export function writtenAnswer(entries: readonly ActionLogEntry[]): string {
  // An unverified answer counts as written too, but one in any other state, such as failed, gives
  // an empty text.
  function answerIn(entry: ActionLogEntry): string {
    if (entry.t === 'artifact') return entry.kind === 'text' ? trimmedText(entry.text) : ''
    if (entry.t !== 'step' || entry.result.tool !== 'answer') return ''
    return ['verified', 'unverified'].includes(entry.result.state) ? trimmedText(entry.result.out) : ''
  }
  // Empty texts are passed over, so a failed later answer does not hide an earlier good one.
  return entries.map(answerIn).findLast(Boolean) ?? ''
}

/** Read from the plan, because the input in a step entry may have been cut. */
function answerInputOf(entries: readonly ActionLogEntry[]) {
  const steps = effectivePlans(entries).flatMap(({ plan }) => objectsOf(plan?.steps))
  // Input that is absent or is no JSON object gives an empty object, from which the callers read
  // no visuals and no offers.
  return asObject(parseJson(textOr(steps.findLast(({ tool }) => tool === 'answer')?.input, ''))) ?? {}
}

function visualsOf({ sections, embeds }: Record<string, unknown>): string {
  // Sections come before embeds, and both end up in one list.
  const shown = [...objectsOf(sections), ...objectsOf(embeds)]
  return shown.length > 0 ? JSON.stringify(shown) : ''
}

function offersOf(input: Record<string, unknown>): string[] {
  const next = asObject(input.next) ?? {}
  // The answer's own next step goes first, so it keeps its place when the chips exceed the limit.
  return [offerable(next.effect) ? next.ask : '', ...offerableChipAsks(input.chips)]
    .map((ask) => trimmedText(ask, OFFER_CHARS))
    .filter(Boolean)
    .slice(0, OFFERED_MAX)
}

/** Null when the entries hold no ask. An ask without an "end" entry has the status "running". */
export function foldRecord(entries: readonly ActionLogEntry[]): AskRecord | null {
  const ask = askEntryOf(entries)
  if (!ask) return null
  // The last end counts if the log has several.
  const end = entriesOf(entries, 'end').at(-1)
  // Escalated plans are left out, so they do not add to the turns of a running ask either.
  const turns = entriesOf(entries, 'plan')
    .filter(({ escalated }) => !escalated)
    .map(turnOf)
  const answer = writtenAnswer(entries)
  // Visuals from this input are recorded only when there is a written answer; the offers do not
  // depend on one.
  const input = answerInputOf(entries)
  return {
    ask_id: ask.ask_id,
    said: ask.said,
    ...presentFields({ own: ask.own }),
    via: ask.via ?? 'voice',
    started_at: ask.at,
    outcome: end
      ? { status: end.status, done_basis: end.done_basis, turns: end.turns, ms: end.ms }
      : { status: 'running', done_basis: 'none', turns: turns.length, ms: entries.at(-1)!.at - ask.at },
    turns,
    steps: keptSteps(entries).map(({ turn, effect, result, target, sent }) => ({
      turn,
      effect,
      result,
      ...presentFields({ target, sent }),
    })),
    openSteps: openStepsOf(entries),
    spoken: entriesOf(entries, 'spoken').map(({ line }) => line),
    inputs: (ask.inputs ?? []).map(({ part, ok }) => ({ part, ok })),
    artifacts: outputsOf(entries),
    ...presentFields({
      follows: ask.follows,
      answer,
      links: linkLinesOf(entries),
      visuals: answer && visualsOf(input),
      offered: offersOf(input),
      focus: boundIn(entries),
      refusals: entriesOf(entries, 'plan_refused').map(({ reason }) => reason),
    }),
  }
}
