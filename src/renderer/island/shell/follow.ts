import type { ViewEvent } from './view-state.ts'

const isTextField = (target: EventTarget | null) =>
  target instanceof Element && target.matches('input, textarea')

/**
 * Calls back when the user begins to use the window: with a key, with a press while it has the keyboard, or with one into a
 * field, which gets it the keyboard. The focus alone is no use, because an answer may have taken it.
 */
function followUse(onUse: () => void, onBlur: () => void): () => void {
  let isUsed = false
  function use({ target }: Event): void {
    if (isUsed || !(document.hasFocus() || isTextField(target))) return
    isUsed = true
    onUse()
  }
  function blur(): void {
    isUsed = false
    onBlur()
  }
  // The first key may be the one that closes the island.
  window.addEventListener('keydown', use, true)
  window.addEventListener('pointerdown', use, true)
  window.addEventListener('blur', blur)
  return () => {
    window.removeEventListener('keydown', use, true)
    window.removeEventListener('pointerdown', use, true)
    window.removeEventListener('blur', blur)
  }
}

/** Turns the main process's events into view events. Returns an unsubscribe function. */
export function followIsland(dispatch: (event: ViewEvent) => void): () => void {
  const { jarn, jarnIsland } = window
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
    followUse(
      () => {
        void jarnIsland.nudgeFocus(true)
        dispatch({ kind: 'turned to' })
      },
      () => dispatch({ kind: 'turned away' }),
    ),
  ]
  void jarn.getSession().then((session) => {
    if (!sessionChanged) dispatch({ kind: 'session', signedIn: session !== null })
  })
  jarnIsland.listening()

  return () => {
    for (const stop of stops) stop()
  }
}
