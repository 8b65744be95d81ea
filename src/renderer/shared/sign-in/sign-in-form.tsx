/*
 * Shows the sign-in form with the provider buttons on offer, email and password fields, and links
 * for a forgotten password or another confirmation mail. The outer component loads the providers
 * and then mounts the inner one, which creates one sign-in object and renders from its state.
 * Presses and submits go to that object, and its state comes back through the store subscription.
 * Only the text of the two fields is held here.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import type { SignInProvider } from '../../../shared/ipc/account.ts'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import { Input } from '../../ui/kit/forms/input.tsx'
import { AppleMark, GoogleMark } from './provider-marks.tsx'
import { createSignIn, type SignInMethod } from './sign-in.ts'
import styles from './sign-in-form.module.css'

interface SignInFormProps {
  onSignedIn(email: string | null): void
  /** Called with the attempt in progress. */
  onBusy?(busy: SignInMethod | null): void
  /** Gives the first field the keyboard. */
  takesFocus?: boolean
}

/**
 * The constant types keep each provider a literal, which lets the rows be compared with the
 * offered ones and passed to the sign-in object.
 */
const PROVIDERS = [
  { provider: 'google', name: 'Google', Mark: GoogleMark },
  { provider: 'apple', name: 'Apple', Mark: AppleMark },
] as const

/** Signs the user in, or creates their account. Shows nothing until it knows its buttons, so that no field moves later. */
export function SignInForm(props: SignInFormProps) {
  const [providers, setProviders] = useState<readonly SignInProvider[]>()
  useEffect(() => {
    // A failed request counts as no providers, so the email form still appears.
    window.jarn.offeredProviders().then(setProviders, () => setProviders([]))
  }, [])
  // Undefined renders nothing, but an empty list is truthy and shows the form without provider
  // buttons.
  return providers && <Form providers={providers} {...props} />
}

/** A busy button is not disabled, because it would lose keyboard focus; another press does nothing. */
function Form({
  providers,
  onSignedIn,
  onBusy,
  takesFocus = false,
}: SignInFormProps & { providers: readonly SignInProvider[] }) {
  const form = useRef<HTMLFormElement>(null)
  // An attempt outlasts many renders, so its end calls the latest callback.
  const latest = useRef(onSignedIn)
  // Created once per mounted form. A new object on each render would lose the attempt in progress
  // and its subscribers.
  const [signIn] = useState(() =>
    createSignIn({ bridge: window.jarn, onSignedIn: (email) => latest.current(email) }),
  )
  const state = useSyncExternalStore(signIn.subscribe, signIn.getState)
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const { busy, error, note, awaitingConfirmation, resending, resetting } = state
  const inBrowser = busy === 'google' || busy === 'apple'
  // The buttons keep the order of the constant list, whatever order the providers arrive in.
  const offered = PROVIDERS.filter(({ provider }) => providers.includes(provider))

  useEffect(() => {
    latest.current = onSignedIn
  }, [onSignedIn])
  // Also runs on mount and whenever the callback itself changes, so a caller that passes a new
  // function on each render is called each time.
  useEffect(() => {
    onBusy?.(busy)
  }, [onBusy, busy])
  useEffect(() => {
    // The provider choices are buttons, so the first input is the email field. Focusing it does
    // not scroll the page.
    if (takesFocus) form.current!.querySelector('input')!.focus({ preventScroll: true })
  }, [takesFocus])

  return (
    <form
      ref={form}
      className={styles.form}
      noValidate
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault()
        // The browser's own validation is off, so the fields arrive as typed, even when empty. The
        // submit button is only marked as disabled, so a press while busy gets here too.
        void signIn.runPasswordAuth(email, password)
      }}
    >
      {offered.length > 0 && (
        <>
          <div className={styles.providers}>
            {offered.map(({ provider, name, Mark }) => (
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
        </>
      )}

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
