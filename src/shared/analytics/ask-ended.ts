import { ABORT_CAUSES, ASK_SOURCES, type DONE_BASES, GIVE_UP_CLASSES, OUTCOMES } from '../asks/ask-words.ts'
import { numberOr, oneOf } from '../util/json.ts'
import { type TaskCategoryFields, taskCategoryFields } from './task-category.ts'

type AskSource = (typeof ASK_SOURCES)[number]
type AskLane = Exclude<AskSource, 'realtime-tool'> | 'realtime'
/** Where an ask came from, as analytics names it. */
const ASK_LANES = ASK_SOURCES.map((source): AskLane => (source === 'realtime-tool' ? 'realtime' : source))

/** The guards that can block an ask that is otherwise possible. */
const GUARD_KINDS = ['danger', 'secret', 'privacy', 'permission', 'focus'] as const

type GuardKind = (typeof GUARD_KINDS)[number]
type GiveUpClass = (typeof GIVE_UP_CLASSES)[number]
type AbortCause = (typeof ABORT_CAUSES)[number]

/** What is known of an ask when it ends. */
export interface AskEndFacts {
  askId?: string
  route?: string
  reason?: string
  outcome?: string
  lane?: string
  giveUpClass?: string
  guardKind?: string
  errorClass?: string
  errorKind?: string
  turns?: number
  wallMs?: number
  /** Whether the effect was seen on the screen; absent when it was not checked. */
  effectVerified?: boolean
  /** The ask that this one answered. */
  answersAskId?: string
  abortCause?: string
  category?: Partial<TaskCategoryFields>
}

/** How an ask ended, in a fixed vocabulary. A type alias, because analytics properties are plain records. */
export type AskEndedProps = Partial<TaskCategoryFields> & {
  ask_id?: string
  route: string
  reason_code: string
  outcome: (typeof OUTCOMES)[number] | 'unknown'
  lane: AskLane | 'unknown'
  guard_kind?: GuardKind
  error_class?: string
  turns?: number
  wall_ms?: number
  answers_ask_id?: string
  give_up_class?: GiveUpClass
  error_kind?: string
  abort_cause?: AbortCause | 'unknown'
  done_basis?: (typeof DONE_BASES)[number]
}

const GIVE_UP_FROM_ERROR: Readonly<Record<string, GiveUpClass>> = {
  budget: 'budget',
  network: 'offline',
  offline: 'offline',
  permission: 'permission',
  planner: 'planner_failed',
  'signed-out': 'signed_out',
  step: 'step_failed',
  timeout: 'stalled',
}

interface FailureWhy {
  give_up_class: string
  error_class: string
  error_kind?: string
}

/** Outcomes that imply the reason for a task's failure. */
const WHY_FROM_OUTCOME: Readonly<Record<string, Partial<FailureWhy>>> = {
  budget: { give_up_class: 'budget', error_class: 'budget' },
  offline: { give_up_class: 'offline', error_class: 'network' },
  signed_out: { give_up_class: 'signed_out', error_class: 'signed-out' },
  timeout: { give_up_class: 'stalled', error_class: 'timeout' },
}

const CODE = /^[a-z\d][\w:.-]{0,47}$/i

const askId = (id: string | undefined) => (id !== undefined && /^[\da-f]{8}$/.test(id) ? id : undefined)
const errorKindOf = (kind: string | undefined) => (kind !== undefined && CODE.test(kind) ? kind : undefined)

/** Reduces a route or reason to a code, because free text could quote the ask. */
function toReasonCode(text = '', none = 'none'): string {
  const code = text.trim().toLowerCase()
  return code === '' ? none : CODE.test(code) ? code : 'other'
}

function giveUpClassOf({
  giveUpClass,
  guardKind,
  errorClass = '',
  turns,
}: Pick<AskEndFacts, 'giveUpClass' | 'guardKind' | 'errorClass' | 'turns'>): GiveUpClass {
  const named = oneOf(GIVE_UP_CLASSES, giveUpClass)
  if (named) return named
  if (oneOf(GUARD_KINDS, guardKind)) return 'guard_blocked'
  if (Object.hasOwn(GIVE_UP_FROM_ERROR, errorClass)) return GIVE_UP_FROM_ERROR[errorClass]!
  return turns !== undefined && turns <= 0 ? 'zero_turn' : 'unclassified'
}

function whyFields(
  outcome: AskEndedProps['outcome'],
  facts: AskEndFacts,
): Pick<AskEndedProps, 'give_up_class' | 'error_kind' | 'abort_cause' | 'done_basis'> {
  const abortCause = oneOf(ABORT_CAUSES, facts.abortCause)
  switch (outcome) {
    case 'abandoned': {
      const why = giveUpClassOf(facts)
      return { give_up_class: why === 'unclassified' || why === 'zero_turn' ? 'needs_user' : why }
    }
    case 'gave_up':
    case 'error':
      return { give_up_class: giveUpClassOf(facts), error_kind: errorKindOf(facts.errorKind) }
    case 'aborted':
      return { abort_cause: abortCause ?? 'unknown' }
    case 'superseded':
      return { abort_cause: abortCause }
    case 'done':
    case 'unverified': {
      const { effectVerified } = facts
      if (effectVerified === undefined) return { done_basis: 'self_reported' }
      return { done_basis: effectVerified ? 'effect_verified' : 'effect_missing' }
    }
    default:
      return {}
  }
}

/** The record of how an ask ended. It holds nothing that the user said or saw. */
export function askEndProps(facts: AskEndFacts): AskEndedProps {
  const outcome = oneOf(OUTCOMES, facts.outcome) ?? 'unknown'
  const guardKind = oneOf(GUARD_KINDS, facts.guardKind)
  const errorClass = /^[a-z-]+$/.test(facts.errorClass ?? '') ? facts.errorClass : undefined
  const turns = numberOr(facts.turns, undefined)
  const props: AskEndedProps = {
    ask_id: askId(facts.askId),
    route: toReasonCode(facts.route, 'unrouted'),
    reason_code: toReasonCode(facts.reason),
    outcome,
    lane: oneOf(ASK_LANES, facts.lane) ?? 'unknown',
    guard_kind: guardKind,
    error_class: errorClass ?? (outcome === 'error' ? 'unclassified' : undefined),
    turns,
    wall_ms: numberOr(facts.wallMs, undefined),
    answers_ask_id: askId(facts.answersAskId),
    ...taskCategoryFields(facts.category),
    ...whyFields(outcome, { ...facts, guardKind, errorClass, turns }),
  }
  return Object.fromEntries(Object.entries(props).filter(([, value]) => value !== undefined)) as AskEndedProps
}

/** Returns why a task failed: from its outcome, else from how its ask ended. */
export function failedTaskWhy(outcome: string, ended?: Partial<AskEndedProps>): FailureWhy {
  const stated = Object.hasOwn(WHY_FROM_OUTCOME, outcome) ? WHY_FROM_OUTCOME[outcome] : undefined
  const errorKind = stated ? stated.error_kind : ended?.error_kind
  return {
    give_up_class: stated?.give_up_class ?? ended?.give_up_class ?? 'unclassified',
    error_class: stated?.error_class ?? ended?.error_class ?? 'unclassified',
    ...(errorKind !== undefined && { error_kind: errorKind }),
  }
}
