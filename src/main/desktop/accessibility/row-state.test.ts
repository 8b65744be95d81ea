/*
 * Checks that a row's toggle code, explicit flags, scroll position and shortcut merge into one
 * state.
 */
import { expect, it } from 'vitest'
import { axRowStateOf } from './row-state.ts'

// An unselected radio yields no state, an explicit `checked: false` beats the value "1", and a
// scroll of 0 is dropped.
it.each([
  [{ tag: 'checkbox', value: '2' }, { checked: 'mixed' }],
  [{ tag: 'checkbox', value: '1', ax: { checked: false } }, { checked: false }],
  [{ tag: 'radio', value: '0' }, undefined],
  [{ tag: 'textfield', value: '1' }, { value: '1' }],
  [{ tag: 'textfield', value: 'hunter2', ax: { subrole: 'AXSecureTextField', checked: true } }, undefined],
  [
    { tag: 'scrollarea', ax: { scroll: { v: 40.4, h: 0 }, keys: '(cmd + "k")' } },
    { scroll: { v: 40 }, keys: 'cmd+k' },
  ],
])('gives %j the state %j', (row, state) => {
  expect(axRowStateOf({ label: 'Option', ...row })).toEqual(state)
})
