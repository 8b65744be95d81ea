/*
 * Feeds refusals in the auth service's various reply shapes to both lookup functions and checks
 * the code and the message that come out.
 */
import { expect, it } from 'vitest'
import { errorCode, friendlyError } from './auth-refusals.ts'

// Several rows fit more than one pattern and so pin the order of the table: status 429 beats
// "Invalid login credentials", and "easy to guess" beats `weak_password`. Others guard against
// loose matches: "Already sent" lacks "registered" or "exists", and "corporate" contains "rate"
// but not "rate limit".
it.each([
  [429, { msg: 'Invalid login credentials' }, 'rate_limited', /^Too many attempts/],
  [400, { error_code: 'over_email_send_rate_limit' }, 'rate_limited', /^Too many attempts/],
  [400, { error: 'invalid_grant', error_description: 'Email not confirmed' }, 'not_confirmed', /^Confirm/],
  [400, { error: 'invalid_grant' }, 'invalid_credentials', /doesn't match/],
  [422, { error_code: 'user_already_exists' }, 'exists', /^You already have an account/],
  [422, { msg: 'Already sent' }, 'other', /^Something went wrong/],
  [422, { error_code: 'weak_password', msg: 'It is easy to guess' }, 'other', /data leak/],
  [422, { message: 'Use at least 12 characters' }, 'other', /at least 8 characters/],
  [400, { error_code: 'validation_failed' }, 'other', /^That email looks invalid/],
  [400, { msg: 'Email address "kate@corporate.con" is invalid' }, 'other', /^That email looks invalid/],
  [400, { msg: 'Unable to validate email address' }, 'other', /^That email looks invalid/],
  [501, { error_code: 'no_mail', msg: 'This service cannot send mail.' }, 'other', /can't send emails/],
  [500, null, 'other', /^Something went wrong/],
])('maps a refusal with status %i and body %j to a message', (status, body, code, error) => {
  expect(errorCode(status, body)).toBe(code)
  expect(friendlyError(status, body)).toMatch(error)
})
