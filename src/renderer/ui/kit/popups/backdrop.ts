import type { Release } from '../kernel/events.ts'
import { animateIn } from './animations.ts'
import { showAgain } from './layer-stack.ts'

/** Shows an element of the page's own right below the content of a popup. `keep` spares it while the page is inert. */
export function createBackdrop(
  shownContent: () => HTMLElement | undefined,
  keep: (el: HTMLElement) => Release | undefined,
) {
  let el: HTMLElement | undefined
  let stopAnimation: Release | undefined

  function hide() {
    stopAnimation?.()
    stopAnimation = undefined
    if (el?.isConnected) el.hidePopover()
  }
  function show() {
    if (!el) return
    el.showPopover()
    stopAnimation = animateIn(el)
  }

  return {
    element: () => el,
    show,
    hide,
    bind(next: HTMLElement): Release {
      el = next
      el.popover = 'manual'
      const content = shownContent()
      const release = content && keep(el)
      if (content) {
        show()
        // What is shown last lies on top.
        showAgain(content)
      }
      return () => {
        release?.()
        if (el !== next) return
        hide()
        el = undefined
      }
    },
  }
}
