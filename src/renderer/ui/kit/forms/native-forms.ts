import { on, type Release } from '../kernel/events.ts'

export type TextControl = HTMLInputElement | HTMLTextAreaElement
export type FormControl = TextControl | HTMLSelectElement | HTMLButtonElement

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
export function isInDisabledFieldset(el: Element): boolean {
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
  const observer = new MutationObserver(() => report(isInDisabledFieldset(el)))
  for (
    let fieldset = el.closest('fieldset');
    fieldset;
    fieldset = fieldset.parentElement?.closest('fieldset') ?? null
  )
    observer.observe(fieldset, { attributeFilter: ['disabled'] })
  report(isInDisabledFieldset(el))
  return () => observer.disconnect()
}
