/*
 * Checks which rows survive narrowing, and the word and setting helpers beneath it. Each table
 * case offers six rows for five places, so one row has to go and the case shows whether it is the
 * last.
 */
import { expect, it } from 'vitest'
import type { ObservedRow } from '../input.ts'
import type { NarrowContext } from './lexical.ts'
import { narrowCandidates, parseNarrowK } from './narrow.ts'
import { nearlyEqual, stem } from './tokens.ts'

/**
 * With no matching words, equal scores keep list order, so the row under test loses a tie against
 * these.
 */
const FILLERS = ['Apple', 'Birch', 'Cedar', 'Daisy', 'Elder'].map((label) => ({ label }))

/** Whether the row, listed after five unrelated buttons, is among the five that stay. */
function survives(row: Partial<ObservedRow>, context: NarrowContext): boolean {
  const rows = [...FILLERS, row].map((each, i) => ({ i, role: 'button', label: '', ...each }))
  // Kept rows stay in list order, so the tested row can only be the last one.
  return narrowCandidates(rows, context, 5).at(-1)!.i === 5
}

// The focused row and the text field stay through the must-keep rules, since the fillers score
// higher. The pixel copy loses because the filler "Apple" has the same label.
it.each<[string, Partial<ObservedRow>, NarrowContext, boolean]>([
  ['an unrelated row', { label: 'Fern' }, { ask: 'save it' }, false],
  ['a synonym', { label: 'Remove' }, { ask: 'delete it' }, true],
  ['a misspelt word', { label: 'Calendar' }, { ask: 'open the calender' }, true],
  ['initials', { label: 'Pull Requests' }, { ask: 'show the PR' }, true],
  ['a digit of a number', { label: '7' }, { ask: 'compute 172' }, true],
  ['a commit', { label: '3fa9c12' }, { ask: 'the last commit' }, true],
  ['a hash that nobody asked for', { label: '3fa9c12' }, { ask: 'the last one' }, false],
  ['the id of an unlabelled row', { id: 'saveButton' }, { ask: 'save it' }, true],
  ['a pixel copy of a row', { label: 'Apple', source: 'pixel' }, { ask: 'apple' }, false],
  ['the focused row', { role: 'statictext', enabled: false, focused: true }, {}, true],
  ['the only text field', { role: 'textfield' }, { step: { kind: 'click' } }, true],
])('narrows %s', (_name, row, context, isKept) => {
  expect(survives(row, context)).toBe(isKept)
})

it('keeps every row that the step names, also beyond the limit', () => {
  // Seven rows are named "Edit", which already exceeds the limit of five, so neither "Other" row
  // is added. The target's space and case are ignored.
  const rows = Array.from({ length: 9 }, (_, i) => ({ i, role: 'button', label: i < 2 ? 'Other' : 'Edit' }))
  const kept = narrowCandidates(rows, { step: { target: { by: 'label', value: ' edit' } } }, 5)
  expect(kept.map(({ i }) => i)).toEqual([2, 3, 4, 5, 6, 7, 8])
})

it('stems and compares words', () => {
  // "going" is too short to lose its ending, and the double s protects "pass".
  expect('classes boxes tabs pass going'.split(' ').map(stem).join(' ')).toBe('classe box tab pass going')
  const others = ['settings', 'settling', 'sitting', 'sittings', 'etting']
  // "sittings" is two edits away, one replaced letter and one added.
  expect(others.map((other) => nearlyEqual('setting', other))).toEqual([true, true, true, false, true])
  expect(nearlyEqual('save', 'gave')).toBe(false)
})

it('reads the setting', () => {
  // A refused number falls back to the default of 60 and is not clamped to 120.
  expect(['OFF', '20', '999'].map((raw) => parseNarrowK(raw))).toEqual([
    { k: null },
    { k: 20 },
    { k: 60, problem: '"999" is not 0, 1 or a K in 5..120' },
  ])
})
