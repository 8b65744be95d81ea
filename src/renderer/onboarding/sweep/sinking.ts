import { GATHER } from '../../ui/glass/page-lean/gather.ts'
import type { Release } from '../../ui/kit/kernel/events.ts'

interface Sinking {
  to(gather: number): void
  end: Release
}

/** Shrinks an element towards a point of the window as the page gathers. `from` is the gather at which that starts. */
export function sinking(
  keep: Element | undefined,
  point: { x: number; y: number },
  sink: number,
  from: number,
): Sinking {
  if (!(keep instanceof HTMLElement) || sink <= 0) return { to() {}, end() {} }
  const { transformOrigin, transform } = keep.style
  const { left, top } = keep.getBoundingClientRect()
  keep.style.transformOrigin = `${point.x - left}px ${point.y - top}px`
  return {
    to(gather) {
      keep.style.transform = `scale(${(1 / (1 + sink * GATHER.pull * Math.max(0, gather - from))).toFixed(4)})`
    },
    end: () => void Object.assign(keep.style, { transformOrigin, transform }),
  }
}
