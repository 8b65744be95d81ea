/*
 * Checks two answers for each field: whether it takes a password and whether its content may be
 * kept. They are not opposites: the label "Wi-Fi passphrase" gives false for both.
 */
import { expect, it } from 'vitest'
import { isPasswordField, mayKeepContent } from './password-fields.ts'

// For a one-time code the label decides: "Your PIN" contains "pin", "Voucher" none of the code
// words. The shown password is found by its autofill value, as its type is plain text.
it.each([
  ['a macOS password field', { role: 'AXTextField', subrole: 'AXSecureTextField' }, true, false],
  ['a browser’s password field', { role: 'AXSecureTextField' }, true, false],
  ['a password box of Windows', { tag: 'PasswordBox' }, true, false],
  ['a web page’s password input', { role: 'textbox', inputType: 'password' }, true, false],
  ['a shown password', { inputType: 'text', autofill: 'section-a new-password' }, true, false],
  ['a one-time code', { autofill: 'one-time-code', label: 'Your PIN' }, true, false],
  ['a voucher’s code', { autofill: 'one-time-code', label: 'Voucher' }, false, true],
  ['a field that only its label marks', { role: 'AXTextField', label: 'Wi-Fi passphrase' }, false, false],
  [
    'an ordinary field',
    { tag: 'textfield', inputType: 'text', autofill: 'email', label: 'E-mail' },
    false,
    true,
  ],
])('tells of %s whether to type there and whether to keep its content', (_what, field, password, kept) => {
  expect([isPasswordField(field), mayKeepContent(field)]).toEqual([password, kept])
})
