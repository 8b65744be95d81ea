/*
 * Checks what survives when stored controls and their keys are read back, and how labels are
 * matched with documented ones. parseUiMapControl repairs some fields and gives up over others, so
 * one test expects adjusted values and another expects undefined. The matching tests go from the
 * score of one pair to the choice among several.
 */
import { expect, test } from 'vitest'
import { cleanUiMapKey, parseUiMapControl } from './learned-control.ts'
import { joinPackControl, labelJoin } from './pack-controls.ts'

const stored = {
  label: 'New Note',
  source: 'ax',
  role: 'button',
  group: 'Tools',
  groupKind: 'toolbar',
  rel: { x: 0.1, y: 0.2, w: 0.3, h: 0.4 },
  order: 3,
  pack: 'Make note',
  seen: 2,
  at: 5,
}

test('clamps a stored control to its bounds', () => {
  expect(parseUiMapControl(stored)).toEqual(stored)
  // "Letter.pages" and "12:30" look like content, so the group loses its name and its kind falls
  // back to "group". Numbers are pulled to the nearest bound, and 0.126 is rounded to 0.13.
  const rough = {
    label: ' New\n Note',
    source: 'tooltip',
    role: 'AXPopUpButton',
    group: 'Letter.pages',
    groupKind: '12:30',
    rel: { x: 1.3, y: -1, w: 0.126, h: 1 },
    order: 5000,
    seen: 0,
    at: -1,
  }
  expect(parseUiMapControl(rough)).toEqual({
    label: 'New Note',
    source: 'tooltip',
    role: 'popupbutton',
    group: '',
    groupKind: 'group',
    rel: { x: 1, y: 0, w: 0.13, h: 1 },
    order: 999,
    seen: 1,
    at: 0,
  })
})

// Numbers aren't converted from text: an `x` of '0' costs the whole control.
test.each([
  { source: 'guess' },
  { label: 'letter.pages' },
  { rel: { x: 0, y: 0, w: 1 } },
  { rel: { ...stored.rel, x: '0' } },
])('drops an invalid control: %o', (fields) =>
  expect(parseUiMapControl({ ...stored, ...fields })).toBeUndefined(),
)

test.each([
  [{ version: ' 17.2 (8617) ' }, true],
  [{ version: '' }, false],
  [{ bundleId: '../notes' }, false],
  [{ windowClass: 'My letter' }, false],
])('learns only under a complete key: %o', (fields, valid) => {
  const key = cleanUiMapKey({ bundleId: 'com.apple.Notes', version: '1', windowClass: 'AXDialog', ...fields })
  expect(key !== undefined).toBe(valid)
})

// Extra words in the learned label are tolerated up to two: "Make a new note" has three more than
// "Note" and scores 0. In the other direction a single word is too little, so "Note" doesn't match
// "New Note".
test.each([
  ['New Note', 'new note…', 1],
  ['New Note', 'Note', 0.8],
  ['Make a new note', 'Note', 0],
  ['New Note', 'New note in folder', 0.6],
  ['Note', 'New Note', 0],
  ['', 'Note', 0],
])('compares a label with a documented one: %s, %s', (learned, documented, score) => {
  expect(labelJoin(learned, documented)).toBe(score)
})

test('picks the documented control that matches best', () => {
  const controls = ['Note', 'New Note', 'Folder'].map((label) => ({ label }))
  expect(joinPackControl(['Compose', 'New Note'], controls)).toBe('New Note')
  // Scores of 0 are filtered out before the choice; otherwise the first control would be returned
  // here.
  expect(joinPackControl(['Compose', ''], controls)).toBeUndefined()
})
