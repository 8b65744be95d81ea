import type { BoundPart } from '../kernel/primitive.ts'

interface RegionElements {
  region(): HTMLElement | undefined
  /** The toasts in document order. */
  toasts(): BoundPart[]
  isStaying(id: string): boolean
}

/** Moves the focus into the toasts and back to where it was. */
export function createRegionFocus({ region, toasts, isStaying }: RegionElements) {
  let returnTarget: HTMLElement | undefined
  let cameByShortcut = false

  const focus = (el?: HTMLElement) => el?.focus({ preventScroll: true })
  const goBack = () => {
    if (returnTarget?.isConnected) focus(returnTarget)
  }

  return {
    entered(from: HTMLElement) {
      returnTarget = from
    },
    left() {
      cameByShortcut = false
    },

    /** Moves the focus to the first toast, or back when it is among the toasts already. */
    toggle() {
      const focused = document.activeElement
      if (region()?.contains(focused)) return goBack()
      const first = toasts().find(({ key }) => isStaying(key))
      if (!first) return
      returnTarget = focused instanceof HTMLElement ? focused : undefined
      cameByShortcut = true
      focus(first.el)
    },

    /** After the shortcut, Tab at either end of the toasts leads back too. */
    keydown(event: KeyboardEvent) {
      if (event.key !== 'Tab' || !cameByShortcut || !returnTarget?.isConnected) return
      const stops = [...region()!.querySelectorAll<HTMLElement>('*')].filter(
        (el) => el.tabIndex >= 0 && !el.matches(':disabled, [inert] *'),
      )
      if (event.target !== stops.at(event.shiftKey ? 0 : -1)) return
      event.preventDefault()
      goBack()
    },

    /** Moves the focus from a toast that closes to the next one, or back when it was the only one. */
    moveFocusFrom(closing: HTMLElement) {
      const roots = toasts().filter(({ el, key }) => el === closing || isStaying(key))
      const others = roots.filter(({ el }) => el !== closing)
      const next =
        others[
          Math.min(
            roots.findIndex(({ el }) => el === closing),
            others.length - 1,
          )
        ]
      if (next) focus(next.el)
      else goBack()
    },
  }
}
