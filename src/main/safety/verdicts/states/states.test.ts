/*
 * Checks how state for the judge is built and kept within a size budget. The cases run from the
 * byte caps at the bottom, through the builders of battery states, up to the step request that
 * gives up content until it fits. Inputs are sized in characters by two small helpers, so a case
 * sits on a chosen side of a limit. Where nothing can be dropped, the expected result is the error
 * 'state-budget'.
 */
import { expect, it } from 'vitest'
import { capLinesUtf8, capUtf8 } from '../byte-caps.ts'
import { buildAxStepRequest } from './ax-step-request.ts'
import { buildScriptState, buildVerdictState } from './battery-states.ts'
import { verdictStateFits } from './budget.ts'
import { groupRowsForTwoStage } from './container-groups.ts'

/**
 * Indexes start at 1, and `more` is spread last, so a case can add fields or override the
 * defaults.
 */
const rowsOf = (count: number, more: object = {}) =>
  Array.from({ length: count }, (_, at) => ({ i: at + 1, role: 'button', label: 'Go', ...more }))
const words = (chars: number) => 'a word '.repeat(chars).slice(0, chars)

// The ellipsis takes 3 bytes of the cap itself. With 10 bytes, one 4-byte emoji and the ellipsis
// make 7, and a second emoji would make 11. With 8 bytes, 'ab' and 'cd' take 5 with their line
// break; 'longer' does not fit, and the short line after it is not taken either.
it.each([
  [capUtf8, 'abc', 3, 'abc'],
  [capUtf8, 'abcd', 3, '…'],
  [capUtf8, '😀😀😀', 10, '😀…'],
  [capLinesUtf8, 'ab \n\ncd\nlonger\ne', 8, 'ab\ncd'],
  [capLinesUtf8, 'a long line\nb', 7, 'a lo…'],
])('%o cuts %j to %i bytes', (cap, text, bytes, expected) => {
  expect(cap(text, bytes)).toBe(expected)
})

it('hides the label of a password field', () => {
  // The role is that of an ordinary text field; it is the subrole that marks the password field.
  const control = { act: 'type', role: 'AXTextField', subrole: 'AXSecureTextField', label: 'hunter two' }
  expect(buildVerdictState('control', { observed: {}, control }, 'live').label).toBe('[redacted]')
})

it('keeps the longest script whole, and throws for one that does not fit', () => {
  const stateOf = (source: string) => buildScriptState({ script: { source, language: 'AppleScript' } })
  // This text has 20,000 characters but 40,000 UTF-8 bytes, as each pair is 3 bytes and a space.
  expect(stateOf('語 '.repeat(10_000)).source).toHaveLength(20_000)
  // JSON writes U+0001 as a six-character escape, so the same number of characters grows to
  // 120,000.
  expect(() => stateOf('\u0001'.repeat(20_000))).toThrow('state-budget')
})

it('drops a turn’s labels evenly until the state fits', () => {
  const labels = Array.from({ length: 24 }, (_, at) => `${at} ${words(76)}`)
  const state = buildVerdictState(
    'progress',
    {
      observed: {},
      ask: words(600),
      ledger: { steps: [{ status: 'odd', title: 'Open  it' }] },
      turn: { actions: ['click', 'Not a kind'], appeared: labels, disappeared: labels.slice(2) },
    },
    'live',
  )
  const { actions, appeared, disappeared } = state.turn as Record<string, string[]>
  // The unknown status is counted as 'other', the double space in the title is collapsed, and the
  // unknown action kind is left out.
  expect([state.ledgerSummary, actions, verdictStateFits('progress', state)]).toEqual([
    'other: Open it',
    ['click'],
    true,
  ])
  // The lists start with 24 and 22 labels. Ending level, or one apart, shows that the cuts did not
  // fall on one list alone.
  expect([0, 1]).toContain(disappeared!.length - appeared!.length)
})

it.each([
  ['nothing', rowsOf(5), [], false],
  ['the memory', rowsOf(10, { value: words(1450) }), ['memory'], false],
  ['nothing but one stage', rowsOf(40, { value: words(1450) }), [], true],
  ['the values', rowsOf(2, { value: words(17_000) }), ['memory', 'values'], true],
])('gives up %s to fit a screen', (_name, elements, degraded, isTwoStage) => {
  const stage = buildAxStepRequest({ observed: { elements }, memory: words(1100) }, 'live', {
    arm: 'A',
    bands: {},
  })
  expect([stage.degraded, !!stage.narrow, verdictStateFits('ax-step', stage.state)]).toEqual([
    degraded,
    isTwoStage,
    true,
  ])
})

it('throws when no level fits', () => {
  const input = { observed: { elements: rowsOf(1) }, ask: words(20_000) }
  expect(() => buildAxStepRequest(input, 'live', { arm: 'A', bands: {} })).toThrow('state-budget')
})

// The predicate stands in for the size check: 100 rows with room for 40 become 40, 40 and 20, and
// 5 rows with room for 3 become 3 and 2.
it.each([
  [rowsOf(100, { container: 'List' }), 40, ['List 1 to 40', 'List 41 to 80', 'List 81 to 100']],
  [rowsOf(5), 3, ['rows 1 to 3', 'rows 4 to 5']],
  [rowsOf(2, { container: ' none ' }), 40, ['none (more)']],
])('names the groups of rows (%#)', (rows, most, names) => {
  expect(groupRowsForTwoStage(rows, 40, ({ length }) => length <= most).map(({ name }) => name)).toEqual(
    names,
  )
})
