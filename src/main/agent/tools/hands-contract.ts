import type { PlanDestination } from '../../../shared/loop/plan/interpretation.ts'
import type { Effect } from '../../../shared/loop/plan/vocabulary.ts'

/** What the loop gate is told about a computer step. */
export interface HandsGateStep {
  ask_id: string
  /** The user has approved a card of the whole step, which said this. */
  confirmed: boolean
  approved_text?: string
  /** How many items the card said that the step deletes. */
  count?: number
  /** The step sends into an AI assistant of the user's, which reaches no other person. */
  own_assistant?: boolean
  id: string
  effect: Effect
  text?: string
  /** What the step sends, where the plan has it. */
  message?: string
  /** The plan names no message, so this is the longest text that the step types, which may also be a setting. */
  message_is_guess?: boolean
  stop_before?: string
  ordered?: string
  destination?: PlanDestination
}

export interface HandsRequest {
  askId: string
  /** The plan step's id, or "computer" for a run without a plan step. */
  turnId: string
  task: string
  /** A handle, "front" or an app name. */
  window?: string
  target?: { appName: string; pid?: number }
  /** Used when `target` is absent. */
  app?: string
  maxSteps?: number
  confirmed?: boolean
  /** The run comes from the fast lane and has no plan. */
  directScreenAct?: boolean
  /** What the recent conversation was about. */
  session?: { subject: string; history: string[]; urls: string[] }
  brief?: string
  budgetMs?: number
  step?: HandsGateStep
  signal: AbortSignal
}

/** A yes-or-no question during a run. The kind "post" marks sending or posting content. */
export interface HandsQuestion {
  kind: string
  question: string
}

/** The question that a run ends on. */
export interface HeldQuestion {
  question: string
  kind?: string
  choices?: string[]
  danger?: 'money' | 'destructive' | 'publish'
  /** The message that the question shows. */
  text?: string
}

/** One act of a run. */
export interface HandsReceipt {
  step: number
  action: string
  targetLabel?: string
  /** The label of the button, link or row that was pressed. */
  pressed?: string
  verified: boolean
  note?: string
  /** A refusal by the gate starts with "gate-deny P" and the rule's number. */
  error?: string
}

export interface HandsResult {
  status: 'done' | 'needs_user' | 'stopped' | 'failed'
  summary: string
  receipts: HandsReceipt[]
  lastFrameRef?: string
  /** The observation that shows the screen as the run has left it. */
  lastObservation?: string
  /** The label of what the last act pressed. Typing and keys have none. */
  pressed?: string
  heldQuestion?: HeldQuestion
  /** The message that the user did not want sent, where it still stands. */
  draft?: { text: string; app: string }
  error?: string
  unresolved?: boolean
}
