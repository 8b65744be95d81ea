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

/** How long the next popup of a group opens at once after the pointer has left the last one. */
const GROUP_MS = 400

/** Makes a group of popups. Once one of them has opened, its neighbours open without a delay. */
export function createHoverGroup() {
  let leftAt = Number.NEGATIVE_INFINITY
  let open: Popup | undefined
  return {
    delay: (delay: number) => (open?.isOpen() || performance.now() - leftAt < GROUP_MS ? 0 : delay),
    opened(popup: Popup) {
      open = popup
    },
    left() {
      leftAt = performance.now()
    },
  }
}

export type HoverGroup = ReturnType<typeof createHoverGroup>

const isDisabled = (trigger: Element) => trigger.matches(':disabled, [data-disabled]')

/** Opens a popup when the pointer rests on its trigger, and closes it when the pointer leaves both. */
export function hoverOpening(
  popup: Popup,
  options: () => HoverOptions,
  group?: () => HoverGroup | undefined,
) {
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

  function closeOtherHovered(trigger: Element, event: PointerEvent) {
    for (const other of hovered()) {
      const content = other.shown()
      if (other.opener() !== 'hover' || !content) hovered().delete(other)
      else if (other !== popup && !content.contains(trigger) && !content.contains(document.activeElement))
        other.hide({ reason: 'trigger-hover', event })
    }
  }

  return {
    enterTrigger(event: PointerEvent, trigger: Element, key: string, payload: unknown) {
      if (event.pointerType === 'touch' || !options().openOnHover || isDisabled(trigger)) return
      stay()
      const open = () => {
        if (!options().openOnHover || isDisabled(trigger)) return
        group?.()?.opened(popup)
        closeOtherHovered(trigger, event)
        hovered().add(popup)
        popup.show({ reason: 'trigger-hover', event, trigger: key, payload })
      }
      clearTimeout(openTimer)
      const { delay = OPEN_DELAY_MS } = options()
      if (popup.isOpen()) open()
      else openTimer = setTimeout(open, group?.()?.delay(delay) ?? delay)
    },
    enterContent: stay,
    /** The pointer may cross the gap between the trigger and the popup. */
    leave(event: PointerEvent) {
      clearTimeout(openTimer)
      if (event.pointerType === 'touch' || !popup.isOpen() || popup.opener() !== 'hover') return
      group?.()?.left()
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
