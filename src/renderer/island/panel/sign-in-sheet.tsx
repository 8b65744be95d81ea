import { useEffect, useRef } from 'react'
import { SignInForm } from '../../shared/sign-in/sign-in-form.tsx'
import text from '../controls/text.module.css'
import styles from './panel.module.css'

interface SignInSheetProps {
  open: boolean
  onSignedIn(email: string | null): void
}

/** Stays mounted while it is closed, since a sign-in may go on in the browser. */
export function SignInSheet({ open, onSignedIn }: SignInSheetProps) {
  const sheet = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!open) return
    sheet.current!.querySelector('input')?.focus({ preventScroll: true })
    // The keychain may have been unlocked since. Then the main process signs the user in.
    void window.jarn.getSession()
  }, [open])
  return (
    <section
      ref={sheet}
      className={styles.sheet}
      aria-label="Sign in"
      hidden={!open}
      onPointerDown={() => void window.jarnIsland.nudgeFocus(true)}
    >
      <div className={styles.signIn}>
        <p className={text.note}>New here? This makes your account as well.</p>
        <SignInForm onSignedIn={onSignedIn} />
      </div>
    </section>
  )
}
