/*
 * Follows one order through changes to the list's elements and to its entries, which are separate
 * things.
 */
import { expect, it } from 'vitest'
import { createOrder } from './document-order.ts'

it('follows elements that join, leave, move and are replaced', () => {
  const list = document.createElement('ul')
  document.body.append(list)
  const add = (key: string) => {
    const el = document.createElement('li')
    list.append(el)
    return { key, el }
  }
  const order = createOrder<{ key: string; el: HTMLElement }>()
  const keys = () => order.list().map(({ key }) => key)
  const [a, b, c] = [add('a'), add('b'), add('c')]
  // Added as c, a, b, so that insertion order can't pass for document order.
  const removals = [c, a, b].map((entry) => order.add(entry))
  expect(keys()).toEqual(['a', 'b', 'c'])
  expect(order.list()).toBe(order.list())

  list.prepend(c.el)
  expect(keys()).toEqual(['c', 'a', 'b'])
  a.el.remove()
  expect(keys()).toEqual(['c', 'b'])
  order.add(add('c'))
  expect(keys()).toEqual(['b', 'c'])
  // This entry has been replaced, so its removal changes nothing.
  removals[0]!()
  // The detached 'a' still counts here, though `list` leaves it out: 'a', 'b' and the new 'c'.
  expect(order.size()).toBe(3)
  list.remove()
})
