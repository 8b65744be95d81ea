/*
 * Runs changes through a small primitive whose value the page may control or leave to the control.
 * The cases cover what `change` returns, what reaches the store, and which source its subscribers
 * see.
 */
import { expect, it, vi } from 'vitest'
import { type ChangeDetails, createChange } from './change.ts'
import { value } from './kinds.ts'
import { definePrimitive, given } from './primitive.ts'
import { changeSource } from './source.ts'

const picker = definePrimitive({
  name: 'picker',
  options: { value: 'string', onValueChange: value<(value: string, details: ChangeDetails) => void>() },
  state: (options) => ({ value: options.value ?? 'a' }),
  sync: (options) => given({ value: options.value }),
  api: (context) => ({ change: createChange(context) }),
  slots: () => ({}),
})

const request = { reason: 'item-press', source: 'keyboard' } as const

it('writes the value that the page leaves to the control, unless the page cancels', () => {
  const onValueChange = vi.fn((next: string, details: ChangeDetails) => {
    if (next === 'refused') details.cancel()
  })
  const { api, store } = picker.create('p', { onValueChange })
  expect(api.change('value', 'b', request)).toBe(true)
  expect(api.change('value', 'refused', request)).toBe(false)
  // The store already holds 'b', so this returns before the callback is asked, which keeps the
  // count at two.
  expect(api.change('value', 'b', request)).toBe(false)
  expect(store.get().value).toBe('b')
  expect(onValueChange).toHaveBeenCalledTimes(2)
})

it('leaves a controlled value to the page, and keeps the source of the change that asked for it', () => {
  const { api, store, setOptions } = picker.create('p', { value: 'a' })
  const sources: string[] = []
  store.subscribe(() => sources.push(changeSource('imperative')))
  // True means that the page didn't cancel. The store keeps 'a', and the request for 'b' is
  // remembered with its source.
  expect(api.change('value', 'b', request)).toBe(true)
  expect(store.get().value).toBe('a')
  // 'b' matches the remembered request, so subscribers see 'keyboard'. That uses the request up,
  // and 'c' counts as 'programmatic'.
  setOptions({ value: 'b' })
  setOptions({ value: 'c' })
  expect(sources).toEqual(['keyboard', 'programmatic'])
})

it('lets the change that a callback makes win over the outer one', () => {
  const instance = picker.create('p', {
    onValueChange: (next) => {
      if (next === 'b') instance.api.change('value', 'c', request)
    },
  })
  // The nested change raises the key's count from 1 to 2 and writes 'c'. The outer one then skips
  // its write, yet still returns true.
  expect(instance.api.change('value', 'b', request)).toBe(true)
  expect(instance.store.get().value).toBe('c')
})
