/*
 * Checks the class that an action's result gets and the spans that a gated action leaves in the
 * trace. Strict tracing is started anew before each test, and spansOf does a test's work inside a
 * root span, then reads the trace back by the same ask id. The last test turns tracing off to show
 * that a verdict holds without it.
 */
import { beforeEach, expect, test } from 'vitest'
import { run } from '../../telemetry/trace/spans.ts'
import { startTracing } from '../../telemetry/trace/state.ts'
import { getTrace } from '../../telemetry/trace/store.ts'
import { type ExecutedAction, executorErrorOf, gatedExecution } from './execution-gate.ts'

// Only the lower-case token at the very start of the error counts: "gate-deny P5 no" gives
// "gate-deny", while a leading space or a capital gives no token and so "other". The flag
// captureRequired means a stale observation unless the token has a class of its own.
test.each<[ExecutedAction, string | undefined]>([
  [{ ok: true, danger: 'money' }, undefined],
  [{ ok: false, focusChanged: true, error: 'not-found' }, 'focus-changed'],
  [{ ok: false, error: 'focus-lost: nothing in Notes has keyboard focus.' }, 'focus-changed'],
  [{ ok: false, error: 'capture-required', captureRequired: true }, 'capture-required'],
  [{ ok: false, error: 'something', captureRequired: true }, 'stale-observation'],
  [{ ok: false, error: 'layout-shifted: target moved since observation.' }, 'stale-observation'],
  [{ ok: false, error: 'x', danger: 'publish' }, 'blocked'],
  [{ ok: false, error: 'gate-deny P5 no' }, 'blocked'],
  [{ ok: false, error: 'window-gone' }, 'not-found'],
  [{ ok: false, error: ' not-found' }, 'other'],
  [{ ok: false, error: 'Not-found' }, 'other'],
])('classifies an action’s result: %o is %s', (result, expected) => {
  expect(executorErrorOf(result)).toBe(expected)
})

beforeEach(() => startTracing({ strict: true }))

/**
 * The action comes before its gate in these lists, although the gate starts first, because the
 * action ends first.
 */
const spansOf = (work: (gate: ReturnType<typeof gatedExecution>) => void) => {
  run({ askId: 'ask', spanId: 'root' }, () => work(gatedExecution('left_click', 'loop')))
  return getTrace('ask')?.spans.map(({ name, args }) => [name.replace('executor.', ''), args])
}
const about = { kind: 'left_click', via: 'loop' }
const gateArgs = { ...about, blocked: false, checked: false, skipped: false, refused: false }

test('traces an action without a check', () => {
  // Calling verdict without an argument marks the check as skipped and opens the action's span.
  // The second done must change nothing, so ok stays true.
  const spans = spansOf((gate) => {
    expect(gate.verdict()).toBeNull()
    gate.done({ ok: true })
    gate.done({ ok: false })
  })
  expect(spans).toEqual([
    ['action', { ...about, ok: true }],
    ['dangerGate', { ...gateArgs, skipped: true }],
  ])
})

test('traces an action that its check holds', () => {
  const hold = { danger: 'money' }
  // The first pass opens the action's span and the verdict ends it as blocked. The later pass must
  // not open another, or the list would have a second action.
  const spans = spansOf((gate) => {
    gate.pass()
    expect(gate.verdict(hold)).toBe(hold)
    gate.pass()
    expect(gate.blocked).toBe(true)
    gate.done({ ok: false, danger: 'money' })
  })
  expect(spans).toEqual([
    ['action', { ...about, ok: false, outcome: 'blocked', error: 'blocked' }],
    ['dangerGate', { ...gateArgs, blocked: true, checked: true }],
  ])
})

test('leaves out an action that was refused for another window in front', () => {
  // Null means checked and free, unlike undefined. It opens an action span, which done leaves
  // unended, so only the gate is listed.
  const spans = spansOf((gate) => {
    gate.verdict(null)
    gate.done({ ok: false, focusChanged: true })
  })
  expect(spans).toEqual([['dangerGate', { ...gateArgs, checked: true, refused: true }]])
})

test('works untraced', () => {
  startTracing({ enabled: false })
  const gate = gatedExecution('key', 'page')
  expect(gate.verdict('held')).toBe('held')
  gate.done({ ok: false })
})
