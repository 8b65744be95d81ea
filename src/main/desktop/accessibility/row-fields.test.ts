/*
 * Checks how a raw helper row is reduced to a value and state facts, how its address is shortened,
 * and which application's window it sits in. Every case is a table entry passed straight to the
 * exported function, so cases share no state.
 */
import { expect, test } from 'vitest'
import { type AxDumpRow, type AxDumpWindow, axRowElsewhere, axRowUrl, axWinRowFields } from './row-fields.ts'

// A password field keeps its role and subrole but loses both value and address. A label such as
// "Show Passcode" is enough to withhold even a checkbox's "1".
test.each<[AxDumpRow, object]>([
  [{ tag: 'textfield', value: ' one \n two ' }, { value: 'one two' }],
  [{ tag: 'text', value: 'Said already' }, {}],
  [{ tag: 'checkbox', checked: true }, { value: '1' }],
  [{ tag: 'checkbox', checked: 'mixed' }, { value: '2' }],
  [{ tag: 'radio', selected: false }, { value: '0' }],
  [{ tag: 'radio' }, {}],
  [{ tag: 'checkbox', label: 'Show Passcode', checked: true }, {}],
  [
    {
      tag: 'textfield',
      role: 'AXTextField',
      subrole: 'AXSecureTextField',
      value: 'hunter2',
      url: 'https://a.example',
    },
    { ax: { role: 'AXTextField', subrole: 'AXSecureTextField' } },
  ],
  [
    {
      tag: 'row',
      selected: true,
      expanded: false,
      blocked: true,
      scroll: { v: 12.4, h: -1 },
      isDefault: true,
    },
    { ax: { selected: true, expanded: false, blocked: true, scroll: { v: 12 }, isDefault: true } },
  ],
  [{ tag: 'menuitem', keys: ' Cmd + Shift + K ' }, { ax: { keys: 'cmd+shift+k' } }],
])('reads an element’s value and state: %o', (row, fields) => {
  expect(axWinRowFields(row)).toEqual(fields)
})

// Control characters go before parsing, so the newline and tab inside the second address vanish
// instead of splitting it.
test.each([
  ['https://ada:pw@a.example:8080/x/y?token=1#top', 'https://a.example:8080/x/y'],
  ['HTTPS://a.example/\n\tx', 'https://a.example/x'],
  ['http://', undefined],
  ['chrome://settings/privacy', 'chrome://settings/privacy'],
  ['chrome://x?token=1', undefined],
  ['notes-app://open/abc', undefined],
  ['file:///Users/ada/notes.txt', undefined],
])('removes credentials, query and fragment from the address %s', (url, told) => {
  expect(axRowUrl({ tag: 'link', url })).toBe(told)
})

const OWN = 99
const window = (pid?: number, owned?: boolean): AxDumpWindow => ({
  role: '',
  rows: 0,
  status: '',
  partial: false,
  ...(pid && { pid }),
  ...(owned !== undefined && { owned }),
})

// Row 2 of two windows has no entry and counts as "app", while a row without an index falls back
// to window 0. Own process id is compared before `owned`, so the last case gives "jarn" although
// the window is owned.
test.each<[number | undefined, AxDumpWindow[] | undefined, string | undefined]>([
  [1, undefined, undefined],
  [2, [window(5), window(5)], 'app'],
  [undefined, [window(5)], undefined],
  [1, [window(5), window(5)], undefined],
  [1, [window(5), window(6)], 'app'],
  [1, [window(5), window(6, true)], undefined],
  [1, [window(5), window()], undefined],
  [1, [window(5), window(OWN, true)], 'jarn'],
])('determines whose window row %s of %o is in', (win, windows, whose) => {
  expect(axRowElsewhere(win === undefined ? {} : { win }, windows, OWN)).toBe(whose)
})
