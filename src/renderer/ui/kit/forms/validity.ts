type Validated = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

interface HeldMessage {
  message: string
  /** The kind of fault that the message stands for, such as "rangeUnderflow". */
  flag: string
  /** The message that the page had set before. */
  page: string
}

const held = new WeakMap<Element, HeldMessage>()

/** Bubbles from a control whose validity the kit has changed. */
export const VALIDITY_EVENT = 'ui-sdk-validity'

/** The kind of fault that the kit's message on a control stands for. */
export const componentFlagOf = (el: Element) => held.get(el)?.flag

/** Marks a control as invalid for a reason of the kit's own. An empty message puts the page's own message back. */
export function setComponentValidity(el: Validated, message: string, flag = 'customError') {
  const known = held.get(el)
  if ((known?.message ?? '') === message && (!message || known?.flag === flag)) return
  if (message) {
    const page = known?.page ?? (el.validity.customError ? el.validationMessage : '')
    held.set(el, { message, flag, page })
    el.setCustomValidity(message)
  } else {
    held.delete(el)
    // The page may have set another message meanwhile.
    if (!el.willValidate || el.validationMessage === known!.message) el.setCustomValidity(known!.page)
  }
  el.dispatchEvent(new Event(VALIDITY_EVENT, { bubbles: true }))
}

/** The browser's own message for an empty required control, in the user's language. */
export function valueMissingMessage(type: string): string {
  const control = document.createElement(type === 'select' ? 'select' : 'input')
  if (control instanceof HTMLInputElement) control.type = type
  control.name = 'control'
  control.required = true
  return control.validationMessage
}
