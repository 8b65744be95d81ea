/*
 * Checks that handles survive repeated captures, whether an element is matched by native id, by
 * its handle or by a signature with its order, and that eviction and invalidation really drop
 * them.
 */
import { expect, test } from 'vitest'
import { fallbackSignature, StableHandleRegistry } from './stable-handle-registry.ts'

const ok = { tag: 'button', label: 'OK' }

test('gives identical elements the same ids in the next capture, by their order', () => {
  const registry = new StableHandleRegistry()
  const first = registry.registerElements(7, [ok, { tag: 'text', label: 'OK' }, ok])
  expect(new Set(first).size).toBe(3)
  expect(first[0]).toMatch(/^sh_7_\d+$/)
  // Only identical looks share a count, so the text between the buttons doesn't shift them: they
  // are #0 and #1 in both captures.
  expect(registry.registerElements(7, [ok, ok, ok]).slice(0, 2)).toEqual([first[0], first[2]])
  expect(registry.resolve(7, first[2]!)).toMatchObject({
    pid: 7,
    handleId: first[2],
    nativeId: 'sig:button:OK#1',
    role: 'button',
    label: 'OK',
  })
  expect(registry.registerElements(8, [ok])).not.toEqual([first[0]])
})

test('recognises an element by its native id after its text has changed', () => {
  const registry = new StableHandleRegistry()
  const [id] = registry.registerElements(7, [{ ...ok, target: { id: 'native', pid: 9 } }])
  expect(registry.registerElements(7, [{ label: 'Done', target: { id: 'native', pid: 9 } }])).toEqual([id])
  // The target's process id 9 takes precedence over the 7 passed in, and the record keeps the
  // label it was created with.
  expect(registry.resolve(9, id!)).toMatchObject({ label: 'OK', nativeId: 'native' })
  expect(registry.registerElement(7, { ...ok, handleId: 'own' })).toBe('own')

  // A capture is registered again with the ids that it got.
  registry.registerElement(9, { handleId: id!, label: 'OK' })
  // The lookup by handle comes first; otherwise the handle would be stored as a new native id.
  expect(registry.resolve(9, id!)?.nativeId).toBe('native')
})

test('evicts the oldest elements, or all of one process', () => {
  const registry = new StableHandleRegistry(3)
  const [first, second] = registry.registerElements(1, [ok, { label: 'a' }, { label: 'b' }, { label: 'c' }])
  expect([registry.size, registry.resolve(1, first!)]).toEqual([3, null])
  // Ordinal 0 rebuilds the evicted signature, yet a new id comes back because eviction clears both
  // indexes. This entry in turn pushes out the second.
  expect(registry.registerElement(1, ok, { ordinal: 0 })).not.toBe(first)
  expect(registry.resolve(1, second!)).toBeNull()
  const other = registry.registerElement(12, ok)
  registry.invalidate(1)
  expect([registry.size, registry.resolve(12, other)?.label]).toEqual([1, 'OK'])
})

// An ordinal outranks a position, and a position outranks an index.
test.each([
  [{ identifier: 'save', label: 'x' }, 2, 'ident:save#2'],
  [{ ...ok, role: 'AXButton', x: 3.6, y: 4 }, undefined, 'sig:AXButton:OK@4,4'],
  [{ index: 3 }, undefined, 'sig:el:@idx:3'],
  [{ label: 'x' }, undefined, 'sig:el:x'],
])('builds a signature for an element without an id: %o', (element, ordinal, signature) => {
  expect(fallbackSignature(element, ordinal)).toBe(signature)
})
