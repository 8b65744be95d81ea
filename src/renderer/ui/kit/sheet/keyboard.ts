import { type Release, releaseAll } from '../kernel/events.ts'
import { trackKeyboard } from '../placement/track-keyboard.ts'
import { scrollAreaAt } from './drivers/scroll-area.ts'

/** The least distance between a focused field and the edge of what is visible. */
const FIELD_MARGIN = 16
const SLIDE = { duration: 250, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)', composite: 'add' } as const

const prefersStill = () => matchMedia('(prefers-reduced-motion: reduce)').matches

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
  let top = 0
  let slide: Animation | undefined
  const stop = trackKeyboard(host, {
    before() {
      top = sheet.getBoundingClientRect().top
      slide?.cancel()
    },
    after() {
      relayout()
      const shift = top - sheet.getBoundingClientRect().top
      if (Math.abs(shift) < 1 || prefersStill()) return
      slide = sheet.animate({ translate: [`0px ${shift}px`, '0px 0px'] }, SLIDE)
    },
  })
  return releaseAll([stop, () => slide?.cancel()])
}
