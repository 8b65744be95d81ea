import { on, type Release } from '../kernel/events.ts'
import { isVertical, type Side } from './drivers/side.ts'
import type { SnapPoint } from './gesture/gesture.ts'

interface GrowingSheet {
  /** Whether an element belongs to the sheet itself. A popup that was opened from it lies inside its element too. */
  owns(target: Element): boolean
  side(): Side
  points(): readonly SnapPoint[]
  /** The snap point that the sheet rests at or heads for. */
  restPoint(): SnapPoint
  /** False until the sheet has come in. */
  hasRested(): boolean
  isMoving(): boolean
  expandOnScroll(): boolean
  /** Sends the sheet to a larger snap point. */
  grow(point: SnapPoint, forField: boolean): void
}

/** Where an element ends, measured from the edge of the sheet that comes in first. */
function endOf(target: HTMLElement, el: HTMLElement, side: Side): number {
  const [own, sheet] = [target.getBoundingClientRect(), el.getBoundingClientRect()]
  if (!isVertical(side)) return side === 'right' ? own.right - sheet.left : sheet.right - own.left
  return side === 'bottom' ? own.bottom - sheet.top : sheet.bottom - own.top
}

/** Shows more of a sheet for what gets the focus. A field gets all the room that there is. */
export const growForFocus = (el: HTMLElement, sheet: GrowingSheet): Release =>
  on(el, 'focusin', (event) => {
    const target = event.target as HTMLElement
    if (!sheet.owns(target)) return
    const rest = sheet.restPoint()
    const isField = target.matches('input, textarea')
    const end = endOf(target, el, sheet.side())
    if (target === el || (!isField && end <= rest.extent)) return
    // A sheet opens where its page wants it, so its first control can lie out of view.
    if (!isField && !sheet.hasRested()) return el.focus({ preventScroll: true })
    const points = sheet.points()
    const point = (!isField && points.find(({ extent }) => extent >= end)) || points.at(-1)!
    if (point.id !== rest.id) sheet.grow(point, isField)
  })

/** A turn of the wheel first grows a bottom sheet, as a push with a finger does, and then scrolls its content. */
export const growByWheel = (el: HTMLElement, sheet: GrowingSheet): Release =>
  on(
    el,
    'wheel',
    (event) => {
      if (sheet.side() !== 'bottom' || event.deltaY <= 0 || event.ctrlKey || !sheet.expandOnScroll()) return
      if (!sheet.owns(event.target as Element)) return
      const points = sheet.points()
      const next = points.find(({ extent }) => extent > sheet.restPoint().extent)
      const isMoving = sheet.isMoving()
      if (next || isMoving) event.preventDefault()
      if (next && !isMoving) sheet.grow(next, false)
    },
    { passive: false },
  )
