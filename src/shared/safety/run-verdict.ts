/** A battery is a set of questions that the hosted judge answers together about one state. */
export const BATTERIES = ['ax-step', 'verify', 'progress', 'script', 'control', 'lane', 'dispatch'] as const
export type Battery = (typeof BATTERIES)[number]

export const isBattery = (name: unknown): name is Battery => (BATTERIES as readonly unknown[]).includes(name)

/** The "lane" battery's choice for an ask that wants an answer and no step. */
export const LANE_ANSWER_ONLY = 'answer_only'

/** A shadow run is recorded and must decide nothing. */
export type VerdictMode = 'live' | 'shadow'

/** How far a caller may rely on a verdict. */
export type VerdictBand = 'act' | 'confirm' | 'abstain'

export type VerdictStatus =
  | 'ok'
  | 'stale'
  | 'rate_limited'
  | 'transport_error'
  | 'timeout'
  | 'aborted'
  | 'invalid_input'
  | 'invalid_response'
  | 'state_budget'
  | 'disabled'
  | 'not_configured'
  | 'calibration_gate'
  | 'privacy_gate'

export interface Verdict {
  id: string
  version: number
  band: VerdictBand
  tier: 'local' | 'judge'
  ms: number
  observationId?: string
  observationSeq?: number
  /** For a yes-or-no question: the probability of yes. */
  noul?: number
  choice?: string
  score?: number
  confidence?: number
  probabilities?: Record<string, number>
}

/** The result of one run. Every verdict abstains unless the status is "ok". */
export interface VerdictEnvelope {
  battery: string
  mode: VerdictMode
  status: VerdictStatus
  ms: number
  memoHit: boolean
  /** By question id. */
  answers: Record<string, Verdict>
  modelPin: string
  inputTokens?: number
  observationSeq?: number
  transportDetail?: string
}

export interface VerdictOptions {
  askId?: string
  stepId?: string
  mode?: 'shadow'
  signal?: AbortSignal
  /** The sequence that the judged screen must still have; -1 when it has changed. */
  currentObservationSeq?(): number
}

/** Asks one battery about the input. The input may come from a page, so it is validated. */
export type RunVerdict<Result = VerdictEnvelope> = (
  battery: unknown,
  input: unknown,
  options?: VerdictOptions,
) => Promise<Result>
