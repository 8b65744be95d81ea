/*
 * Runs the tab order code on real elements in a browser, since it depends on layout, shadow trees
 * and focus. The first two tests only read the computed stops, while the last one presses real
 * keys, so that `trapTab` and the browser's own focus movement are checked together.
 */
import { expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { composedTabbables, isTabbable, positiveTabStops, trapTab } from './tab-order.ts'

const byId = (id: string) => document.getElementById(id)!
const namesOf = (elements: HTMLElement[]) => elements.map(({ id }) => id)

it('lists the stops of shadow trees in the order in which Tab visits them', () => {
  document.body.innerHTML = `
    <main>
      <button id="first"></button>
      <x-host id="host"><button id="slotted"></button></x-host>
      <x-host id="skipped" tabindex="-1"></x-host>
      <button id="early" tabindex="2"></button>
      <div inert><button></button></div>
    </main>`
  byId('host').attachShadow({ mode: 'open' }).innerHTML =
    '<button id="inner"></button><slot></slot><button id="inner-early" tabindex="1"></button>'
  // A negative index on a shadow host takes its whole tree out of the order, so this button must
  // not be listed.
  byId('skipped').attachShadow({ mode: 'open' }).innerHTML = '<button></button>'
  const stops = composedTabbables(document.querySelector('main')!)
  expect(namesOf(stops)).toEqual(['first', 'inner-early', 'inner', 'slotted', 'early'])
  expect(namesOf(positiveTabStops(stops, document.body))).toEqual(['inner-early', 'early'])
})

it('stops at an unchecked radio only while the checked one of its group is out of reach', () => {
  document.body.innerHTML = `
    <input type="radio" name="size" id="s">
    <input type="radio" name="size" id="m" checked>`
  expect([isTabbable(byId('s')), isTabbable(byId('m'))]).toEqual([false, true])
  // Hiding the checked radio makes it unreachable, yet it stays checked.
  byId('m').hidden = true
  expect([isTabbable(byId('s')), isTabbable(byId('m'))]).toEqual([true, false])
})

it('keeps Tab inside an element, with positive tab indexes first', async () => {
  document.body.innerHTML = `
    <button id="outside"></button>
    <main tabindex="-1"><button id="a"></button><button id="b" tabindex="1"></button><button id="c"></button></main>
    <button></button>`
  const root = document.querySelector('main')!
  root.addEventListener('keydown', (event) => trapTab(event, root))
  root.focus()
  const visited: string[] = []
  for (let i = 0; i < 4; i += 1) {
    await userEvent.keyboard('{Tab}')
    visited.push(document.activeElement!.id)
  }
  // `trapTab` moves the focus to b, a and b again. From a to c it leaves the step to the browser,
  // as neither has a positive index.
  expect(visited).toEqual(['b', 'a', 'c', 'b'])
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect(document.activeElement!.id).toBe('c')
})
