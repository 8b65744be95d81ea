import type { Release } from '../kernel/events.ts'
import { type LayoutBox, layoutBox } from './layout-box.ts'

export type Direction = 'left' | 'right' | 'up' | 'down' | 'none'

/** The direction in which a choice moves from one box of the page to another. */
export function directionBetween(
  from: DOMRect | undefined,
  to: DOMRect | undefined,
  orientation: 'horizontal' | 'vertical',
): Direction {
  if (!(from && to)) return 'none'
  const [before, after] = orientation === 'vertical' ? [from.top, to.top] : [from.left, to.left]
  if (before === after) return 'none'
  if (orientation === 'vertical') return after > before ? 'down' : 'up'
  return after > before ? 'right' : 'left'
}

interface IndicatorOptions {
  list(): HTMLElement | null | undefined
  active(): HTMLElement | undefined
  /** Finds the items inside the list. */
  itemSelector: string
  subscribe(remeasure: () => void): Release
  /** Gets the box of the active item, or nothing when there is none. */
  write(box: LayoutBox | undefined): void
}

/** Reports the box of a list's active item, also after the list or an item has changed its size. */
export function bindIndicator({ list, active, itemSelector, subscribe, write }: IndicatorOptions): Release {
  let observed = new Set<Element>()
  const observer = new ResizeObserver(update)

  function update() {
    const [container, item] = [list(), active()]
    write(container && item ? layoutBox(item, container) : undefined)
  }
  function remeasure() {
    const container = list()
    const next = new Set(container ? [container, ...container.querySelectorAll(itemSelector)] : [])
    for (const el of observed) if (!next.has(el)) observer.unobserve(el)
    for (const el of next) if (!observed.has(el)) observer.observe(el)
    observed = next
    update()
  }
  const unsubscribe = subscribe(remeasure)
  // The items may be bound after the indicator.
  let isReleased = false
  queueMicrotask(() => {
    if (!isReleased) remeasure()
  })
  return () => {
    isReleased = true
    unsubscribe()
    observer.disconnect()
  }
}
