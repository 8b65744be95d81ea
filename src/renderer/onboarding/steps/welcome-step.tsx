/*
 * Shows a greeting beside either the sign-in form or the signed-in account. The parent owns
 * `signedIn`: both views only report back through their callbacks, and the switch comes with the
 * parent's next render. `SignedIn` mounts anew after each switch, and so reads the session afresh.
 */
import { useEffect, useState } from 'react'
import { SignInForm } from '../../shared/sign-in/sign-in-form.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import { Preview } from '../preview.tsx'
import styles from './welcome-step.module.css'

interface WelcomeStepProps {
  signedIn: boolean
  onSignedIn(): void
  onSignedOut(): void
}

function SignedIn({ onSignedOut }: Pick<WelcomeStepProps, 'onSignedOut'>) {
  const [email, setEmail] = useState<string | null>(null)
  const [isLeaving, setIsLeaving] = useState(false)

  useEffect(() => {
    let isHere = true
    // Until the session arrives, or when it has no email, the line reads just "Signed in".
    window.jarn.getSession().then(
      (session) => isHere && setEmail(session?.email ?? null),
      () => {},
    )
    return () => {
      isHere = false
    }
  }, [])

  async function changeAccount(): Promise<void> {
    // Stays set until the parent swaps this view, so that a second click can't start another
    // sign-out.
    setIsLeaving(true)
    await window.jarn.signOut().catch(() => {})
    onSignedOut()
  }
  return (
    <div className={styles.signedIn}>
      <span className={styles.check} aria-hidden="true">
        ✓
      </span>
      <p>
        Signed in
        {email && (
          <>
            {' as '}
            <b>{email}</b>
          </>
        )}
      </p>
      <Button disabled={isLeaving} onClick={changeAccount}>
        {isLeaving ? 'Signing out…' : 'Change account'}
      </Button>
    </div>
  )
}

export const WelcomeStep = ({ signedIn, onSignedIn, onSignedOut }: WelcomeStepProps) => (
  <section className={styles.columns}>
    <div className={styles.hello}>
      <Preview art="talking" title="Jarn" className={styles.character} />
      <h1>Meet Jarn</h1>
      <p>Say what you need, and Jarn does it with you.</p>
    </div>
    <div className={styles.account}>
      {signedIn ? <SignedIn onSignedOut={onSignedOut} /> : <SignInForm onSignedIn={onSignedIn} />}
    </div>
  </section>
)
