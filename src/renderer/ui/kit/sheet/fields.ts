import { on, type Release, releaseAll, targetOf } from '../kernel/events.ts'

const FIELD = 'input, textarea'

/**
 * Focuses the fields of a sheet on a tap without the browser scrolling the page and the sheet to them.
 * `isMoving` tells whether the sheet moves, as its fields stand elsewhere then.
 */
export function focusWithoutScrolling(sheet: HTMLElement, isMoving: () => boolean): Release {
  let isTouch = false
  return releaseAll([
    on(sheet, 'pointerdown', ({ pointerType }) => {
      isTouch = pointerType === 'touch'
    }),
    on(sheet, 'mousedown', (event) => {
      const field = (targetOf(event) as Element).closest<HTMLInputElement>(FIELD)
      if (!isTouch || !event.cancelable || !field || field === document.activeElement || isMoving()) return
      event.preventDefault()
      field.focus({ preventScroll: true })
      const caret = document.caretPositionFromPoint(event.clientX, event.clientY)
      // Only fields with text have a caret.
      if (caret?.offsetNode === field && field.selectionStart !== null)
        field.setSelectionRange(caret.offset, caret.offset)
    }),
  ])
}
