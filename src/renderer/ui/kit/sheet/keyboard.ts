import { on, type Release, releaseAll } from '../kernel/events.ts'
import { scrollAreaAt } from './drivers/scroll-area.ts'

const INSET = '--keyboard-inset'
/** The least distance between a focused field and the edge of what is visible. */
const FIELD_MARGIN = 16
const SLIDE = { duration: 250, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)', composite: 'add' } as const

const prefersStill = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/** How many pixels of the window the keyboard covers. */
export const keyboardInset = (host: HTMLElement) => Number.parseFloat(host.style.getPropertyValue(INSET)) || 0

/** Scrolls the focused field of a sheet into the part that the keyboard leaves visible. */
export function revealFocused(sheet: HTMLElement) {
  const field = sheet.ownerDocument.activeElement
  const area = field && field !== sheet && scrollAreaAt(field, sheet, 'bottom')
  if (!area) return
  const [visible, { top, bottom }] = [area.getBoundingClientRect(), field.getBoundingClientRect()]
  const below = bottom + FIELD_MARGIN - Math.min(visible.bottom, sheet.getBoundingClientRect().bottom)
  const above = top - FIELD_MARGIN - visible.top
  const behavior = prefersStill() ? 'instant' : 'smooth'
  if (below > 0) area.scrollBy({ top: below, behavior })
  else if (above < 0) area.scrollBy({ top: above, behavior })
}

/** Keeps a sheet, or the element that it lies in, above the on-screen keyboard. `relayout` places the sheet again. */
export function followKeyboard(sheet: HTMLElement, host: HTMLElement, relayout: () => void): Release {
  const win = sheet.ownerDocument.defaultView!
  const viewport = win.visualViewport!
  let inset = 0
  let slide: Animation | undefined

  function update() {
    const { height, offsetTop, scale } = viewport
    // A page that the user has zoomed in also has a smaller visual viewport.
    const covered = scale === 1 ? Math.max(0, Math.round(win.innerHeight - height - offsetTop)) : 0
    if (covered === inset) return
    inset = covered
    const before = sheet.getBoundingClientRect().top
    slide?.cancel()
    host.style.setProperty(INSET, `${inset}px`)
    relayout()
    const shift = before - sheet.getBoundingClientRect().top
    if (Math.abs(shift) < 1 || prefersStill()) return
    slide = sheet.animate({ translate: [`0px ${shift}px`, '0px 0px'] }, SLIDE)
  }
  update()
  return releaseAll([
    on(viewport, 'resize', update),
    on(viewport, 'scroll', update),
    () => slide?.cancel(),
    () => void host.style.removeProperty(INSET),
  ])
}
