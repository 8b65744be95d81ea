/*
 * Shifts elements by a fraction of a pixel so that their left and top edges meet the screen's
 * pixel grid. The first pass runs before paint. Later triggers share one scheduler, which keeps at
 * most one pass waiting for the next frame, and one abort signal ends both the listeners and the
 * scheduling.
 */
import { type DependencyList, type RefObject, useLayoutEffect } from 'react'

const NEGLIGIBLE_PX = 0.01

/** Moves the matching elements onto whole device pixels, where thin lines are sharp. */
function snapToPixels(root: Element, selector: string): void {
  const ratio = window.devicePixelRatio || 1
  // At a ratio of 2, an edge at 10.3 rounds to 21 device pixels, which is 10.5, so the nudge is
  // 0.2.
  const offGrid = (edge: number) => Math.round(edge * ratio) / ratio - edge
  const elements = [...root.querySelectorAll<HTMLElement | SVGElement>(selector)]
  // Three passes, so that one element's nudge never shifts another's measurement.
  for (const element of elements) element.style.translate = ''
  const boxes = elements.map((element) => element.getBoundingClientRect())
  for (const [index, { left, top }] of boxes.entries()) {
    const [dx, dy] = [offGrid(left), offGrid(top)]
    if (Math.max(Math.abs(dx), Math.abs(dy)) > NEGLIGIBLE_PX)
      elements[index]!.style.translate = `${dx}px ${dy}px`
  }
}

/** Snaps again after everything that can move the elements. */
export function usePixelSnap(
  ref: RefObject<HTMLElement | null>,
  selector: string,
  deps: DependencyList = [],
): void {
  useLayoutEffect(() => {
    const root = ref.current
    if (!root) return
    const listening = new AbortController()
    const { signal } = listening
    let frame = 0

    const schedule = () => {
      cancelAnimationFrame(frame)
      // The fonts promise cannot be cancelled and may settle after the cleanup, so the signal is
      // checked before a frame is requested.
      if (!signal.aborted) frame = requestAnimationFrame(() => snapToPixels(root, selector))
    }
    function watchRatio(): void {
      // The query names the ratio of the moment, such as 2dppx, and fires when that no longer
      // holds. The next change needs a query for the new ratio.
      const changed = () => {
        schedule()
        watchRatio()
      }
      matchMedia(`(resolution: ${window.devicePixelRatio}dppx)`).addEventListener('change', changed, {
        once: true,
        signal,
      })
    }

    snapToPixels(root, selector)
    const observer = new ResizeObserver(schedule)
    observer.observe(root)
    root.addEventListener('scroll', schedule, { passive: true, signal })
    for (const name of ['resize', 'transitionend', 'animationend']) {
      window.addEventListener(name, schedule, { capture: true, signal })
    }
    void document.fonts.ready.then(schedule)
    watchRatio()
    return () => {
      listening.abort()
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [ref, selector, ...deps])
}
