import { computeAccessibleName, getRole } from 'dom-accessibility-api'
import { CONTROL_LABEL_MAX } from '../../../../../shared/desktop/guide-element.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { isSecureField } from '../../secure-fields.ts'

const VALUE_MAX = 1000
const CONTROL_ROLES =
  'button link checkbox radio switch tab option menuitem menuitemcheckbox menuitemradio treeitem textbox searchbox combobox slider spinbutton'
const CONTROLS = [
  'a[href], button, input:not([type=hidden]), select, textarea, summary',
  '[contenteditable]:not([contenteditable=false])',
  ...CONTROL_ROLES.split(' ').map((role) => `[role=${role}]`),
].join()
const NO_TEXT_INPUTS = /^(?:button|submit|reset|image|checkbox|radio|file|hidden)$/

export const attributeOf = (element: Element, name: string): string | undefined =>
  element.getAttribute(name)?.trim().toLowerCase() || undefined

export const isControl = (element: Element): boolean => element.matches(CONTROLS)

export const inputTypeOf = (element: Element): string | undefined =>
  element instanceof HTMLInputElement ? element.type : undefined

export const isDisabled = (element: Element): boolean => element.matches(':disabled, [aria-disabled=true]')

export const isTextField = (element: Element): element is HTMLInputElement | HTMLTextAreaElement =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && !NO_TEXT_INPUTS.test(element.type))

export const isEditableContent = (element: Element): element is HTMLElement =>
  element instanceof HTMLElement && element.isContentEditable

export function roleOf(element: Element): string {
  // Password, date and file inputs have no ARIA role.
  const role = getRole(element)?.toLowerCase()
  if (role) return role
  if (isTextField(element) || isEditableContent(element)) return 'textbox'
  return isControl(element) ? 'button' : 'generic'
}

export function labelOf(element: Element): string {
  const name = computeAccessibleName(element) || element.getAttribute('placeholder') || ''
  return oneLine(name, CONTROL_LABEL_MAX)
}

export const isSecure = (element: Element, label = labelOf(element)): boolean =>
  isSecureField({
    inputType: inputTypeOf(element),
    role: attributeOf(element, 'role'),
    autocomplete: attributeOf(element, 'autocomplete'),
    label,
  })

/** An editor's text with its paragraphs apart. */
// biome-ignore lint/performance/useDomNodeTextContent: it joins the last word of a line to the first of the next.
export const editableText = (element: HTMLElement): string => element.innerText

/** The text that a field or a list shows. The caller has checked that the element is not secure. */
export function shownValue(element: Element): string | undefined {
  if (element instanceof HTMLSelectElement) return element.selectedOptions[0]?.label
  if (isTextField(element)) return element.value.slice(0, VALUE_MAX)
  return isEditableContent(element) ? editableText(element).slice(0, VALUE_MAX) : undefined
}

export function checkedOf(element: Element): boolean | 'mixed' | undefined {
  if (element instanceof HTMLInputElement && /^(?:checkbox|radio)$/.test(element.type))
    return element.indeterminate ? 'mixed' : element.checked
  const state = attributeOf(element, 'aria-checked') ?? attributeOf(element, 'aria-pressed')
  return state === undefined || state === 'mixed' ? state : state === 'true'
}
