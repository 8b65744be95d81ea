import { computeAccessibleName, getRole } from 'dom-accessibility-api'
import { CONTROL_LABEL_MAX } from '../../../../../shared/desktop/guide-element.ts'
import { isPasswordField } from '../../../../../shared/safety/password-fields.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { FIELDS, textBeside } from './text-beside.ts'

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

/** Their items are pressed, and inherit the cursor from them. */
const LISTS = 'ul, ol, menu, table, thead, tbody'
const hasHandCursor = (element: Element | null): boolean =>
  element !== null && !element.matches(LISTS) && getComputedStyle(element).cursor === 'pointer'

/** Whether a control inside has all of the element's text. */
const wrapsControl = (element: Element): boolean => {
  const inner = element.querySelector(CONTROLS)?.textContent?.trim()
  return inner !== undefined && inner === element.textContent?.trim()
}

/** A page may set the cursor on the element that holds everything. */
const isPageFrame = (element: Element): boolean => {
  const { width, height } = element.getBoundingClientRect()
  return width * height > (innerWidth * innerHeight) / 2 && element.querySelector(CONTROLS) !== null
}

/** Whether the element is a button that the page made of a `div` or `span`, which only its cursor shows. */
export const isDrawnButton = (element: Element): boolean =>
  element instanceof HTMLElement &&
  !element.matches('html, body') &&
  // The button of a custom element is inside its shadow root.
  !element.shadowRoot &&
  hasHandCursor(element) &&
  !hasHandCursor(element.parentElement) &&
  !element.closest(`label, ${CONTROLS}`) &&
  // A card's link opens the same page as the card.
  !element.querySelector('label, a[href]') &&
  !wrapsControl(element) &&
  !isPageFrame(element) &&
  // Without a name it is decoration, or cannot be told from others.
  labelOf(element) !== ''

export const isControl = (element: Element): boolean => element.matches(CONTROLS)

/** The control to which a press of the element goes: the button around an icon or a part of its text. */
export function controlOf(element: Element): Element {
  for (let at: Element | null = element; at; at = at.parentElement)
    if (isControl(at) || isDrawnButton(at)) return at
  return element
}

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
  return isControl(element) || isDrawnButton(element) ? 'button' : 'generic'
}

const PLACEHOLDERS = ['placeholder', 'aria-placeholder', 'data-placeholder']

/** The text of an element whose role gives it no name, or the name of its picture. */
function contentOf(element: Element): string {
  const picture = element.querySelector('img, svg, [role=img]')
  // biome-ignore lint/performance/useDomNodeTextContent: hidden text must not name a control.
  return (element as HTMLElement).innerText?.trim() || (picture ? computeAccessibleName(picture) : '')
}

/** The name that the page gives the element, or else what a person takes for it. */
export function labelOf(element: Element): string {
  const placeholder = () => PLACEHOLDERS.map((name) => element.getAttribute(name)).find(Boolean)
  // A hidden input has no accessible name, though its label is shown.
  const label = (element as HTMLInputElement).labels?.[0]
  const beside = () => (label && contentOf(label)) || textBeside(element, CONTROLS)
  const seen = () => (element.matches(FIELDS) ? beside() : contentOf(element))
  return oneLine(computeAccessibleName(element) || placeholder() || seen(), CONTROL_LABEL_MAX)
}

export const isSecure = (element: Element, label = labelOf(element)): boolean =>
  isPasswordField({
    inputType: inputTypeOf(element),
    role: attributeOf(element, 'role'),
    autofill: attributeOf(element, 'autocomplete'),
    label,
  })

/** An editor's text with its paragraphs apart. */
// biome-ignore lint/performance/useDomNodeTextContent: it joins the last word of a line to the first of the next.
export const editableText = (element: HTMLElement): string => element.innerText

/** The text that a field or a list shows. The caller has checked that the element is not secure. */
export function shownValue(element: Element): string | undefined {
  if (element instanceof HTMLSelectElement)
    return [...element.selectedOptions].map(({ label }) => label).join(', ')
  if (isTextField(element)) return element.value.slice(0, VALUE_MAX)
  if (isEditableContent(element)) return editableText(element).slice(0, VALUE_MAX)
  if (!(element instanceof HTMLElement && element.matches('[role=combobox]'))) return undefined
  // biome-ignore lint/performance/useDomNodeTextContent: the choices inside may be hidden.
  return element.innerText.slice(0, VALUE_MAX)
}

export function checkedOf(element: Element): boolean | 'mixed' | undefined {
  if (element instanceof HTMLInputElement && /^(?:checkbox|radio)$/.test(element.type))
    return element.indeterminate ? 'mixed' : element.checked
  const state = attributeOf(element, 'aria-checked') ?? attributeOf(element, 'aria-pressed')
  return state === undefined || state === 'mixed' ? state : state === 'true'
}
