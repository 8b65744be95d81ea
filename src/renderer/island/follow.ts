import type { NotchInsets } from '../../shared/island/sizes.ts'
import type { IslandEvent } from './view.ts'

type Tell = (event: IslandEvent) => void

/** Tells what the main process says of the island; gives the way out. */
export function followIsland(
  jarnIsland: Window['jarnIsland'],
  tell: Tell,
  setSafeArea: (safeArea: NotchInsets) => void,
): () => void {
  const stops = [
    jarnIsland.onUpdate((change) => tell({ kind: 'update', change })),
    jarnIsland.onOpened(() => tell({ kind: 'shown', gesture: false })),
    jarnIsland.onShown(() => tell({ kind: 'shown', gesture: false })),
    jarnIsland.onExpand(() => tell({ kind: 'shown', gesture: true })),
    jarnIsland.onLeaving((leaving) => leaving || tell({ kind: 'left' })),
    jarnIsland.onSafeArea(setSafeArea),
  ]
  jarnIsland.listening()
  return () => {
    for (const stop of stops) stop()
  }
}

/** Tells whether the user is signed in, now and whenever that changes. */
export function followSession({ getSession, onAuthChanged }: Window['jarn'], tell: Tell): () => void {
  let changed = false
  const stop = onAuthChanged((signedIn) => {
    changed = true
    tell({ kind: 'session', signedIn })
  })
  getSession().then((session) => {
    if (!changed) tell({ kind: 'session', signedIn: session !== null })
  })
  return stop
}

/** Tells when the user turns to something else: with Escape, or with a click outside the island. */
export function followAttention(tell: Tell): () => void {
  const rest = () => tell({ kind: 'rest' })
  const onKey = ({ key }: KeyboardEvent) => {
    if (key === 'Escape') rest()
  }
  window.addEventListener('blur', rest)
  window.addEventListener('keydown', onKey)
  return () => {
    window.removeEventListener('blur', rest)
    window.removeEventListener('keydown', onKey)
  }
}
