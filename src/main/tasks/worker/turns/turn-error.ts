interface TurnFailure {
  /** The HTTP status. Absent when the service could not be reached. */
  status?: number
  /** Whether trying again can help. */
  retryable: boolean
  /** The wait that the service asked for. */
  retryAfterMs?: number
}

/** A model turn failed. */
export class BackgroundTurnError extends Error {
  override readonly name = 'BackgroundTurnError'
  readonly status?: number
  readonly retryable: boolean
  readonly retryAfterMs?: number

  constructor(message: string, { status, retryable, retryAfterMs }: TurnFailure) {
    super(message)
    this.status = status
    this.retryable = retryable
    this.retryAfterMs = retryAfterMs
  }
}

const OVERLOADED = [503, 529]
const RATE_LIMITED = 429

function reasonOf(status: number | undefined): string {
  if (status === RATE_LIMITED) return 'The AI service is rate limiting right now'
  return status && OVERLOADED.includes(status)
    ? 'The AI service is overloaded right now'
    : 'The AI service did not answer'
}

/** What the task's card says while a turn waits to be tried again. `attempt` is the one that failed. */
export function providerWaitLine(
  status: number | undefined,
  attempt: number,
  attempts: number,
  waitMs: number,
): string {
  const seconds = Math.max(1, Math.round(waitMs / 1000))
  return `${reasonOf(status)}. Retrying in ${seconds}s (attempt ${attempt + 1} of ${attempts}). Your task is safe and will continue.`
}
