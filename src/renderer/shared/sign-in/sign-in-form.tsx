import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { AppleMark, GoogleMark } from './provider-marks.tsx'
import { createSignIn, type SignInMethod } from './sign-in.ts'

interface SignInFormProps {
  onSignedIn(email: string | null): void
  /** Called with the attempt in progress. */
  onBusy?(busy: SignInMethod | null): void
}

const PROVIDERS = [
  { provider: 'google', name: 'Google', Mark: GoogleMark },
  { provider: 'apple', name: 'Apple', Mark: AppleMark },
] as const

/**
 * Signs the user in, or creates their account. A busy button is not disabled, because it would lose keyboard
 * focus; another press does nothing.
 */
export function SignInForm({ onSignedIn, onBusy }: SignInFormProps) {
  // An attempt outlasts many renders, so its end calls the latest callback.
  const latest = useRef(onSignedIn)
  const [signIn] = useState(() =>
    createSignIn({ bridge: window.jarn, onSignedIn: (email) => latest.current(email) }),
  )
  const state = useSyncExternalStore(signIn.subscribe, signIn.getState)
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const { busy, error, note, awaitingConfirmation, resending, resetting } = state
  const inBrowser = busy === 'google' || busy === 'apple'

  useEffect(() => {
    latest.current = onSignedIn
  }, [onSignedIn])
  useEffect(() => {
    onBusy?.(busy)
  }, [onBusy, busy])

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

      <div className={inBrowser ? 'waiting' : 'or'}>
        <p role="status">
          {inBrowser && (
            <>
              <span className="spinner" />
              Finish in your browser.
            </>
          )}
        </p>
        {inBrowser ? (
          <button
            type="button"
            className="link"
            onClick={({ currentTarget }) => {
              signIn.cancelWaitingProvider()
              // The button is removed, so focus must move elsewhere.
              currentTarget.form?.querySelector('input')?.focus()
            }}
          >
            Cancel
          </button>
        ) : (
          'or'
        )}
      </div>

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

      <p className="error" role="alert">
        {error}
      </p>
      <p role="status">{note}</p>

      <button type="submit" className="main" aria-disabled={busy === 'password'}>
        {busy === 'password' && <span className="spinner" />}
        {busy === 'password' ? 'One moment' : 'Continue'}
      </button>

      <div className="aids">
        <button type="button" className="link" aria-disabled={resetting} onClick={() => signIn.forgot(email)}>
          {resetting ? 'Sending' : 'Forgot password'}
        </button>
        {awaitingConfirmation && (
          <button
            type="button"
            className="link"
            aria-disabled={resending}
            onClick={() => signIn.resend(email)}
          >
            {resending ? 'Sending' : 'Send the link again'}
          </button>
        )}
      </div>
    </form>
  )
}
