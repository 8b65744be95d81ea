import { expect, it } from 'vitest'
import { visibleLabel } from './visible-label.ts'

it.each([
  ['an invisible sign', 'De\u200blete', 'Delete'],
  ['a soft hyphen', 'Pay\u00adment', 'Payment'],
  ['a blank that does not break', 'Place\u00a0order', 'Place order'],
  ['a Cyrillic letter', 'D\u0435lete', 'Delete'],
  ['full-width letters', '\uff24elete', 'Delete'],
  ['a Cyrillic letter beside a Russian word', 'D\u0435lete файл', 'Delete файл'],
  ['Russian words', 'Не сохранять', 'Не сохранять'],
  ['an ellipsis', 'Open…', 'Open…'],
])('reads a label with %s as the user does', (_, label, seen) => {
  expect(visibleLabel(label)).toBe(seen)
})
