/*
 * Drives the sign-in form's logic without a page: a fake bridge supplies the answers, and a
 * stubbed `window.jarn.track` turns usage events into short strings. The tests start an action,
 * await it and compare the state, the reports or the calls that were made. Where two actions
 * overlap, promises resolved by hand decide which answer comes first. The last test checks the
 * message wording directly.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { AuthResult, MailResult } from '../../../shared/ipc/account.ts'
import { createSignIn, type SignInBridge } from './sign-in.ts'
import { confirmWaitingNote, formatAuthError } from './wording.ts'

const email = 'ada@example.com'
const session = { email, userId: 'u1', expiresAt: '2030-01-01' }
const signedIn: AuthResult = { ok: true, session }
const unknown: AuthResult = { ok: false, code: 'invalid_credentials', error: 'Wrong email or password.' }

// Takes the fake `window` away again, so that no test inherits the tracker of an earlier one.
afterEach(() => void vi.unstubAllGlobals())

function setUp(bridge: Partial<SignInBridge> = {}) {
  const reports: string[] = []
  // Flattens an event to its name and the values of its props, in their own order, so
  // `sign_in_failed` with `password` and `exists` reads "sign_in_failed password exists".
  const track = ({ event, props }: { event: string; props: Record<string, string> }) =>
    reports.push([event, ...Object.values(props)].join(' '))
  vi.stubGlobal('window', { jarn: { track } })
  const onSignedIn = vi.fn()
  // Rejects by default, because an attempt asks for a cancel even when no browser sign-in is
  // pending; a rejection that the code under test let through would surface as an unhandled one.
  const cancelProviderSignIn = vi.fn(() => Promise.reject(new Error('nothing waits')))
  const signIn = createSignIn({
    bridge: {
      signInWithPassword: async () => signedIn,
      signUpWithPassword: async () => signedIn,
      signInWithProvider: async () => signedIn,
      cancelProviderSignIn,
      ...bridge,
    },
    onSignedIn,
  })
  return { signIn, reports, onSignedIn, cancelProviderSignIn }
}

// The columns are the case, the sign-in answer, the sign-up answer, the expected state and the
// reported failure code. Without a sign-in answer the bridge call rejects; without a sign-up
// answer no account may be requested; without a code no failure may be reported.
test.each<[string, AuthResult | undefined, AuthResult | undefined, object, string?]>([
  ['a known account', signedIn, undefined, { error: '', note: '' }],
  ['an unknown one, which is made', unknown, signedIn, { error: '', note: '' }],
  [
    'one that is made and waits for its link',
    unknown,
    { ok: true, needsConfirm: true },
    { note: confirmWaitingNote(email, true), awaitingConfirmation: true },
  ],
  [
    'one that still waits',
    { ok: false, code: 'not_confirmed', error: 'Confirm your email first. Check your inbox for the link.' },
    undefined,
    { error: '', note: confirmWaitingNote(email, false), awaitingConfirmation: true },
  ],
  [
    'a wrong password',
    unknown,
    { ok: false, code: 'exists', error: 'You already have an account. Try signing in instead.' },
    {
      error:
        "That email already has an account, but the password doesn't match. Try again, or click Forgot password.",
    },
    'exists',
  ],
  [
    'a password that is wrong or too short for a new account',
    unknown,
    { ok: false, code: 'invalid_input', error: 'Use a password with at least 8 characters.' },
    { error: expect.stringMatching(/don't match an account.* at least 8 characters/) },
    'invalid_input',
  ],
  [
    'no connection',
    { ok: false, code: 'network', error: 'Could not reach Jarn. Check your connection and try again.' },
    undefined,
    { error: "Can't connect to Jarn. Check your Wi-Fi, then try again." },
    'network',
  ],
  ['a fault', undefined, undefined, { error: formatAuthError() }, 'unknown'],
])('signs in with one press of %s', async (_what, signInResult, signUpResult, shown, failure) => {
  const signUpWithPassword = vi.fn(async () => signUpResult!)
  const { signIn, reports, onSignedIn } = setUp({
    signInWithPassword: async () => signInResult ?? Promise.reject(new Error('gone')),
    signUpWithPassword,
  })
  const isSignedIn = await signIn.runPasswordAuth(email, 'engine1843')
  expect(signIn.getState()).toMatchObject({ busy: null, ...shown })
  const failed = failure ? [`sign_in_failed password ${failure}`] : []
  expect(reports).toEqual(['sign_in_started password', ...failed])
  expect(signUpWithPassword).toHaveBeenCalledTimes(signUpResult ? 1 : 0)
  // The last answer received decides, compared by identity: an `ok: true` that carries
  // `needsConfirm` is a different object from `signedIn`, so it counts as not signed in.
  expect(isSignedIn).toBe((signUpResult ?? signInResult) === signedIn)
  expect(onSignedIn.mock.calls).toEqual(isSignedIn ? [[email]] : [])
})

test('applies only the latest attempt', async () => {
  const google = Promise.withResolvers<AuthResult>()
  const apple = Promise.withResolvers<AuthResult>()
  const { signIn, reports, onSignedIn, cancelProviderSignIn } = setUp({
    signInWithProvider: (provider) => (provider === 'google' ? google : apple).promise,
  })
  const first = signIn.social('google')
  // A second press of the same button returns at once and starts nothing, which is why two
  // cancels, not three, are counted below: one for Google and one for Apple.
  expect(await signIn.social('google')).toBe(false)
  const second = signIn.social('apple')
  expect(cancelProviderSignIn).toHaveBeenCalledTimes(2)
  // Google's answer comes after Apple took over. It must not touch the state or add a report,
  // since the cancellation was reported when Apple began.
  google.resolve({ ok: false, code: 'cancelled', error: 'Sign-in did not complete. Please try again.' })
  expect(await first).toBe(false)
  expect(signIn.getState()).toMatchObject({ busy: 'apple', error: '' })
  // Success without a session still signs in, but no address is known, so `onSignedIn` gets null.
  apple.resolve({ ok: true })
  expect(await second).toBe(true)
  expect(reports).toEqual([
    'sign_in_started google',
    'sign_in_failed google cancelled',
    'sign_in_started apple',
  ])
  expect(onSignedIn.mock.calls).toEqual([[null]])
  expect(signIn.getState().busy).toBeNull()
})

// Giving up is reported but shows no error. The timeout has no text and the fault has no answer at
// all, so both fall back to the same message.
test.each<[string, () => Promise<AuthResult>, string, string]>([
  ['gives up', async () => ({ ok: false, code: 'cancelled', error: 'Cancelled.' }), '', 'cancelled'],
  [
    'is too slow',
    async () => ({ ok: false, code: 'timeout' }),
    "Sign-in didn't finish. Try again.",
    'timeout',
  ],
  ['meets a fault', () => Promise.reject(new Error('gone')), "Sign-in didn't finish. Try again.", 'unknown'],
])('a user who %s in the browser may try again', async (_what, signInWithProvider, error, code) => {
  const { signIn, reports } = setUp({ signInWithProvider })
  expect(await signIn.social('google')).toBe(false)
  expect(signIn.getState()).toMatchObject({ busy: null, error })
  expect(reports).toEqual(['sign_in_started google', `sign_in_failed google ${code}`])
})

test('a forgotten password is reset by e-mail, or on a page in the browser', async () => {
  const answer = Promise.withResolvers<MailResult>()
  const sendPasswordReset = vi.fn(() => answer.promise)
  const { signIn } = setUp({ sendPasswordReset })
  await signIn.forgot('  ')
  expect(signIn.getState().error).toBe('Type your email above first, then click Forgot password.')
  const sent = signIn.forgot(` ${email} `)
  // The call above has run up to its first `await`, so `resetting` is already set and this one
  // returns without a second mail.
  await signIn.forgot(email)
  answer.resolve({ ok: true })
  await sent
  expect(sendPasswordReset.mock.calls).toEqual([[email]])
  expect(signIn.getState()).toMatchObject({
    error: '',
    note: `We sent a reset link to ${email}. Open it, then come back here.`,
    resetting: false,
  })

  const { signIn: local } = setUp({ sendPasswordReset: async () => ({ ok: true, inBrowser: true }) })
  await local.forgot(email)
  expect(local.getState().note).toBe(
    `If ${email} has an account on this computer, your browser opens a page where you choose a new password.`,
  )

  const { signIn: offline } = setUp({ sendPasswordReset: () => Promise.reject(new Error('gone')) })
  await offline.forgot(email)
  expect(offline.getState().error).toBe("Couldn't send the reset email. Try again in a moment.")
})

test('the link of a new account can be sent again', async () => {
  const { signIn } = setUp({ resendConfirmation: async () => ({ ok: true }) })
  await signIn.resend(' ')
  expect(signIn.getState().error).toBe('Type your email above first.')
  await signIn.resend(email)
  expect(signIn.getState()).toMatchObject({
    error: '',
    note: "Sent again. If it's not in your inbox, check Spam or Promotions.",
    resending: false,
  })

  // A bridge without `resendConfirmation` must end in a message, not in an exception.
  const { signIn: without } = setUp()
  await without.resend(email)
  expect(without.getState().error).toBe("Couldn't send the email. Check your Wi-Fi and try again.")
})

test('shows an unknown error message unchanged', () => {
  expect(formatAuthError('  The account is locked. ')).toBe('The account is locked.')
  expect(formatAuthError(' ', 'Try again.')).toBe('Try again.')
  // Holds for a build without a support address; with one, the default text would also name it.
  expect(formatAuthError()).toBe('Something went wrong on our end. Try again.')
})
