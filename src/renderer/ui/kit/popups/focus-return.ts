import { layers } from './layer-stack.ts'
import { rememberPlace } from './neighbour.ts'
import { isTabbable } from './tab-order.ts'

type Caret = { anchor: Node; anchorOffset: number; focus: Node; focusOffset: number }

function caretIn(el: HTMLElement): Caret | undefined {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection() ?? {}
  if (!el.isContentEditable || !anchorNode || !focusNode || !el.contains(anchorNode)) return undefined
  return { anchor: anchorNode, anchorOffset: anchorOffset!, focus: focusNode, focusOffset: focusOffset! }
}

const focusedElement = () => {
  const { activeElement, body } = document
  return activeElement instanceof HTMLElement && activeElement !== body ? activeElement : undefined
}

interface Opening {
  trigger: HTMLElement | undefined
  /** A popup that was opened without a trigger may still have one. */
  otherTrigger: HTMLElement | undefined
  byKeyboard: boolean
}

interface FocusReturn {
  preferred?: HTMLElement | null | undefined
  strict?: boolean
}

/** Remembers where the focus is as a popup opens. */
export function rememberFocus({ trigger, otherTrigger, byKeyboard }: Opening) {
  const before = focusedElement()
  // A shortcut is pressed in the middle of something else.
  const nearest = byKeyboard && !trigger?.contains(before ?? null) ? [before, trigger] : [trigger, before]
  // A menu may close as its item opens a dialog.
  const below = before && layers(document).layerOf(before)
  const origins = [...nearest, ...(below?.focusOrigins() ?? []), otherTrigger].filter(
    (el) => el !== undefined,
  )
  const caret = before && caretIn(before)
  const neighbour = rememberPlace(trigger ?? before)

  return {
    origins,
    /** The popup that the new one was opened from. */
    below: layers(document).layerOf(trigger ?? before ?? document.body),
    /**
     * Brings the focus back to the first of `origins` that takes it, or to what is next to the trigger's place. `strict`
     * leaves it to the page when that has put something else there.
     */
    giveBack(content: HTMLElement, { preferred, strict }: FocusReturn = {}) {
      const take = (el: HTMLElement | null | undefined) => {
        if (!el?.isConnected || content.contains(el) || (el !== before && !isTabbable(el))) return false
        el.focus({ preventScroll: true })
        if (document.activeElement !== el) return false
        if (el === before && caret && el.contains(caret.anchor))
          getSelection()?.setBaseAndExtent(caret.anchor, caret.anchorOffset, caret.focus, caret.focusOffset)
        return true
      }
      if (![preferred, ...origins].some(take)) take(neighbour(content, strict))
    },
  }
}
