import './sheet.css'
import { perDocument } from '../kernel/per-document.ts'
import { type AttachedSheet, attachSheet } from './attach-sheet.ts'
import { registerVariables } from './effects/sheet-effects.ts'
import type { SheetSettings } from './sheet-settings.ts'

export { drillIn, panelAround } from './drill-in.ts'

/** Lets the first sheet animate its custom properties from its first frame. */
export const prepareVariables = () => registerVariables()

/** The popup that is shown as a sheet. */
interface SheetPopup {
  settings(): SheetSettings
  /** The element that dims the page behind the popup. */
  backdrop(): HTMLElement | undefined
  /** Lets the sheet come in. Without it the sheet is there at once. */
  animate: boolean
  dismissible(): boolean
  isOpen(): boolean
  /** Asks the popup to close after a swipe. The sheet comes back when the popup stays open. */
  requestClose(event: Event | undefined): void
  onDismissAttempt(event: Event | undefined): void
  /** Called as the sheet moves to where the page stays usable, and from there. */
  setPageUsable(usable: boolean): void
}

export interface PresentedSheet {
  /** Lets the sheet slide out. `withParent` when it closes only because the popup around it does. */
  close(withParent: boolean): void
  /** Applies settings that have changed. */
  update?(): void
  destroy(): void
}

/** The shown sheets from the lowest to the topmost. */
const shownSheets = perDocument((): AttachedSheet[] => [])

/** Turns the shown content of a popup into a sheet. */
export function presentSheet(el: HTMLElement, popup: SheetPopup): PresentedSheet {
  const win = el.ownerDocument.defaultView!
  const stack = shownSheets(el.ownerDocument)
  // The content may be rendered elsewhere. A modal sheet is the only place that it can have been opened from.
  const below = stack.findLast((each) => each.element.contains(el) || !each.isPageUsable())
  let returning = 0

  const sheet = attachSheet(el, {
    settings: popup.settings,
    backdrop: () => popup.settings().backdrop?.() ?? popup.backdrop(),
    dismissible: popup.dismissible,
    parent: () => below,
    onDismiss(event) {
      popup.requestClose(event)
      // The page may need until the next frame to close the popup.
      returning = win.requestAnimationFrame(() => {
        if (popup.isOpen()) sheet.returnToRest()
      })
    },
    onDismissAttempt: popup.onDismissAttempt,
    onPageUsable: popup.setPageUsable,
  })
  stack.push(sheet)
  sheet.open(popup.animate)
  popup.settings().onSheet?.(sheet)
  return {
    close: sheet.close,
    update: sheet.update,
    destroy() {
      win.cancelAnimationFrame(returning)
      stack.splice(stack.indexOf(sheet), 1)
      sheet.destroy()
      popup.settings().onSheet?.(undefined)
    },
  }
}
