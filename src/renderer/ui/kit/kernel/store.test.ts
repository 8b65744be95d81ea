/*
 * Checks the two rules that decide whether a store notifies: values are compared by content, and a
 * listener that skips keys is called only when some other key changed or when nothing did, as with
 * a touch.
 */
import { expect, it } from 'vitest'
import { sameValue } from './equality.ts'
import { createStore } from './store.ts'

/**
 * Each call builds a separate record that contains itself, so the comparison has to end without
 * following the loop forever.
 */
const cyclic = () => {
  const record: Record<string, unknown> = { a: 1 }
  record.self = record
  return record
}

it.each([
  { a: { x: [1, { y: Number.NaN }] }, b: { x: [1, { y: Number.NaN }] }, same: true },
  { a: [1, 2], b: [1], same: false },
  { a: { 0: 1 }, b: [1], same: false },
  { a: { x: undefined }, b: { y: undefined }, same: false },
  { a: 0, b: -0, same: false },
  { a: new Date(0), b: new Date(0), same: false },
  { a: cyclic(), b: cyclic(), same: true },
])('compares state values by their content: $a and $b', ({ a, b, same }) => {
  expect(sameValue(a, b)).toBe(same)
})

it('notifies only for changed keys, and tells live changes apart', () => {
  const store = createStore({ open: false, x: { value: 0 } }, ['x'])
  const heard: string[] = []
  store.subscribe(({ keys, liveOnly }) => heard.push(`all ${keys}${liveOnly ? ' live' : ''}`))
  const leave = store.subscribeSkipping({ x: true }, ({ keys }) => heard.push(`without x ${keys}`))

  // An equal record in a new object is no change, so nothing is heard.
  store.set({ x: { value: 0 }, open: false })
  store.set({ x: { value: 1 } })
  store.set({ x: { value: 2 }, open: true })
  store.touch()
  leave()
  // A second release has no further effect.
  leave()
  store.set({ open: false })
  expect(heard).toEqual(['all x live', 'all x,open', 'without x x,open', 'all ', 'without x ', 'all open'])
})
