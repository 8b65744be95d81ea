import { useEffect, useState, useSyncExternalStore } from 'react'
import { AppleMark, GoogleMark } from './provider-marks.tsx'
import { createSignIn, type SignInDeps, type SignInMethod } from './sign-in.ts'

export interface SignInFormProps extends Pick<SignInDeps, 'onSignedIn' | 'trackStarted' | 'trackFailed'> {
  /** Hears which attempt is under way. */
  onBusy?(busy: SignInMethod | null): void
}

const PROVIDERS = [
  { provider: 'google', name: 'Google', Mark: GoogleMark },
  { provider: 'apple', name: 'Apple', Mark: AppleMark },
] as const

/** Signs the user in, or makes their account. The functions that it is given must stay the same. */
export function SignInForm({ onBusy, ...deps }: SignInFormProps) {
  const [signIn] = useState(() => createSignIn({ bridge: window.jarn, ...deps }))
  const state = useSyncExternalStore(signIn.subscribe, signIn.getState)
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const { busy, error, note, awaitingConfirmation } = state

  useEffect(() => onBusy?.(busy), [onBusy, busy])

  return (
    <form
      className="sign-in"
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        void signIn.runPasswordAuth(email, password)
      }}
    >
      <div className="providers">
        {PROVIDERS.map(({ provider, name, Mark }) => (
          <button
            key={provider}
            type="button"
            aria-label={`Continue with ${name}`}
            aria-busy={busy === provider}
            onClick={() => signIn.social(provider)}
          >
            <Mark />
            {name}
          </button>
        ))}
      </div>

      {busy === null || busy === 'password' ? (
        <p className="or">or</p>
      ) : (
        <p className="waiting" role="status">
          <span className="spinner" />
          Finish signing in in your browser.
          <button type="button" className="link" onClick={signIn.cancelWaitingProvider}>
            Cancel
          </button>
        </p>
      )}

      <input
        type="email"
        name="email"
        placeholder="Email"
        aria-label="Email"
        autoComplete="username"
        spellCheck={false}
        readOnly={busy === 'password'}
        value={email}
        onChange={(event) => setEmail(event.target.value)}
      />
      <input
        type="password"
        name="password"
        placeholder="Password"
        aria-label="Password"
        autoComplete="current-password"
        readOnly={busy === 'password'}
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />

      {error && (
        <p className="error" role="alert">
          {error}
        </p>
      )}
      {note && (
        <p className="note" role="status">
          {note}
        </p>
      )}

      <button type="submit" className="main" disabled={busy === 'password'}>
        {busy === 'password' && <span className="spinner" />}
        {busy === 'password' ? 'One moment' : 'Continue'}
      </button>

      <div className="aids">
        <button
          type="button"
          className="link"
          disabled={state.resetting}
          onClick={() => signIn.forgot(email)}
        >
          Forgot password
        </button>
        {awaitingConfirmation && (
          <button
            type="button"
            className="link"
            disabled={state.resending}
            onClick={() => signIn.resend(email)}
          >
            Send the link again
          </button>
        )}
      </div>
    </form>
  )
}
