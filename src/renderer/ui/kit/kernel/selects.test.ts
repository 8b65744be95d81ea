/*
 * Checks how a change of state is narrowed to the parts that it concerns: first the comparison
 * that finds the moved values, then the subscriptions that turn those values into calls. The
 * second test uses one store throughout, so each expectation starts from the state that the
 * previous one left.
 */
import { expect, it, vi } from 'vitest'
import type { AnyPart } from './part.ts'
import { eachMoved, selects } from './selects.ts'
import { createStore } from './store.ts'

// Lists lose their common start and end first, so going from x, y, z to x, z leaves only y.
it.each([
  { before: { a: 1, b: 2 }, after: { a: 1, b: 3, c: 4 }, moved: ['b', 'c'] },
  { before: { a: undefined }, after: null, moved: ['a'] },
  { before: ['x', 'y', 'z'], after: ['x', 'z'], moved: ['y'] },
  { before: ['x', 'x'], after: ['x', 'x', 'x'], moved: ['x'] },
  { before: undefined, after: ['x'], moved: ['x'] },
  { before: null, after: 'x', moved: [null, 'x'] },
])('finds the values that differ between $before and $after', ({ before, after, moved }) => {
  const notify = vi.fn()
  eachMoved(before, after, notify)
  expect(notify.mock.calls.flat()).toEqual(moved)
})

it('calls the parts that a change concerns, once each', () => {
  const store = createStore({ value: null as string | null, open: false, exiting: [] as string[], at: 0 })
  const selection = selects({
    value: ({ key }) => [key, null],
    exiting: [],
    at: { values: () => [], moved: (_, after) => after === 2 },
  })
  const heard: string[] = []
  const [leaveA] = ['a', 'b', 'c'].map((key) =>
    selection.subscribe({ key, store } as AnyPart, () => heard.push(key)),
  )
  const after = (patch: Parameters<typeof store.set>[0]) => {
    heard.length = 0
    store.set(patch)
    return heard.join('')
  }

  // Every part also reads null, so leaving null wakes all three, while the next move from a to b
  // spares c.
  expect(after({ value: 'a' })).toBe('abc')
  expect(after({ value: 'b' })).toBe('ab')
  expect(after({ exiting: ['a'] })).toBe('')
  expect(after({ open: true })).toBe('abc')
  expect(after({ at: 1 })).toBe('')
  expect(after({ at: 2 })).toBe('abc')
  // The value goes from b back to a, but only b still listens.
  leaveA!()
  expect(after({ value: 'a' })).toBe('b')
})
