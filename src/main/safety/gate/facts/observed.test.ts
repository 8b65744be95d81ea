/*
 * Runs two readers of screen data on small literal inputs and compares their complete results. The
 * cases share no state and need no setup, so a new one is simply another row in a table.
 */
import { expect, test } from 'vitest'
import { controlOfElement, extractObservedEmailRecipients } from './observed.ts'

// `toEqual` skips keys that are undefined but not those that are null, so `in_field: null` has to
// be there for the button.
test.each([
  [{ tag: '' }, undefined],
  [{ tag: 'searchfield' }, { role: 'AXSearchField', in_field: 'search' }],
  [
    { tag: 'textfield', ax: { subrole: 'AXSecureTextField' } },
    { role: 'AXTextField', subrole: 'AXSecureTextField', in_field: 'secure' },
  ],
  [
    { tag: 'button', label: 'OK', ax: { isDefault: true }, target: { id: 'e7' } },
    { role: 'AXButton', label: 'OK', identifier: 'e7', is_default_button: true, in_field: null },
  ],
])('describes the element %j as a control', (element, control) => {
  expect(controlOfElement(element)).toEqual(control)
})

test.each([
  ['a header line', [], 'From: me@x.org\r\nTo: Ann@X.org, bob@y.co', ['ann@x.org', 'bob@y.co']],
  ['the line after an empty header', [], 'To:\n\nann@x.org\nbob@y.co', ['ann@x.org']],
  ['an empty header before another header', [], 'To:\nFrom: me@x.org', []],
  ['a sentence that starts with "to"', [], 'To reach us, write to help@x.org', []],
  [
    'the rows after an empty field',
    [{ label: 'To' }, { label: 'ann@x.org' }, { label: 'Subject', value: 'bob@y.co' }],
    '',
    ['ann@x.org'],
  ],
  ['both text and rows', [{ label: 'Cc', value: 'ANN@x.org' }], 'To: ann@x.org', ['ann@x.org']],
])('reads the recipients of %s', (_name, rows, text, recipients) => {
  expect(extractObservedEmailRecipients(rows, text)).toEqual(recipients)
})
