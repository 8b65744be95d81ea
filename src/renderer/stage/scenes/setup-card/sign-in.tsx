import { useEffect, useEffectEvent, useRef } from 'react'
import { SignInForm } from '../../../shared/sign-in/sign-in-form.tsx'
import { useScript } from '../../script/script.ts'
import { Halves } from './halves.tsx'
import styles from './sign-in.module.css'

const SIGNED_IN_PAUSE_MS = 2600

/** For an account that has used Jarn before, setup ends here and the main process closes the stage. */
export function SignIn({ onDone }: { onDone(): void }) {
  const hasContinued = useRef(false)

  async function continueAfterSignIn(): Promise<void> {
    if (hasContinued.current) return
    hasContinued.current = true
    const reply = await window.jarnSetup.afterSignIn().catch(() => null)
    if (!reply?.skipped) onDone()
  }

  useScript(async ({ say, sleep, until }) => {
    const session = await until(window.jarn.getSession().catch(() => null))
    if (!session) return say('b1-hello', { notch: true })
    await sleep(SIGNED_IN_PAUSE_MS)
    await continueAfterSignIn()
  })

  // The user may also sign in on the web site, which hands the account over.
  const onAuthChanged = useEffectEvent((signedIn: boolean) => {
    if (signedIn) void continueAfterSignIn()
  })
  useEffect(() => window.jarn.onAuthChanged(onAuthChanged), [])

  return (
    <Halves
      sky={
        <iframe
          className={styles.art}
          title="Jarn"
          tabIndex={-1}
          src="./frames/preview.html?src=flyingloop"
        />
      }
    >
      <h1>Hi, I'm Jarn.</h1>
      <p>I do computer work for you. Sign in to get started. New here? This makes your account as well.</p>
      <SignInForm onSignedIn={() => void continueAfterSignIn()} takesFocus />
    </Halves>
  )
}
