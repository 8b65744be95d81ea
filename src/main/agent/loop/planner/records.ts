import type { WirePlan, WireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import type {
  PlannerBody,
  PlannerStamp,
  PlannerUsage,
  TurnLogEntry,
} from '../../../../shared/loop/planner.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'

export interface StreamHooks {
  /** Receives the whole plan text so far. */
  onText?(text: string): void
  /** Called for each piece of the reply, whatever it holds. */
  onPiece?(): void
  /** Receives the plan's first step as soon as it is complete, if it only reads. */
  onFirstStep?(step: WireStep): void
}

export interface PlannerRequest extends StreamHooks {
  v: PlannerBody['v']
  ask: string
  askId: string
  situation: Situation
  log: TurnLogEntry[]
  model?: string
  msLeft?: number
  first?: boolean
  fast?: boolean
  cardAnswer?: boolean
  quickAnswer?: boolean
}

/** Whether a picture of the screen went with the request. */
export type FrameNote =
  { sent: true; kind: 'evidence' | 'ask'; tokens: number } | { sent: false; why: string }

/** The backend's reply to one attempt. */
export interface PlannerReply {
  ok: boolean
  /** 0 when no reply arrived. */
  status: number
  body: unknown
  error?: string
  ms: number
  retryAfterMs?: number
  frame?: FrameNote
}

export type PostPlan = (
  body: PlannerBody,
  signal: AbortSignal,
  onDelta?: (delta: string) => void,
) => Promise<PlannerReply>

export type PlannerError =
  | 'aborted'
  | 'signed-out'
  | 'rate'
  | 'timeout'
  | 'invalid'
  | 'declined'
  | 'rejected'
  | 'network'
  | 'unavailable'

export interface PlannerSuccess {
  ok: true
  /** As received: it still has to pass `parseWirePlan`. */
  plan: WirePlan
  ms: number
  model?: string
  usage?: PlannerUsage
  planner?: PlannerStamp
  frame?: FrameNote
}

interface PlannerFailure {
  ok: false
  error: PlannerError
  ms: number
  status?: number
  /** What the service tells the user, because only they can end the failure. */
  message?: string
}

export type PlannerResult = PlannerSuccess | PlannerFailure
export type Planner = (request: PlannerRequest, signal: AbortSignal) => Promise<PlannerResult>
