import type { SignInMethod } from '../shared/sign-in/sign-in.ts'
import type { IslandView } from './view.ts'

interface StripProps {
  view: IslandView
  /** The sign-in under way. */
  signingIn: SignInMethod | null
  onPress(): void
}

function stateOf({ signedIn, permission, card }: IslandView, signingIn: SignInMethod | null) {
  if (signedIn === false && signingIn) return { words: 'Signing in', waits: true }
  if (permission && card !== 'permission') return { words: 'Needs you', waits: true }
  return { words: signedIn === null ? '' : signedIn ? 'Signed in' : 'Signed out', waits: false }
}

/** What the island shows at rest, on both sides of the camera: who this is, and how things stand. */
export function Strip({ view, signingIn, onPress }: StripProps) {
  const { words, waits } = stateOf(view, signingIn)
  return (
    <button type="button" className="strip" aria-expanded={view.card !== null} onClick={onPress}>
      <span className="name">Jarn</span>
      <span className={waits ? 'state waits' : 'state'}>{words}</span>
    </button>
  )
}
