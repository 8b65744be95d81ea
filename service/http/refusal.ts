/** An error that the caller is told about, with its HTTP status. */
export class Refusal extends Error {
  readonly status: number
  readonly reason: string
  readonly retryAfterMs?: number

  constructor(status: number, reason: string, message: string, retryAfterMs?: number) {
    super(message)
    this.status = status
    this.reason = reason
    this.retryAfterMs = retryAfterMs
  }
}
