/*
 * Shows who is signed in, with a menu to sign out or a button to sign in. Session and user name
 * are read together and read again whenever the bridge reports a change of sign-in, so neither
 * button updates the card itself.
 */
import { useEffect, useEffectEvent } from 'react'
import { CircleUserIcon } from '../../../shared/icons/line-icons.tsx'
import { Button } from '../../../ui/kit/controls/button.tsx'
import text from '../../controls/text.module.css'
import { SettingsMenu } from '../rows/menu.tsx'
import { useFetched } from '../rows/use-fetched.ts'
import styles from './profile.module.css'

async function readAccount() {
  // Only the name may fail: the card then falls back to the email. A failed session read rejects
  // the whole result.
  const [session, user] = await Promise.all([
    window.jarn.getSession(),
    window.jarn.userName().catch(() => null),
  ])
  return { email: session?.email ?? '', name: user?.name ?? '', isSignedIn: session !== null }
}

export function AccountCard() {
  const { value: account, reload } = useFetched(readAccount, { email: '', name: '', isSignedIn: true })
  // The effect event calls the latest reload, so the effect can subscribe once and needs no
  // dependency on it.
  const onAuthChanged = useEffectEvent(reload)
  useEffect(() => window.jarn.onAuthChanged(() => onAuthChanged()), [])

  return (
    <header className={styles.account}>
      <CircleUserIcon width={28} height={28} strokeWidth={1.5} />
      <div>
        <h1 className={text.oneLine}>{account.name || account.email || 'Not signed in'}</h1>
        {account.name && <p className={text.oneLine}>{account.email}</p>}
      </div>
      {account.isSignedIn ? (
        <SettingsMenu
          label="Account"
          actions={[
            { key: 'sign-out', label: 'Sign out', run: () => void window.jarn.signOut().catch(() => {}) },
          ]}
        />
      ) : (
        <Button small onClick={() => window.jarn.openSignIn()}>
          Sign in
        </Button>
      )}
    </header>
  )
}
