import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import type { ViewState } from './view-state.ts'

function focusCurrentView(): void {
  const view = document.querySelector('.notch-view:not(.notch-view-exit)')
  const visible = (selector: string) =>
    [...(view?.querySelectorAll<HTMLElement>(selector) ?? [])].find((element) => element.checkVisibility())
  // Never a button: a key that was meant for another app must not press it. Nor a field within an answer.
  const target =
    visible(':is(input, textarea):not([data-answer] *, [data-embed-kind] *)') ?? visible('[data-scroller]')
  target?.focus({ preventScroll: true })
}

/** Escape closes. A summons, or the window gaining focus, puts the keyboard into the current view. */
export function useKeyboard(
  { focusRequests, signedIn, answerCount }: ViewState,
  mode: string,
  onEscape: () => void,
): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing && !event.repeat) onEscape()
  })
  const handledRequests = useRef(0)

  useEffect(() => {
    function onFocus(): void {
      const { activeElement } = document
      // Right after a switch, the field of the last view is still focused, and would lose the keys in the next frame.
      if (activeElement === document.body || activeElement?.closest('.notch-view-exit')) focusCurrentView()
    }
    window.addEventListener('keydown', onKey)
    window.addEventListener('focus', onFocus)
    return () => {
      window.removeEventListener('keydown', onKey)
      window.removeEventListener('focus', onFocus)
    }
  }, [])

  // A layout effect, because a key that is pressed before the next field has the focus would be lost.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new mode, session or answer replaces the focused element
  useLayoutEffect(() => {
    const requested = handledRequests.current !== focusRequests
    handledRequests.current = focusRequests
    const focused = document.activeElement?.closest('.notch-view:not(.notch-view-exit)')
    if (requested || (document.hasFocus() && !focused)) focusCurrentView()
  }, [focusRequests, mode, signedIn, answerCount])
}
