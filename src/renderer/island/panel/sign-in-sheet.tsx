import { useEffect, useState } from 'react'
import { SignInForm } from '../../shared/sign-in/sign-in-form.tsx'
import text from '../controls/text.module.css'
import styles from './panel.module.css'

const UNREADABLE_LINE =
  'Jarn can’t read your saved sign-in. If your keychain is locked, unlock it and open Jarn again.'

interface SignInSheetProps {
  open: boolean
  onSignedIn(email: string | null): void
}

/** Stays mounted while it is closed, since a sign-in may go on in the browser. */
export function SignInSheet({ open, onSignedIn }: SignInSheetProps) {
  const [unreadable, setUnreadable] = useState(false)
  useEffect(() => {
    if (!open) return
    // When the keychain has been unlocked since, this also signs the user in.
    window.jarn.isSessionUnreadable().then(setUnreadable, () => {})
  }, [open])
  return (
    <section
      className={styles.sheet}
      aria-label="Sign in"
      hidden={!open}
      onPointerDown={() => void window.jarnIsland.nudgeFocus(true)}
    >
      <div className={styles.signIn}>
        <p className={text.note}>
          {unreadable ? UNREADABLE_LINE : 'New here? This makes your account as well.'}
        </p>
        <SignInForm onSignedIn={onSignedIn} takesFocus={open} />
      </div>
    </section>
  )
}
