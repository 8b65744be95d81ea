/*
 * Checks how a step's input and trace are bounded before logging, with sizes derived from
 * `TRACE_LIMITS` rather than written out.
 */
import { expect, test } from 'vitest'
import { boundInput, boundStepTrace, TRACE_LIMITS } from './bounded-trace.ts'

test('logs an input whole, cut or not at all', () => {
  // The wrapping `{"a":"` and `"}` take 8 characters, so this JSON is exactly as long as the
  // limit.
  const fitting = { a: 'x'.repeat(TRACE_LIMITS.inputChars - 8) }
  const cyclic: Record<string, unknown> = {}
  cyclic.self = cyclic
  expect(boundInput(fitting)).toBe(fitting)
  // One more character makes 4001, so only the closing brace is cut off.
  expect(boundInput({ a: `${fitting.a}x` })).toEqual({ _cut: true, json: `{"a":"${fitting.a}x"` })
  expect([{}, [1], 'text', cyclic].map(boundInput).filter(Boolean)).toEqual([])
})

test('leaves out the middle of a long trace', () => {
  // Of 41 turns, the first 20 and last 20 stay, and index 20 goes.
  const turns = Array.from({ length: TRACE_LIMITS.cuTurns + 1 }, (_, turn) => ({ turn, actions: ['click'] }))
  expect(boundStepTrace({ turns })).toEqual({
    turns: turns.toSpliced(TRACE_LIMITS.cuTurns / 2, 1),
    turns_dropped: 1,
  })
})

test('drops malformed rows and shot paths that leave their folder', () => {
  const junk = {
    turns: [{ turn: null }],
    gates: [{ site: 'type' }],
    frames: [{ shot: '../a.jpg' }, { shot: 'a/b/c.jpg' }],
  }
  expect(boundStepTrace(junk)).toBeUndefined()
  expect(boundStepTrace({ frames: [{ shot: 'ask/s1-01-cu.jpg' }] })).toEqual({
    frames: [{ frame: '', shot: 'ask/s1-01-cu.jpg' }],
  })
})
