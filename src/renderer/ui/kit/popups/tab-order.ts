const FOCUSABLE =
  'a[href], button, input, select, textarea, summary, iframe, audio[controls], video[controls], [contenteditable], [tabindex]'

/** The radios of an element's group, which Tab takes as one stop. */
function radioGroup(el: HTMLElement): HTMLInputElement[] {
  if (!(el instanceof HTMLInputElement) || el.type !== 'radio' || !el.name) return []
  const sameName = document.querySelectorAll<HTMLInputElement>(
    `input[type="radio"][name="${CSS.escape(el.name)}"]`,
  )
  return [...sameName].filter(({ form }) => form === el.form)
}

const isReachable = (el: HTMLElement) =>
  el.tabIndex >= 0 &&
  !el.matches(':disabled') &&
  !el.closest('[inert]') &&
  el.checkVisibility({ visibilityProperty: true })

/** Whether Tab stops at an element. */
export function isTabbable(el: HTMLElement): boolean {
  if (!isReachable(el)) return false
  const checked = radioGroup(el).find((radio) => radio.checked)
  return !checked || checked === el || !isReachable(checked)
}

/** The elements inside another that may take the focus, in order. */
export const focusables = (root: HTMLElement) => [...root.querySelectorAll<HTMLElement>(FOCUSABLE)]

/** Those of them at which Tab stops now. */
export const tabbables = (root: HTMLElement) => focusables(root).filter(isTabbable)

/** Moves the focus from the last stop of an element to the first, and back. Elsewhere the browser moves it. */
export function wrapTab(event: KeyboardEvent, root: HTMLElement) {
  if (event.key !== 'Tab' || event.defaultPrevented) return
  const stops = tabbables(root)
  const edge = event.shiftKey ? stops[0] : stops.at(-1)
  const focused = document.activeElement
  if (edge && focused !== edge && !(event.shiftKey && focused === root)) return
  event.preventDefault()
  const next = (event.shiftKey ? stops.at(-1) : stops[0]) ?? root
  next.focus({ preventScroll: true })
}
