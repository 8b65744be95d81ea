import { type Release, releaseAll } from '../kernel/events.ts'
import { setStyle } from '../kernel/inline-style.ts'
import type { PresentedSheet } from './present-sheet.ts'

const LONGEST_EXIT_MS = 5000

/** The sheet that an element lies in. */
export const panelAround = (el: HTMLElement) =>
  el.parentElement?.closest<HTMLElement>('[data-sheet]') ?? undefined

/** Hides everything in a container but the kept elements and what they lie in. */
function isolate(container: Element, keep: readonly Element[]): Release {
  return releaseAll(
    [...container.children].map((child) => {
      if (keep.includes(child)) return undefined
      if (keep.some((el) => child.contains(el))) return isolate(child, keep)
      return child instanceof HTMLElement ? setStyle(child, 'display', 'none') : undefined
    }),
  )
}

/** Shows the content of a popup in a sheet, in place of what the sheet shows. Its trigger stays as the way back. */
export function drillIn(
  el: HTMLElement,
  panel: HTMLElement,
  trigger: HTMLElement | undefined,
): PresentedSheet {
  // Without this the browser hides it until it is shown above the page.
  el.popover = null
  el.dataset.drillIn = ''
  const { scrollTop } = panel
  const restore = releaseAll([
    isolate(panel, trigger ? [el, trigger] : [el]),
    () => {
      delete el.dataset.drillIn
      el.popover = 'manual'
      panel.scrollTop = scrollTop
    },
  ])
  panel.scrollTop = 0
  return {
    close(withParent) {
      if (!withParent) return restore()
      // The page stays until the sheet is gone. A popup is shown for as long as something in it is animated.
      const hold = el.animate([], LONGEST_EXIT_MS)
      queueMicrotask(() => {
        const exits = panel.getAnimations().map(({ finished }) => finished)
        void Promise.allSettled(exits).then(() => hold.finish())
      })
    },
    destroy: restore,
  }
}
