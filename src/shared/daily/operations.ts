const OPERATION_OWNERS = [
  'background',
  'delegated',
  'engine',
  'connector',
  'terminal',
  'timer',
  'notify',
  // A result that the character page had not said when Jarn last quit.
  'restored',
] as const
export type OperationOwner = (typeof OPERATION_OWNERS)[number]

export const OPERATION_KINDS = [
  'background-task',
  'delegated-session',
  'mailbox-question',
  'terminal-command',
  'timer',
  'notification',
  'web-answer',
] as const
type OperationKind = (typeof OPERATION_KINDS)[number]

export const OPERATION_STATUSES = [
  'running',
  'waiting',
  'waiting_for_input',
  'completed',
  'failed',
  'canceled',
] as const
export type OperationStatus = (typeof OPERATION_STATUSES)[number]

export const ACTION_TAGS = ['FYI', 'Needs review', 'Action ready'] as const
export type ActionTag = (typeof ACTION_TAGS)[number]

/** Who says an outcome: the character page, another part of Jarn that then acknowledges it, or nobody. */
export const OUTCOME_VOICES = ['speak', 'external', 'list'] as const
type OutcomeVoice = (typeof OUTCOME_VOICES)[number]

export const DELIVERY_STATES = ['delivered', 'away', 'dismissed'] as const
export type DeliveryState = (typeof DELIVERY_STATES)[number]

export const WAIT_KINDS = ['unlock', 'sign-in', 'permission', 'dialog', 'app', 'network', 'other'] as const
export type WaitKind = (typeof WAIT_KINDS)[number]

/** Why a parked operation waits. */
export interface WaitCondition {
  kind: WaitKind
  /** What the user has to do; empty when nothing. */
  userAction: string
  /** What the wait is about, such as an app's name or a dialog's title. */
  detail?: string
  deadlineAt?: number
  /** When this kind of wait began. */
  since: number
}

/** What a source tells the hub. An operation's first report files no outcome, so report "running" first. */
export interface OperationReport {
  /** From `operationId`. */
  id: string
  kind: OperationKind
  status: OperationStatus
  /** The user's own words for the work. */
  title?: string
  projectKey?: string
  result?: string
  error?: string
  /** Kept only with "waiting_for_input". */
  question?: string
  /** Kept only with "waiting". */
  wait?: Partial<Omit<WaitCondition, 'since'>>
  /** With false, this transition files no outcome. */
  announce?: boolean
  /** Who the outcome speaks of: a project, an agent or a place. */
  label?: string
  /** One sentence on why the user is told. */
  why?: string
  actionTag?: ActionTag
  askId?: string
  /** Said in place of the default line. */
  spoken?: string
  voice?: OutcomeVoice
  /** The user needs to check the result. */
  check?: boolean
  /** The user has already been told. */
  delivered?: boolean
}

export interface OperationRecord {
  id: string
  kind: OperationKind
  /** Starts at 1 and grows with each transition. */
  version: number
  status: OperationStatus
  startedAt: number
  updatedAt: number
  title: string
  /** The id of the account that was signed in at the first report. */
  account?: string
  projectKey?: string
  result?: string
  error?: string
  question?: string
  wait?: WaitCondition
}

/** One thing that the user has to be told about an operation. */
export interface OperationOutcome {
  /** Each transition of an operation has its own. */
  id: string
  operationId: string
  /** The operation's. */
  account?: string
  kind: OperationKind
  status: OperationStatus
  title: string
  label?: string
  /** The line to show. */
  text: string
  /** The line to say. */
  spoken: string
  voice: OutcomeVoice
  check?: true
  at: number
  state: 'pending' | DeliveryState
  projectKey?: string
  why?: string
  actionTag?: ActionTag
  askId?: string
}

export interface OperationsSnapshot {
  operations: OperationRecord[]
  /** The pending and away outcomes, oldest first. */
  outcomes: OperationOutcome[]
  /** How many outcomes were ever filed. */
  available: number
  /** How many of those were delivered. */
  delivered: number
}

export const operationId = (owner: OperationOwner, id: string): string => `${owner}:${id}`

const MEETING_KEY = 'meeting:'

/** The key of the notice that a meeting starts soon. */
export const meetingNoticeKey = (eventKey: string): string => MEETING_KEY + eventKey

/** Whether an operation is such a notice. The island lists these meetings itself, and not among what was missed. */
export const isMeetingNotice = (id: string): boolean => id.startsWith(operationId('notify', MEETING_KEY))

/** Null for an id without a known owner. */
export const operationOwner = (id: string): OperationOwner | null =>
  OPERATION_OWNERS.find((owner) => id.startsWith(`${owner}:`) && id.length > owner.length + 1) ?? null
