/*
 * Runs the sign-in form's logic apart from any view: it holds one state object, and listeners hear
 * of changes and read it with `getState`. Password and provider sign-ins go through `run`, which
 * numbers the attempt, calls the bridge and drops an answer that a newer attempt has overtaken.
 * Success goes to `onSignedIn`; failure becomes a report and, unless cancelled, an error text.
 * Password reset and resending the confirmation stand outside that numbering and guard themselves
 * with their own flags.
 */
import type { AuthResult, MailResult, SignInProvider } from '../../../shared/ipc/account.ts'
import { trackSignInFailed, trackTyped } from '../analytics/track.ts'
import { type ResendBridge, resendConfirmationEmail } from './resend.ts'
import { confirmWaitingNote, formatAuthError, resetNote } from './wording.ts'

export type SignInMethod = 'password' | SignInProvider

interface SignInState {
  /** The attempt under way. */
  busy: SignInMethod | null
  error: string
  note: string
  /** The account's e-mail address is not confirmed yet. */
  awaitingConfirmation: boolean
  resending: boolean
  resetting: boolean
}

export interface SignInBridge extends ResendBridge {
  signInWithPassword(email: string, password: string): Promise<AuthResult>
  signUpWithPassword(email: string, password: string): Promise<AuthResult>
  signInWithProvider(provider: SignInProvider): Promise<AuthResult>
  cancelProviderSignIn?(): Promise<unknown>
  sendPasswordReset?(email: string): Promise<MailResult>
}

interface SignInDeps {
  bridge: SignInBridge
  /**
   * Gets null when the answer carries no session, so a caller can't count on an address.
   */
  onSignedIn(email: string | null): void
}

const RESET_NOT_SENT = "Couldn't send the reset email. Try again in a moment."
const NO_MATCH_OR_TOO_SHORT =
  "That email and password don't match an account. A new account needs a password with at least 8 characters."
const NOT_FINISHED = "Sign-in didn't finish. Try again."

