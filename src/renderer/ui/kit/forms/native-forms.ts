import { isComposing, on, type Release, targetOf } from '../kernel/events.ts'

export type TextControl = HTMLInputElement | HTMLTextAreaElement

/** Calls back once the browser has reset the controls of a form. The "reset" event comes before that. */
export const onFormReset = (
  el: Element,
  getForm: () => HTMLFormElement | null | undefined,
  callback: () => void,
) =>
  on(
    el.ownerDocument,
    'reset',
    (event) => {
      if (event.target === getForm()) setTimeout(() => event.defaultPrevented || callback())
    },
    true,
  )

/** Whether a disabled fieldset disables an element. The controls in its first legend stay enabled. */
function fieldsetDisabled(el: Element): boolean {
  for (
    let fieldset = el.parentElement?.closest('fieldset');
    fieldset;
    fieldset = fieldset.parentElement?.closest('fieldset')
  )
    if (fieldset.disabled && !fieldset.querySelector(':scope > legend')?.contains(el)) return true
  return false
}

/** Reports whether a fieldset disables an element, at once and on every change. */
export function watchFieldsets(el: Element, report: (isDisabled: boolean) => void): Release {
  let known: boolean | undefined
  const observer = new MutationObserver(check)
  function check() {
    observer.disconnect()
    // A legend that comes or goes also changes what a fieldset disables.
    for (let around = el.parentElement; around?.closest('fieldset'); around = around.parentElement)
      observer.observe(around, { childList: true, attributeFilter: ['disabled'] })
    const isDisabled = fieldsetDisabled(el)
    if (isDisabled === known) return
    known = isDisabled
    report(isDisabled)
  }
  check()
  return () => observer.disconnect()
}

/** Tells the page that the user has changed a control that shows its value in another way than by typing. */
export function dispatchChange(el: Element | undefined, types: ('input' | 'change')[] = ['input', 'change']) {
  // React and others who listen have seen the new value by then.
  queueMicrotask(() => {
    if (!el?.isConnected) return
    if (types.includes('input')) el.dispatchEvent(new Event('input', { bubbles: true, composed: true }))
    if (types.includes('change')) el.dispatchEvent(new Event('change', { bubbles: true }))
  })
}

const TEXT_LIKE = [
  'date',
  'datetime-local',
  'email',
  'month',
  'number',
  'password',
  'search',
  'tel',
  'text',
  'time',
  'url',
  'week',
]

/** The inputs that keep Enter from sending a form without a button, when there are several. */
const textInputs = (form: HTMLFormElement) =>
  [...form.elements].filter((el) => el instanceof HTMLInputElement && TEXT_LIKE.includes(el.type))

type SubmitButton = HTMLButtonElement | HTMLInputElement

const defaultButton = (form: HTMLFormElement) =>
  [...form.elements].find((el): el is SubmitButton => (el as SubmitButton).type === 'submit')

/** Sends a form as Enter in one of its native checkboxes would. */
export function submitImplicitly(form: HTMLFormElement | null | undefined) {
  const button = form && defaultButton(form)
  if (button) button.click()
  else if (form && textInputs(form).length <= 1) form.requestSubmit()
}

/** Whether a form reset leaves the value alone: a page that controls it without naming a default keeps it itself. */
export const keepsValueOnReset = (controlled: unknown, defaultValue: unknown) =>
  controlled !== undefined && defaultValue === undefined

const segments = new WeakSet<Element>()
/** The keys that one of the segments has answered. */
const answered = new WeakSet<Event>()

/**
 * Makes an input one segment of a control, such as the month of a date. The segments then don't count as inputs when Enter
 * sends a form that has no button.
 */
export function bindSegmentSubmit(input: HTMLInputElement): Release {
  segments.add(input)
  const stop = on(input.ownerDocument, 'keydown', (event) => {
    const { form } = input
    if (!form || event.key !== 'Enter' || event.defaultPrevented || isComposing(event)) return
    const inputs = textInputs(form)
    if (answered.has(event) || !inputs.some((el) => el === targetOf(event))) return
    answered.add(event)
    // The browser sends a form with a single input itself.
    if (!defaultButton(form) && inputs.length > 1 && inputs.filter((el) => !segments.has(el)).length <= 1)
      form.requestSubmit()
  })
  return () => {
    stop()
    segments.delete(input)
  }
}
