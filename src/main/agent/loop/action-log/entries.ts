import type { DoneBasis, LoopStatus, SpokenLine } from '../../../../shared/loop/outcome.ts'
import type { Effect } from '../../../../shared/loop/plan/vocabulary.ts'
import type { WirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import type { PlannerStamp, TurnFront } from '../../../../shared/loop/planner.ts'
import type { AskVia } from '../../../../shared/loop/request.ts'
import type { ManifestEntry } from '../../../../shared/loop/situation.ts'
import type { StepResult } from '../../../../shared/loop/steps.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { StepTrace } from '../tool-contract.ts'

export interface BoundedStepTrace extends StepTrace {
  /** How many turns were left out of the middle. */
  turns_dropped?: number
}

/** One judgement of a gate. The action gate adds fields of its own. */
interface GateLogRecord {
  site: string
  mode: string
  act: string
  effect: string
  effect_from: string
  old: string
  new: string
  rules: string[]
  why: string
  agree: boolean
  app?: string
  /** Whom a message was for, where the app's window named it. */
  conversation?: string
}

/** The fields of each kind of entry. */
interface EntryFields {
  ask: {
    said: string
    own?: string
    reading?: string
    via?: AskVia
    pointing?: true
    follows?: string
    /** The ask may be a password and nothing else. */
    secret?: true
    /** Which parts of the situation could be read. */
    inputs?: ManifestEntry[]
  }
  plan: {
    turn: number
    ms: number
    model?: string
    /** Absent when the call failed. A refused plan is logged as received and may be malformed. */
    plan?: WirePlan
    front?: TurnFront
    /** Why a stronger planner replaced this plan. None of its steps ran. */
    escalated?: string
    error?: string
    planner?: PlannerStamp
    lane?: string
  }
  plan_refused: { turn: number; reason: string }
  step: {
    turn: number
    effect: Effect
    result: StepResult
    action?: string
    target?: string
    sent?: string
    moved?: { from: string; to: string }
    input?: JsonObject
    trace?: BoundedStepTrace
    shots?: { before?: string; after?: string }
    /** "stream_dropped" or "first_dropped" for a step that ran ahead of a plan that did not keep it. */
    via?: string
  }
  spoken: { line: SpokenLine }
  confirm: {
    step: string
    tool?: string
    effect: string
    phase: 'open' | 'resolved'
    answer?: 'yes' | 'no' | 'no_answer' | 'aborted'
  }
  gate: { step?: string; gate: GateLogRecord }
  artifact: { id: string; kind: string; title: string; chars: number; text?: string; ref?: string }
  end: {
    status: LoopStatus
    done_basis: DoneBasis
    turns: number
    ms: number
    front?: TurnFront
    ttfa_ms?: number
    ttfw_ms?: number
  }
  /** The user has since had a fact forgotten that the ask tells. With `all`, a search does not find the ask either. */
  forgotten: { told: 'all' | 'part' }
  hand: { step: string; turn: number; ms: number; acts: string[]; say?: string }
  budget_extend: { max_ms: number; why: string }
}

export type EntryKind = keyof EntryFields

export type EntryOf<Kind extends EntryKind> = { t: Kind; ask_id: string; at: number } & EntryFields[Kind]

/** One line of the action log. */
export type ActionLogEntry = { [Kind in EntryKind]: EntryOf<Kind> }[EntryKind]

export function entriesOf<Kind extends EntryKind>(
  entries: readonly ActionLogEntry[],
  kind: Kind,
): EntryOf<Kind>[] {
  return entries.filter(({ t }) => t === kind) as never
}

/** The step entries, without those that ran ahead of a plan that did not keep them. */
export const keptSteps = (entries: readonly ActionLogEntry[]): EntryOf<'step'>[] =>
  entriesOf(entries, 'step').filter(({ via }) => via !== 'first_dropped' && via !== 'stream_dropped')

/** The summary of one ask that is stored beside the day files. The loop host chooses the other fields. */
export interface AskCapsule {
  ask_id: string
  log: readonly ActionLogEntry[]
  [field: string]: unknown
}