/** What the form does and shows. Of several attempts only the latest counts. */
export function createSignIn({ bridge, onSignedIn }: SignInDeps) {
  let state: SignInState = {
    busy: null,
    error: '',
    note: '',
    awaitingConfirmation: false,
    resending: false,
    resetting: false,
  }
  let attempt = 0
  const listeners = new Set<() => void>()

  function change(next: Partial<SignInState>): void {
    // Replaces the object instead of altering it, so a subscriber can tell a change by comparing
    // references.
    state = { ...state, ...next }
    for (const listener of listeners) listener()
  }

  function cancelWaitingProvider(): void {
    // Does nothing when the bridge lacks the method. A rejection is swallowed, because this also
    // runs when no browser sign-in is pending.
    bridge.cancelProviderSignIn?.().catch(() => {})
  }

  /** Returns a function that tells whether the attempt is still the latest. */
  function beginAttempt(kind: SignInMethod): () => boolean {
    attempt += 1
    const mine = attempt
    // Must run before `change` overwrites `busy`: it reports the provider attempt that is being
    // replaced. That attempt's own answer is ignored later, so nothing else would report it.
    if (state.busy && state.busy !== 'password') trackSignInFailed(state.busy, 'cancelled')
    trackTyped('sign_in_started', { method: kind })
    cancelWaitingProvider()
    change({ busy: kind, error: '', note: '' })
    // Say Google takes number 1; when Apple then takes 2, Google's check compares 1 with 2 and
    // gives false.
    return () => mine === attempt
  }

  function awaitConfirmation(email: string, created: boolean): false {
    change({ awaitingConfirmation: true, note: confirmWaitingNote(email, created) })
    return false
  }

  function fail(kind: SignInMethod, { code, error }: Partial<AuthResult>, fallback?: string): false {
    trackSignInFailed(kind, code ?? 'unknown')
    if (code !== 'cancelled') change({ error: formatAuthError(error, fallback) })
    return false
  }

  function succeed({ session }: AuthResult): true {
    onSignedIn(session?.email ?? null)
    return true
  }

  const waitsForMail = ({ needsConfirm, code }: AuthResult) => needsConfirm || code === 'not_confirmed'

  /** Signs in, and makes the account when there is none yet. */
  async function tryPassword(email: string, password: string, isLatest: () => boolean): Promise<boolean> {
    const signIn = await bridge.signInWithPassword(email, password)
    if (!isLatest()) return false
    // Comes before the `ok` test, since an answer can be `ok` and still need confirmation.
    if (waitsForMail(signIn)) return awaitConfirmation(email, false)
    if (signIn.ok) return succeed(signIn)
    if (signIn.code !== 'invalid_credentials') return fail('password', signIn)

    // `invalid_credentials` covers an unknown address as well as a wrong password. Signing up with
    // the same values tells them apart: `exists` means that the password was wrong.
    const signUp = await bridge.signUpWithPassword(email, password)
    if (!isLatest()) return false
    if (signUp.ok) return signUp.needsConfirm ? awaitConfirmation(email, true) : succeed(signUp)
    // The password may be a mistyped one of an account that exists.
    if (signUp.code === 'invalid_input') return fail('password', { ...signUp, error: NO_MATCH_OR_TOO_SHORT })
    if (signUp.code !== 'exists') return fail('password', signUp)
    return fail('password', {
      code: 'exists',
      error:
        "That email already has an account, but the password doesn't match. Try again, or click Forgot password.",
    })
  }

  async function tryProvider(provider: SignInProvider, isLatest: () => boolean): Promise<boolean> {
    const result = await bridge.signInWithProvider(provider)
    if (!isLatest()) return false
    return result.ok ? succeed(result) : fail(provider, result, NOT_FINISHED)
  }

  async function run(kind: SignInMethod, tryIt: (isLatest: () => boolean) => Promise<boolean>) {
    // The same kind can't start twice at a time, but another kind may take over from it.
    if (state.busy === kind) return false
    const isLatest = beginAttempt(kind)
    try {
      // The `await` keeps a rejection inside this `try` and holds `finally` back until the attempt
      // has settled.
      return await tryIt(isLatest)
    } catch {
      return isLatest() && fail(kind, {}, kind === 'password' ? undefined : NOT_FINISHED)
    } finally {
      // An overtaken attempt must leave `busy` alone, as it now belongs to a newer one.
      if (isLatest()) change({ busy: null })
    }
  }

  return {
    getState: () => state,
    subscribe(listener: () => void): () => void {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },

    /** Returns whether the user is signed in now. */
    runPasswordAuth: (email: string, password: string): Promise<boolean> =>
      run('password', (isLatest) => tryPassword(email, password, isLatest)),
    social: (provider: SignInProvider): Promise<boolean> =>
      run(provider, (isLatest) => tryProvider(provider, isLatest)),
    /** Ends the wait for the browser; the attempt then comes back as cancelled. */
    cancelWaitingProvider,

    async forgot(email: string): Promise<void> {
      if (state.resetting) return
      const to = email.trim()
      change({
        error: to ? '' : 'Type your email above first, then click Forgot password.',
        note: '',
        resetting: to !== '',
      })
      if (!to) return
      // A missing method and a rejected call both give undefined, which leads to the fallback text
      // below.
      const answer = await bridge.sendPasswordReset?.(to).catch(() => undefined)
      change({
        resetting: false,
        ...(answer?.ok
          ? { note: resetNote(to, answer) }
          : { error: formatAuthError(answer?.error, RESET_NOT_SENT) }),
      })
    },

    async resend(email: string): Promise<void> {
      if (state.resending) return
      change({ resending: true, error: '' })
      const answer = await resendConfirmationEmail(email, bridge)
      change({
        resending: false,
        ...('note' in answer ? { note: answer.note } : { error: formatAuthError(answer.error) }),
      })
    },
  }
}
