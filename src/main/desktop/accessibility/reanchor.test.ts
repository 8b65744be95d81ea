/*
 * Checks how `reanchorTarget` finds a captured element in the live tree: by its id, else by tag
 * and label, and with a refusal when another element could be meant. The small builders vary one
 * property at a time, so each case shows which one decides the verdict.
 */
import { expect, test } from 'vitest'
import type { ObservedElement } from './observed-element.ts'
import { reanchorTarget } from './reanchor.ts'

/**
 * The defaults put a row at the top left in process 7; cases differ by `y` or `pid`.
 */
const row = (id: string, label: string, y = 0, pid = 7): ObservedElement => ({
  tag: 'button',
  label,
  bbox: { x: 0, y, w: 40, h: 10 },
  target: { source: 'ax', id, pid },
})
const save = row('a', 'Save')
/**
 * Same id and label as `save`, but from another source, so the live tree can't say anything about
 * it.
 */
const pixel: ObservedElement = { ...row('a', 'Save'), target: { source: 'dom', id: 'a' } }

// In 'the one in its place' the second row lies 1 lower than the original, which is within the
// tolerance; in 'one of two' the offsets of 20 and 40 are not, so neither is taken.
test.each<[string, ObservedElement, ObservedElement[] | null, object]>([
  ['where it was', save, [row('x', 'x'), save], { kind: 'found', via: 'id', moved: false, index: 1 }],
  ['elsewhere', save, [row('a', 'Save', 50)], { kind: 'found', via: 'id', moved: true }],
  ['built anew', save, [row('b', 'Save')], { kind: 'found', via: 'role-label', moved: false }],
  ['without an id by now', save, [{ ...save, target: { source: 'ax' } }], { via: 'role-label' }],
  ['another by now', save, [row('a', 'Delete')], { kind: 'gone', why: 'changed' }],
  ['one of two', save, [row('b', 'Save', 20), row('c', 'Save', 40)], { kind: 'gone', why: 'ambiguous' }],
  [
    'the one in its place',
    save,
    [row('b', 'Save', 20), row('c', 'Save', 1)],
    { kind: 'found', moved: false },
  ],
  ['another application’s', save, [row('b', 'Save', 0, 8)], { kind: 'gone', why: 'missing' }],
  ['gone while its like stays', row('a', 'x'), [row('x', 'x')], { kind: 'gone', why: 'missing' }],
  ['hidden', save, [{ ...save, bbox: { x: 0, y: 0, w: 0, h: 0 } }], { kind: 'gone', why: 'missing' }],
  ['nameless', row('a', ''), [row('b', '')], { kind: 'gone', why: 'missing' }],
  ['not in the tree', pixel, [], { kind: 'observed', index: 1 }],
  ['unwatched', save, null, { kind: 'observed', index: 1 }],
])('finds an element again that is %s', (_case, element, elements, verdict) => {
  // The element is at 1 while index 0 is asked for, so it must be found by its id, and the verdict
  // gives the corrected index.
  const observed = [row('x', 'x'), element, { label: 'read from the picture' }]
  const live = elements && { elements, partial: false }
  expect(reanchorTarget({ rowId: 'a', index: 0, observed, live })).toMatchObject(verdict)
})

// First case: two observed rows are gone and one new one is left, so it may belong to either.
// Second: `b` is still there under its own id, which leaves `c` as the only replacement for `a`.
// Third: two replace two, and the position picks `d`.
test.each([
  [[row('c', 'Delete', 20)], { kind: 'gone', why: 'ambiguous' }],
  [[row('b', 'Delete', 20), row('c', 'Delete')], { kind: 'found', via: 'role-label' }],
  [[row('c', 'Delete', 20), row('d', 'Delete')], { kind: 'found', via: 'role-label', moved: false }],
])('does not take the button of another row after a list was built anew: %#', (elements, verdict) => {
  const observed = [row('a', 'Delete'), row('b', 'Delete', 20)]
  expect(
    reanchorTarget({ rowId: 'a', index: 0, observed, live: { elements, partial: false } }),
  ).toMatchObject(verdict)
})

test('requires an observed element, and a complete tree before reporting it missing', () => {
  // A partial tree can't prove that something is gone, so an empty one still gives 'observed'.
  const live = { elements: [], partial: true }
  const find = (rowId: string, observed: ObservedElement[], index = 9) =>
    reanchorTarget({ rowId, index, observed, live })
  // Index 9 is out of range, but the id occurs once and is enough.
  expect(find('a', [save])).toEqual({ kind: 'observed', index: 0 })
  // An empty id, an unknown one, and one that two rows share while the index points at neither.
  for (const [rowId, observed] of [
    ['', [save]],
    ['b', [save]],
    ['a', [save, row('a', 'Save')]],
  ] as const)
    expect(find(rowId, [...observed])).toEqual({ kind: 'gone', why: 'not-observed' })
  // A shared id is no obstacle when the index points at a row that has it.
  expect(find('a', [row('a', 'x'), save], 1)).toEqual({ kind: 'observed', index: 1 })
})
