import { on, type Release } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'
import type { createPopup } from './popup.ts'
import { bridgeBetween } from './safe-polygon.ts'

const OPEN_DELAY_MS = 300

interface HoverOptions {
  openOnHover?: boolean | undefined
  /** Milliseconds before the popup opens, and before it closes again. */
  delay?: number | undefined
  closeDelay?: number | undefined
}

type Popup = ReturnType<typeof createPopup>

/** The popups that the pointer opened. Only one stays open, besides those that it lies in. */
const hovered = perDocument(() => new Set<Popup>())

/** Opens a popup when the pointer rests on its trigger, and closes it when the pointer leaves both. */
export function createHover(popup: Popup, options: () => HoverOptions) {
  let openTimer: ReturnType<typeof setTimeout> | undefined
  let closeTimer: ReturnType<typeof setTimeout> | undefined
  let stopWatching: Release | undefined

  function stay() {
    clearTimeout(closeTimer)
    stopWatching?.()
    stopWatching = undefined
  }

  function closeSoon(event: PointerEvent) {
    stay()
    closeTimer = setTimeout(() => {
      const content = popup.shown()
      if (!content?.contains(document.activeElement)) popup.hide({ reason: 'trigger-hover', event })
    }, options().closeDelay ?? 0)
  }

  function closeOthers(trigger: Element, event: PointerEvent) {
    for (const other of hovered()) {
      const content = other.shown()
      if (other.opener() !== 'hover' || !content) hovered().delete(other)
      else if (other !== popup && !content.contains(trigger) && !content.contains(document.activeElement))
        other.hide({ reason: 'trigger-hover', event })
    }
  }

  return {
    enterTrigger(event: PointerEvent, trigger: Element, key: string, payload: unknown) {
      if (event.pointerType === 'touch' || !options().openOnHover) return
      stay()
      const open = () => {
        closeOthers(trigger, event)
        hovered().add(popup)
        popup.show({ reason: 'trigger-hover', event, trigger: key, payload })
      }
      clearTimeout(openTimer)
      if (popup.isOpen()) open()
      else openTimer = setTimeout(open, options().delay ?? OPEN_DELAY_MS)
    },
    enterContent: stay,
    /** The pointer may cross the gap between the trigger and the popup. */
    leave(event: PointerEvent) {
      clearTimeout(openTimer)
      if (event.pointerType === 'touch' || !popup.isOpen() || popup.opener() !== 'hover') return
      const [trigger, content] = [popup.activeTrigger(), popup.shown()]
      if (!trigger || !content) return closeSoon(event)
      const isBetween = bridgeBetween(trigger.getBoundingClientRect(), content.getBoundingClientRect())
      const check = (move: PointerEvent) => {
        if (!isBetween({ x: move.clientX, y: move.clientY })) closeSoon(move)
      }
      stay()
      stopWatching = on(document, 'pointermove', check)
      check(event)
    },
    stop() {
      clearTimeout(openTimer)
      stay()
      hovered().delete(popup)
    },
  }
}
