import type { ActReply, Readback } from '../../contract.ts'
import { inputTypeOf, isEditableContent, isTextField } from './facts.ts'
import { press } from './input.ts'

/** Pages still read the old codes. */
const KEY_CODES: Readonly<Record<string, number>> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  ' ': 32,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
}
const NAMES: Readonly<Record<string, string>> = { Space: ' ', Spacebar: ' ', Esc: 'Escape', Return: 'Enter' }

const BUTTONS =
  'button, summary, [role=button], input[type=submit], input[type=button], input[type=reset], input[type=image]'
/** Here a field of several lines takes one. */
const SEARCH = 'search, [role=search]'
const TICKED = 'input[type=checkbox], input[type=radio], [role=checkbox], [role=switch]'

/** What a browser does on Enter in a field: it presses the form's submit button. */
function submitForm(field: Element): void {
  const form = (field as HTMLInputElement).form
  if (!form) return
  const button = [...form.elements].find(
    (each) => (each instanceof HTMLButtonElement ? each.type : inputTypeOf(each)) === 'submit',
  )
  if (button) press(button)
  else form.requestSubmit()
}

/** Does what the browser itself would do with the key, if the page has not. */
function doDefault(element: Element, key: string): Readback | undefined {
  if (key === 'Enter' && element.matches(`a[href], ${BUTTONS}`)) return press(element)
  if (key === ' ' && element.matches(`${BUTTONS}, ${TICKED}`)) return press(element)
  const isSearch = element instanceof HTMLTextAreaElement && element.closest(SEARCH) !== null
  if (key === 'Enter' && (element instanceof HTMLInputElement || isSearch)) submitForm(element)
  return undefined
}

/** Sends the key to the element. The keys that only write or move the caret have no effect of their own here. */
export function pressKey(element: Element, name: string): ActReply {
  const key = NAMES[name] ?? name
  if (key.length > 1 && !Object.hasOwn(KEY_CODES, key)) return { ok: false, error: 'unknown-key' }
  const isWriting = isTextField(element) || isEditableContent(element)
  if (isWriting && key.length === 1) return { ok: false, error: 'type-text-instead' }
  if (element instanceof HTMLElement) element.focus({ preventScroll: true })
  const before = location.href
  const keyCode = KEY_CODES[key] ?? key.toUpperCase().charCodeAt(0)
  const init = {
    key,
    code: key.trim() || 'Space',
    keyCode,
    which: keyCode,
    bubbles: true,
    cancelable: true,
    composed: true,
  }
  const isFree = element.dispatchEvent(new KeyboardEvent('keydown', init))
  const readback = (isFree && doDefault(element, key)) || undefined
  element.dispatchEvent(new KeyboardEvent('keyup', init))
  return { ok: true, readback: readback ?? { url: location.href, moved: location.href !== before } }
}
