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

/**
 * Whether a failed call was answered with a web page. A company's proxy blocks a vendor in this way, which says nothing
 * about the key. The SDK puts the status before the text.
 */
export const isWebPage = (body: string): boolean => /^(?:\d{3} )?\s*</.test(body)

/** A refusal that lasts until the user sets a key, pays or names another model. Its message tells them so. */
export class LastingRefusal extends Refusal {
  /** The problem is a sentence. The remedy names the setting, which is in the `ServiceSettings.settingsPlace`. */
  constructor(reason: string, problem: string, remedy: string, settingsPlace: string) {
    // The application would read a 401 as "signed out".
    super(503, reason, `${problem} ${remedy} in ${settingsPlace}.`)
  }
}
