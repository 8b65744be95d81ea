export interface Answer {
  /** Errors are sent as values, because Electron would add a prefix to their message. */
  result: { value: unknown } | { failure: string }
  /** The number that was sent on `BEFORE_ANSWER`, or 0 if the page could not receive it. */
  number: number
}

/**
 * Electron can deliver the reply to a call before messages that were sent earlier. So each reply follows a message with
 * its number on this channel, and the page's call returns when both have arrived.
 */
export const BEFORE_ANSWER = 'jarn:before-answer'
