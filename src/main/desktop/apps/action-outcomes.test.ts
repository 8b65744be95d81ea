import { expect, test, vi } from 'vitest'
import type { ActionScope } from '../input/action-scope.ts'
import { onActionOutcome, outcomeOf, reportActionOutcome } from './action-outcomes.ts'

const scope: ActionScope = {
  channel: 'execAction',
  executed: 1,
  app: { id: 'com.apple.Notes', name: 'Notes' },
}
const click = { action: 'left_click' }

test.each([
  [
    { ok: true, danger: 'publish', route: 'pid' },
    { outcome: 'landed', route: 'pid' },
  ],
  [
    { ok: false, danger: 'money', error: 'held' },
    { outcome: 'refused', error: 'danger-money' },
  ],
  [
    { ok: false, danger: 'Money!' },
    { outcome: 'error', error: 'failed' },
  ],
  [
    { ok: false, error: 'capture-required' },
    { outcome: 'refused', error: 'capture-required' },
  ],
  [
    { ok: false, error: 'layout-shifted: it moved.' },
    { outcome: 'refused', error: 'capture-required' },
  ],
  [
    { ok: false, error: 'gone', refusal: 'stale' },
    { outcome: 'refused', error: 'gone' },
  ],
  [
    { ok: false, error: 'ax clickat timed out', route: 'magic' },
    { outcome: 'error', error: 'failed', route: 'pixel' },
  ],
  [undefined, { outcome: 'error', error: 'failed' }],
])('reports an action’s outcome: %o', (result, expected) => {
  const outcome = outcomeOf(scope, click, result)
  expect(outcome).toMatchObject({ app: scope.app, kind: 'left_click', ...expected })
  expect(outcome && 'error' in outcome).toBe('error' in expected)
})

test('names the action’s target where it is known', () => {
  const target = { role: 'axbutton', label: 'Send' }
  const outcome = outcomeOf({ channel: 'axAction', executed: 2, target }, { action: 'dance' }, { ok: true })
  expect(outcome).toEqual({
    app: { id: '', name: '' },
    kind: 'other',
    route: 'ax',
    outcome: 'landed',
    ...target,
  })
  const pressed = outcomeOf(
    { ...scope, channel: 'menuPress', target },
    { path: ['File', 'Send'] },
    { ok: true },
  )
  expect(pressed).toMatchObject({ kind: 'press', route: 'menu', label: 'Send' })
  const receipt = { role: 'axlink', label: '' }
  expect(outcomeOf({ ...scope, target, receipt }, click, { ok: true })).not.toHaveProperty('label')
})

test('notifies every listener, even when one throws', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const listener = vi.fn()
  const stops = [
    onActionOutcome(() => {
      throw new Error('full')
    }),
    onActionOutcome(listener),
  ]
  reportActionOutcome({ ...scope, executed: 0 }, click, { ok: true })
  reportActionOutcome(scope, click, { ok: true })
  for (const stop of stops) stop()
  reportActionOutcome(scope, click, { ok: true })
  expect(listener).toHaveBeenCalledTimes(1)
})
