/*
 * Turns a refusal by the auth service into a code for the page and a sentence for the user. Both
 * lookups go through `rowFor`, which normalises the reply and picks one row of an ordered table,
 * so code and message always belong together.
 */
import type { AuthErrorCode } from '../../shared/ipc/account.ts'
import type { JsonObject } from '../../shared/util/json.ts'

export const PASSWORD_MIN_LENGTH = 8
export const PASSWORD_TOO_SHORT = `Use a password with at least ${PASSWORD_MIN_LENGTH} characters.`
/**
 * Sign-up also returns this text itself when the service accepts a taken address.
 */
export const ADDRESS_TAKEN = 'You already have an account. Try signing in instead.'
const NO_MAIL = "Jarn's service can't send emails, so nothing was sent."
/**
 * Its row has to stay ahead of the one for short passwords, which matches any text containing
 * "password".
 */
const PASSWORD_LEAKED = 'That password is too easy to guess, or was part of a data leak. Choose another one.'

/** The auth service's error code and message, in lower case. */
interface Refusal {
  status: number
  code: string
  /**
   * True when any of the words occurs in the code or the message; the words must be in lower case
   * to match.
   */
  says(...words: string[]): boolean
}

/** The first matching row wins. */
const REFUSALS: [AuthErrorCode, string, (refusal: Refusal) => boolean][] = [
  [
    'rate_limited',
    'Too many attempts. Wait a moment and try again.',
    ({ status, says }) => status === 429 || says('rate limit', 'rate_limit', 'too many'),
  ],
  [
    'not_confirmed',
    'Confirm your email first. Check your inbox for the link.',
    ({ says }) => says('email_not_confirmed', 'not confirmed'),
  ],
  [
    'invalid_credentials',
    "That email or password doesn't match. Try again.",
    ({ says }) => says('invalid_credentials', 'invalid login', 'invalid_grant'),
  ],
  [
    'exists',
    ADDRESS_TAKEN,
    ({ code, says }) => says('already') && (says('registered', 'exists') || code.includes('user_already')),
  ],
  ['other', NO_MAIL, ({ code }) => code === 'no_mail'],
  ['other', PASSWORD_LEAKED, ({ says }) => says('known to be weak', 'pwned', 'easy to guess')],
  ['other', PASSWORD_TOO_SHORT, ({ says }) => says('weak_password', 'at least', 'password')],
  [
    'other',
    'That email looks invalid. Double-check it and try again.',
    ({ says }) => says('validation', 'invalid', 'unable to validate email'),
  ],
  ['other', 'Something went wrong. Please try again.', () => true],
]

function rowFor(status: number, reply: JsonObject | null) {
  // Takes the first field that is neither missing nor empty. A `null` reply gives an empty string,
  // so only the status or the last row can match.
  const first = (...fields: string[]) =>
    String(fields.map((field) => reply?.[field]).find(Boolean) ?? '').toLowerCase()
  // With `error` "invalid_grant" and `error_description` "Email not confirmed", both the
  // unconfirmed and the wrong-password row fit, and the earlier one, unconfirmed, wins.
  const code = first('error_code', 'error')
  const message = first('msg', 'error_description', 'message')
  const says = (...words: string[]) => words.some((word) => code.includes(word) || message.includes(word))
  // The last row accepts everything, so a row is always found; a row added after it would never be
  // reached.
  return REFUSALS.find(([, , fits]) => fits({ status, code, says }))!
}

/** Maps an auth service refusal to a code for the page. */
export const errorCode = (status: number, reply: JsonObject | null): AuthErrorCode => rowFor(status, reply)[0]

/** Maps an auth service refusal to a message for the user. */
export const friendlyError = (status: number, reply: JsonObject | null): string => rowFor(status, reply)[1]
