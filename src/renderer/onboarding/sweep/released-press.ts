import { on, type Release, releaseAll } from '../../ui/kit/kernel/events.ts'

const CLICK_WITHIN_MS = 1500
const FOCUSABLE = 'a[href], button, input, select, textarea, summary, [tabindex]'

/** Calls `release` at the first input, before the page's own handlers. */
export function onInput(release: (event: Event) => void): Release {
  return releaseAll(
    (['pointerdown', 'wheel', 'keydown'] as const).map((type) =>
      on(window, type, release, { capture: true, passive: true }),
    ),
  )
}

/**
 * Hands a press on to the element under it. A press during a view transition doesn't reach the page's elements, and its
 * click then lands on the root.
 */
export function handOn({ clientX, clientY }: PointerEvent): void {
  const stop = releaseAll([
    on(
      window,
      'click',
      (event) => {
        stop()
        if (event.target !== document.documentElement) return
        const element = document.elementFromPoint(clientX, clientY)
        if (!(element instanceof HTMLElement || element instanceof SVGElement)) return
        event.stopImmediatePropagation()
        element.closest<HTMLElement>(FOCUSABLE)?.focus({ preventScroll: true })
        element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, clientX, clientY }))
      },
      { capture: true },
    ),
    () => clearTimeout(timer),
  ])
  const timer = setTimeout(stop, CLICK_WITHIN_MS)
}
