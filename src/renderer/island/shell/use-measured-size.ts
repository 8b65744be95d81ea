/*
 * Measures the children of an element and passes their total height to a callback. The first
 * measurement runs before the browser paints, and waits some frames if the element has no width
 * yet. After that, a resize observer and one late timer measure again, but report only a real
 * change. A separate timer repeats the first measurement as long as nothing has been reported. All
 * of this state belongs to one run of the effect, so new dependencies start afresh and report
 * again.
 */
import { type DependencyList, type RefObject, useEffectEvent, useLayoutEffect } from 'react'

/** A change up to this size is not reported, since every report may resize the window. */
const NOISE_PX = 2
const MAX_FRAMES_WITHOUT_WIDTH = 8
const LATE_LAYOUT_MS = 90
const GUARD_MS = 220
const GUARD_RETRIES = 4

/** Uses layout boxes, so a running transform does not change the result. */
function contentExtent(element: HTMLElement): number {
  const boxes = [...element.children].filter((child) => child instanceof HTMLElement)
  const laidOut = boxes.filter((child) => child.offsetHeight > 0)
  if (laidOut.length === 0) return 0
  // Children from 10 to 40 and from 50 to 70 span 60, gaps included. The padding lies outside that
  // span and is added afterwards.
  const top = Math.min(...laidOut.map((child) => child.offsetTop))
  const bottom = Math.max(...laidOut.map((child) => child.offsetTop + child.offsetHeight))
  const { paddingTop, paddingBottom } = getComputedStyle(element)
  return bottom - top + Number.parseFloat(paddingTop) + Number.parseFloat(paddingBottom)
}

/** Reports the height of an element's content, also where the element itself is too short to show all of it. */
export function useMeasuredSize(
  ref: RefObject<HTMLElement | null>,
  onSize: (height: number) => void,
  deps: DependencyList = [],
): void {
  // The callback may be a new function on each render without restarting the observer and the
  // timers.
  const emit = useEffectEvent(onSize)

  useLayoutEffect(() => {
    let last: { height: number; width: number } | undefined
    let runFrame = 0
    let resizeFrame = 0
    let lateTimer: number | undefined
    let guardTimer: number | undefined
    let framesWaited = 0

    function report(element: HTMLElement, height: number): void {
      last = { height, width: element.offsetWidth }
      emit(height)
    }

    function remeasure(): void {
      const element = ref.current
      if (!element || element.offsetWidth === 0) return
      const height = contentExtent(element)
      // The comparison is with the last reported height, not the last measured one, so slow growth
      // still gets through: after 100, a height of 101 is held back and 103 is reported.
      const changed = !last || Math.abs(height - last.height) > NOISE_PX
      // A new width is reported even at the same height, unless the content has collapsed to 0.
      if (changed || (element.offsetWidth !== last?.width && height > 0)) report(element, height)
    }

    const observer = new ResizeObserver(() => {
      // Several resizes before the next frame lead to a single measurement.
      cancelAnimationFrame(resizeFrame)
      resizeFrame = requestAnimationFrame(remeasure)
    })

    function run(): void {
      const element = ref.current
      if (!element) return
      // The counter rises only while the width is 0. After eight waits the next attempt reports
      // whatever it finds.
      if (element.offsetWidth === 0 && framesWaited++ < MAX_FRAMES_WITHOUT_WIDTH) {
        runFrame = requestAnimationFrame(run)
        return
      }
      // An element without children reports 0. One whose children have no measurable box falls
      // back to its scroll height.
      report(element, element.children.length === 0 ? 0 : contentExtent(element) || element.scrollHeight)
      // The children are observed too, because they can grow while the element's own box keeps its
      // size.
      for (const box of [element, ...element.children]) observer.observe(box)
      clearTimeout(lateTimer)
      lateTimer = window.setTimeout(remeasure, LATE_LAYOUT_MS)
    }

    // A hidden window gets no animation frames.
    function guard(retries: number): void {
      guardTimer = window.setTimeout(() => {
        // One report ends the chain. Without any, 4 retries make five attempts, 220 ms apart.
        if (last) return
        run()
        if (retries > 0) guard(retries - 1)
      }, GUARD_MS)
    }

    run()
    guard(GUARD_RETRIES)
    return () => {
      cancelAnimationFrame(runFrame)
      cancelAnimationFrame(resizeFrame)
      clearTimeout(lateTimer)
      clearTimeout(guardTimer)
      observer.disconnect()
    }
  }, [ref, ...deps])
}
