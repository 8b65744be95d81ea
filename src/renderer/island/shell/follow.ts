import type { ViewEvent } from './view-state.ts'

/** Turns the main process's events into view events. Returns an unsubscribe function. */
export function followIsland(dispatch: (event: ViewEvent) => void): () => void {
  const { jarn, jarnIsland } = window
  const turnedTo = () => dispatch({ kind: 'turned to' })
  const turnedAway = () => dispatch({ kind: 'turned away' })
  let sessionChanged = false

  const stops = [
    jarnIsland.onUpdate((patch) => dispatch({ kind: 'update', patch })),
    jarnIsland.onSafeArea((safeArea) => dispatch({ kind: 'safe area', safeArea })),
    jarnIsland.onOpened(() => dispatch({ kind: 'opened' })),
    jarnIsland.onShown(() => dispatch({ kind: 'shown' })),
    jarnIsland.onLeaving((leaving, preserveView) =>
      dispatch(leaving ? { kind: 'leaving', preserveView } : { kind: 'left' }),
    ),
    jarnIsland.onExpand(() => dispatch({ kind: 'expand' })),
    jarnIsland.onSlim(() => dispatch({ kind: 'slim' })),
    jarnIsland.onCompose((toPanel) => dispatch({ kind: 'compose', toPanel })),
    jarnIsland.onTour((target) => dispatch({ kind: 'tour', target })),
    jarnIsland.onTourDemo((on) => dispatch({ kind: 'tour demo', on })),
    jarn.onAuthChanged((signedIn) => {
      sessionChanged = true
      dispatch({ kind: 'session', signedIn })
    }),
    () => window.removeEventListener('focus', turnedTo),
    () => window.removeEventListener('blur', turnedAway),
  ]
  window.addEventListener('focus', turnedTo)
  window.addEventListener('blur', turnedAway)
  void jarn.getSession().then((session) => {
    if (!sessionChanged) dispatch({ kind: 'session', signedIn: session !== null })
  })
  jarnIsland.listening()

  return () => {
    for (const stop of stops) stop()
  }
}
