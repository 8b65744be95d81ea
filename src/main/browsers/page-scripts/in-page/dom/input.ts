import { oneLine } from '../../../../../shared/util/one-line.ts'
import type { Readback } from '../../contract.ts'
import { checkedOf, editableText, isEditableContent, isTextField } from './facts.ts'

/** Sends the events of a click. A navigation that the page starts later is not seen in the read-back. */
export function press(element: Element): Readback {
  const before = location.href
  const { x, y, width, height } = element.getBoundingClientRect()
  const at = { clientX: Math.round(x + width / 2), clientY: Math.round(y + height / 2) }
  const init = { ...at, bubbles: true, cancelable: true, composed: true }
  const pointer = { ...init, pointerType: 'mouse', isPrimary: true }
  element.dispatchEvent(new PointerEvent('pointerdown', { ...pointer, buttons: 1 }))
  element.dispatchEvent(new MouseEvent('mousedown', { ...init, buttons: 1 }))
  element.dispatchEvent(new PointerEvent('pointerup', pointer))
  element.dispatchEvent(new MouseEvent('mouseup', init))
  if (element instanceof HTMLElement) element.click()
  else element.dispatchEvent(new MouseEvent('click', init))
  const checked = checkedOf(element)
  return { url: location.href, moved: location.href !== before, ...(checked !== 'mixed' && { checked }) }
}

function announceChange(element: Element): void {
  for (const type of ['input', 'change'])
    element.dispatchEvent(new Event(type, { bubbles: true, composed: true }))
}

/** Replaces the text and returns what the element holds afterwards; undefined when it takes no text. */
export function setText(element: Element, text: string): string | undefined {
  if (isTextField(element)) {
    if (element.readOnly) return undefined
    element.focus({ preventScroll: true })
    // Frameworks put a setter on the element itself, and ignore a change that was made through it.
    const { prototype } = element instanceof HTMLInputElement ? HTMLInputElement : HTMLTextAreaElement
    const before = element.value
    Reflect.set(prototype, 'value', text, element)
    if (text && !element.value) {
      // A date or a number field drops a text in any other form than its own.
      Reflect.set(prototype, 'value', before, element)
      return undefined
    }
    announceChange(element)
    return element.value
  }
  if (!isEditableContent(element)) return undefined
  element.focus({ preventScroll: true })
  // biome-ignore lint/performance/useDomNodeTextContent: a line feed in `textContent` would show as a space.
  element.innerText = text
  announceChange(element)
  return editableText(element)
}

/** Chooses an option by its text or its value. Without such an option it changes nothing and returns false. */
export function chooseOption(select: HTMLSelectElement, text: string): boolean {
  const fold = (label: string) => oneLine(label).toLowerCase()
  const options = [...select.options].filter((option) => !option.matches(':disabled'))
  const option =
    options.find(({ label }) => fold(label) === fold(text)) ?? options.find(({ value }) => value === text)
  if (!option) return false
  select.focus({ preventScroll: true })
  select.selectedIndex = option.index
  announceChange(select)
  return true
}
