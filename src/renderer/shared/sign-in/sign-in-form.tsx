import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import { Input } from '../../ui/kit/forms/input.tsx'
import { AppleMark, GoogleMark } from './provider-marks.tsx'
import { createSignIn, type SignInMethod } from './sign-in.ts'
import styles from './sign-in-form.module.css'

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
      className={styles.form}
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        void signIn.runPasswordAuth(email, password)
      }}
    >
      <div className={styles.providers}>
        {PROVIDERS.map(({ provider, name, Mark }) => (
          <Button
            key={provider}
            className={styles.button}
            aria-label={`Continue with ${name}`}
            aria-busy={busy === provider}
            onClick={() => void signIn.social(provider)}
          >
            <Mark />
            {name}
          </Button>
        ))}
      </div>

      <div className={inBrowser ? styles.waiting : styles.or}>
        <p role="status">
          {inBrowser && (
            <>
              <span className={styles.spinner} />
              Finish in your browser.
            </>
          )}
        </p>
        {inBrowser ? (
          <BareButton
            className={styles.link}
            onClick={({ currentTarget }) => {
              signIn.cancelWaitingProvider()
              // The button is removed, so focus must move elsewhere.
              currentTarget.form?.querySelector('input')?.focus()
            }}
          >
            Cancel
          </BareButton>
        ) : (
          'or'
        )}
      </div>

      <Input
        type="email"
        name="email"
        placeholder="Email"
        aria-label="Email"
        autoComplete="username"
        spellCheck={false}
        readOnly={busy === 'password'}
        value={email}
        onValueChange={setEmail}
      />
      <Input
        type="password"
        name="password"
        placeholder="Password"
        aria-label="Password"
        autoComplete="current-password"
        readOnly={busy === 'password'}
        value={password}
        onValueChange={setPassword}
      />

      <p className={styles.error} role="alert">
        {error}
      </p>
      <p role="status">{note}</p>

      <Button type="submit" tone="ink" className={styles.button} aria-disabled={busy === 'password'}>
        {busy === 'password' && <span className={styles.spinner} />}
        {busy === 'password' ? 'One moment' : 'Continue'}
      </Button>

      <div className={styles.aids}>
        <BareButton
          className={styles.link}
          aria-disabled={resetting}
          onClick={() => void signIn.forgot(email)}
        >
          {resetting ? 'Sending' : 'Forgot password'}
        </BareButton>
        {awaitingConfirmation && (
          <BareButton
            className={styles.link}
            aria-disabled={resending}
            onClick={() => void signIn.resend(email)}
          >
            {resending ? 'Sending' : 'Send the link again'}
          </BareButton>
        )}
      </div>
    </form>
  )
}
