/*
 * Draws the calculator and feeds one `Calculation` from its buttons and from the keyboard. Both
 * end in `press`, which passes the key on and copies the new display text. Opening the app again
 * brings the open window forward with its sum intact, while a closed one is built anew from zero.
 */
import { Calculation } from './calculation.ts'
import { appIcon, element, oneWindow } from './element.ts'
import type { MacForApps, PracticeApp } from './practice-app.ts'

/**
 * The order is that of the buttons. The list also decides which keyboard keys are accepted.
 */
const keys = ['C', '±', '%', '÷', '7', '8', '9', '×', '4', '5', '6', '−', '1', '2', '3', '+', '0', '.', '=']
const names: Record<string, string> = {
  C: 'Clear',
  '±': 'Change sign',
  '%': 'Percent',
  '÷': 'Divide',
  '×': 'Multiply',
  '−': 'Subtract',
  '+': 'Add',
  '.': 'Decimal point',
  '=': 'Equals',
}
/**
 * Keyboard keys whose names differ from the calculator's own. A comma works as the decimal point
 * too.
 */
const typed: Record<string, string> = {
  '/': '÷',
  '*': '×',
  '-': '−',
  ',': '.',
  Enter: '=',
  Escape: 'C',
  Backspace: '⌫',
}

function openCalculator(mac: MacForApps) {
  const calculation = new Calculation()
  const display = element('output', { ariaLabel: 'Result' }, calculation.display)
  const press = (key: string) => {
    calculation.press(key)
    display.textContent = calculation.display
  }

  const buttons = keys.map((key) =>
    element(
      'button',
      {
        type: 'button',
        className: /[\d.]/.test(key) ? 'digit' : /[÷×−+=]/.test(key) ? 'operator' : '',
        ariaLabel: names[key] ?? key,
        onclick: () => press(key),
      },
      key,
    ),
  )
  const content = element(
    'div',
    { className: 'practice-app calculator', tabIndex: -1 },
    display,
    element('div', { className: 'keys' }, ...buttons),
  )
  content.addEventListener('keydown', (event) => {
    // A shortcut such as cmd+1 must not enter a digit.
    if (event.metaKey || event.ctrlKey || event.altKey) return
    const key = typed[event.key] ?? event.key
    // "⌫" has no button, so it is allowed separately. Other keys, such as Tab, keep their usual
    // effect.
    if (!keys.includes(key) && key !== '⌫') return
    // Enter computes the result, whichever button has the focus.
    event.preventDefault()
    press(key)
  })
  const window = mac.openWindow({ title: 'Calculator', width: 252, height: 372, content })
  // The content can hold the focus because of its `tabIndex`, so keys work before any button is
  // clicked.
  content.focus()
  return { window }
}

const theCalculator = oneWindow(openCalculator)

export const calculator: PracticeApp = {
  name: 'Calculator',
  // WhatsApp has such an invisible mark.
  ownName: '\u200eCalculator',
  bundleId: 'practice.calculator',
  icon: appIcon(
    '#e98a3a',
    '<g fill="#fff"><rect x="16" y="14" width="32" height="10" rx="3"/><circle cx="20" cy="34" r="4"/><circle cx="32" cy="34" r="4"/><circle cx="44" cy="34" r="4"/><circle cx="20" cy="46" r="4"/><circle cx="32" cy="46" r="4"/><circle cx="44" cy="46" r="4"/></g>',
  ),
  open: (mac) => void theCalculator(mac),
}
