/*
 * Checks that card numbers hide a field by their digits, whatever the label's language.
 */
import { expect, it } from 'vitest'
import { isSensitiveRow, showsSecrets } from './sensitive-rows.ts'

// The parcel number sums to 68 in `hasCheckDigit`, no multiple of 10; the first card gives 30.
// Words around a number rule it out.
it.each([
  ['Kartennummer', '4111 1111 1111 1111', true],
  ['N° de carte', '3782-822463-10005', true],
  ['Sendung suchen', '00340434161094042557', false],
  ['Nachricht', 'Meine Karte ist 4111 1111 1111 1111.', false],
  ['Telefon', '030 901820', false],
])('hides the field "%s" with the value "%s": %s', (label, value, isHidden) => {
  expect(isSensitiveRow({ tag: 'textfield', label, value })).toBe(isHidden)
})

it('leaves a window with a card number in a mail visible', () => {
  const mail = { tag: 'textarea', label: 'Nachricht', value: 'Meine Karte ist 4111 1111 1111 1111.' }
  expect([isSensitiveRow(mail), showsSecrets([mail])]).toEqual([false, false])
})
