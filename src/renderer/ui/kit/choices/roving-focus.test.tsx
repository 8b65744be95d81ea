/*
 * Checks where the tab stop ends up after an arrow key has moved the focus, with and without
 * `remember`. Plain buttons are bound to the roving focus over a bare store, with no React
 * involved.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import type { AnyPart } from '../kernel/part.ts'
import { createStore } from '../kernel/store.ts'
import { createRovingFocus, type RovingState } from './roving-focus.ts'

function group(remember: boolean) {
  const store = createStore<RovingState>({ stop: null })
  const focus = createRovingFocus(store, {
    remember,
    // No function of its own, so the default arrows apply.
    move: () => undefined,
    orientation: () => 'vertical',
    disabled: () => false,
    focusable: () => true,
    preferred: ({ key }) => key === 'b',
    loop: () => false,
  })
  const items = ['a', 'b', 'c'].map((key) => {
    const el = Object.assign(document.createElement('button'), { textContent: key })
    el.addEventListener('keydown', (event) => focus.keydown(event, el))
    document.body.append(el)
    // Holds just what `bind` and the options above read of a part.
    focus.bind(el, { key, props: {}, onProps: () => () => {} } as unknown as AnyPart)
    return el
  })
  return { stop: () => store.get().stop, items }
}

it.each([
  { remember: true, stop: 'c' },
  { remember: false, stop: 'b' },
])('has its tab stop at $stop after the focus moved, with remember $remember', async ({ remember, stop }) => {
  const { items, ...of } = group(remember)
  await soon(of.stop).toBe('b')
  items[1]!.focus()
  // Down moves the focus from b to c in both cases. The stop goes along only when it is
  // remembered; otherwise it stays at the preferred b.
  items[1]!.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true, cancelable: true }))
  expect([document.activeElement, of.stop()]).toEqual([items[2], stop])
  for (const el of items) el.remove()
})
