import type { Lacks } from './plan/lacks.ts'
import type { StepResult } from './steps.ts'

const STOP_CAUSES = ['user_stop', 'user_new_ask', 'user_declined', 'wall_cap', 'model_error'] as const
export type StopCause = (typeof STOP_CAUSES)[number]

export const isStopCause = (value: unknown): value is StopCause =>
  STOP_CAUSES.some((cause) => cause === value)

/** An ask that ends on a question has the status "needs_user". */
export type LoopStatus = 'done' | 'needs_user' | 'failed' | 'stopped' | 'budget'
export type DoneBasis = 'verified' | 'unverified' | 'answer' | 'none'
export type SpokenKind = 'ack' | 'step' | 'answer' | 'question' | 'fail' | 'decline'

export interface SpokenLine {
  at: number
  kind: SpokenKind
  /** Empty when the line can only be shown, such as a code block. */
  text: string
  /** The full text, when it differs from the spoken one. */
  shown?: string
  step?: string
}

export interface AskLink {
  /** The host. */
  label: string
  url: string
}

/** What an ask saved to memory. */
export interface SavedNote {
  /** The note's id in memory. Absent for a skill, and for the notes that earlier versions recorded. */
  id?: string
  text: string
}

/** The pages that an ask found or used, the apps that it worked in, and what it saved to memory. */
export interface AskTouched {
  links?: AskLink[]
  apps?: string[]
  memories?: SavedNote[]
}

export interface LoopOutcome extends AskTouched {
  ask_id: string
  status: LoopStatus
  done_basis: DoneBasis
  turns: number
  ms: number
  steps: StepResult[]
  spoken: SpokenLine[]
  /** What the verified steps did, oldest first, in sentences for the user. */
  reports?: string[]
  /** What an ask that is done did, when some of its changes could not be seen. */
  unseen?: string
  /** Those of the reports that the answer could not contain, because both were of one plan. */
  besideAnswer?: string[]
  question?: string
  options?: string[]
  mode?: string
  speak?: string
  /** What kept the ask from being finished. */
  lacks?: Lacks
  stopCause?: StopCause
  /** The ask only asked about a pending confirm card and changed nothing. */
  clarifying?: true
  /** "plan_ask", "planner_failed_" and the planner's error, or another reason code. */
  why?: string
  /** The ask's answer text. Added by the loop host. */
  answer?: string
}

/** The reply to the run op. A request that fails validation has no outcome. */
export type LoopRunReply =
  { ok: true; outcome: LoopOutcome } | { ok: false; error: 'bad_request'; outcome?: never }
