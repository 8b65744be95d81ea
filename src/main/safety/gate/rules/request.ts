import type { Channel, ContentSource, StopBefore } from '../../../../shared/loop/plan/vocabulary.ts'
import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import type { OneShotApproval } from '../../../../shared/safety/approvals.ts'
import type {
  EffectSource,
  GateAct,
  GateControl,
  GateDestination,
  GateEffect,
  GateHost,
} from '../facts/vocabulary.ts'

export interface GatePrompt {
  kind: 'folder_trust' | 'camera' | 'microphone' | 'permission'
  known_folder?: boolean
  meeting_host_opened_by_ask?: boolean
}

/** The facts of one action. An absent fact counts as false or empty. */
export interface GateRequest {
  act: GateAct
  effect: GateEffect
  effect_from?: EffectSource
  plan_effect?: GateEffect
  /** The act is made directly on the screen, without a plan step. */
  unplanned?: boolean
  channel?: Channel
  key?: string
  control?: GateControl
  host?: GateHost
  content?: { hash?: string; looks_like_secret?: boolean; from?: ContentSource }
  destination?: GateDestination
  /** Whom a message would reach that is sent now, where the app's window names it. */
  conversation?: string
  protected_path?: boolean
  credential_app?: boolean
  user_said: { stop_before?: StopBefore; approved: readonly OneShotApproval[] }
  /** This ask has already made this commit. */
  ledger_has?: boolean
  prompt?: GatePrompt
  reversible?: boolean
  standing_approvals?: readonly StandingGrant[]
}

export type Verdict = 'allow' | 'confirm' | 'deny'

export interface GateDecision {
  decision: Verdict
  /** The ids of the rules that fired, in order. They appear in logs, receipts and refusals. */
  rules: string[]
  effect: GateEffect
  why: string
  ask_judge: boolean
  /** What to ask the user, when the decision is "confirm". */
  question?: string
  /** The open message that the act would send. After a yes it must still be the same. */
  message?: OpenMessage
}

export interface OpenMessage {
  /** Whose conversation is open, where the window names it. */
  recipient?: string
  text?: string
}

export const destinationKey = (destination?: GateDestination): string | undefined =>
  destination?.id || destination?.expect || destination?.observed || undefined
