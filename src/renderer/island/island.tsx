import { useCallback, useEffect, useReducer, useRef, useState } from 'react'
import type { NotchInsets } from '../../shared/island/sizes.ts'
import type { SignInMethod } from '../shared/sign-in/sign-in.ts'
import { SignInForm } from '../shared/sign-in/sign-in-form.tsx'
import { followAttention, followIsland, followSession } from './follow.ts'
import { PermissionCard } from './permission-card.tsx'
import { Pill } from './pill.tsx'
import { Strip } from './strip.tsx'
import { useNotices } from './use-notices.ts'
import { atStart, nextView } from './view.ts'

type IslandProps = Pick<Window, 'jarn' | 'jarnIsland' | 'jarnOnboarding'>

/** The strip at the top of the screen, and the card that hangs open under it. */
export function Island({ jarn, jarnIsland, jarnOnboarding }: IslandProps) {
  const [view, tell] = useReducer(nextView, atStart)
  const [safeArea, setSafeArea] = useState<NotchInsets>()
  const [signingIn, setSigningIn] = useState<SignInMethod | null>(null)
  const signInCard = useRef<HTMLElement>(null)
  const { notice, addNotice } = useNotices(jarnIsland, view.visible)
  const { card, permission, signedIn } = view

  useEffect(() => followIsland(jarnIsland, tell, setSafeArea), [jarnIsland])
  useEffect(() => followSession(jarn, tell), [jarn])
  useEffect(() => followAttention(tell), [])
  useEffect(() => {
    if (card === null && document.hasFocus()) void jarnIsland.nudgeFocus(false)
    if (card !== 'sign-in' || signedIn !== false) return
    // The shape still grows: scrolling to the field would push the rest out of it.
    signInCard.current?.querySelector('input')?.focus({ preventScroll: true })
  }, [card, signedIn, jarnIsland])

  const onSignedIn = useCallback(
    (email: string | null) => {
      addNotice(email ? `You’re signed in as ${email}.` : 'You’re signed in.')
    },
    [addNotice],
  )

  if (!safeArea) return null
  return (
    <Pill
      mode={card === 'permission' ? 'permission' : 'panel'}
      safeArea={safeArea}
      wide={card !== null || notice !== undefined}
      summons={view.summons}
      jarnIsland={jarnIsland}
    >
      <Strip view={view} signingIn={signingIn} onPress={() => tell({ kind: 'strip pressed' })} />
      <div role="status">
        {notice && (
          <p key={notice} className="notice">
            {notice}
          </p>
        )}
      </div>
      {card === 'permission' && permission && (
        <PermissionCard
          card={permission}
          jarnIsland={jarnIsland}
          requestMic={jarnOnboarding.requestMic}
          addNotice={addNotice}
        />
      )}
      {/* It stays while it is folded away, since a sign-in may go on in the browser. */}
      {signedIn === false && (
        <section ref={signInCard} className="card" aria-label="Sign in" hidden={card !== 'sign-in'}>
          <h1>Sign in to Jarn</h1>
          <p className="reason">New here? This makes your account as well.</p>
          <SignInForm onSignedIn={onSignedIn} onBusy={setSigningIn} />
        </section>
      )}
    </Pill>
  )
}
