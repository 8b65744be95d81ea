/*
 * Feeds one recorded ask to three readers of the action log: the metrics line, the trajectory of
 * steps that worked, and the names that a finished ask has cleared up. The shared entries hold a
 * refused plan, a failed step and two good ones, so that each reader has something to count and
 * something to leave out.
 */
import { expect, it } from 'vitest'
import { wirePlan, wireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import { askEntry, stepEntry } from '../../loop/action-log/entries.testing.ts'
import type { ActionLogEntry } from '../../loop/action-log/entries.ts'
import { resolvedNames } from '../base/resolved-names.ts'
import { createLoopMetrics } from './metrics.ts'
import { trajectoryOf } from './trajectory.ts'

/**
 * Longer than the 12 characters that the metrics line keeps: it appears there as abcdef-12345.
 */
const ask_id = 'abcdef-123456789'
const plan = wirePlan({ steps: [wireStep({ id: 'a', tool: 'open', target: 'Sketchbook' })] })
const entries: ActionLogEntry[] = [
  askEntry(ask_id, 'open sketch book'),
  { t: 'plan_refused', ask_id, at: 0, turn: 0, reason: 'cycle' },
  { t: 'plan', ask_id, at: 0, turn: 1, ms: 1, plan },
  stepEntry(ask_id, 'open', { state: 'failed' }, { target: 'Sketchbook' }),
  stepEntry(ask_id, 'computer', {}, { input: { skill: 'new-page' } }),
  stepEntry(ask_id, 'answer'),
  { t: 'end', ask_id, at: 0, status: 'done', done_basis: 'verified', turns: 2, ms: 10.6, ttfa_ms: 0 },
]

it('writes one metrics line when the ask ends', () => {
  // One metrics reader sees the entries in order and gives text only at the end entry. The failed
  // step counts among the three steps, and the refused plan is not one of the plans. The 10.6 ms
  // are rounded to 11. A time of 0 is printed as 0, while a time that is not known becomes a dash.
  expect(entries.map(createLoopMetrics()).filter(Boolean)).toEqual([
    '[jarn-loop-metrics] ask=abcdef-12345 status=done turns=2 plans=1 steps=3 failed=1 refused=1 ms=11 ttfw_ms=- ttfa_ms=0',
  ])
})

it('records the steps that worked, for an ask that did more than answer and changed no memory', () => {
  // The failed open step and the answer are left out, so only the computer step remains, with its
  // skill.
  expect(trajectoryOf(entries, ['Sketchbook'])).toEqual({
    ask: 'open sketch book',
    app: 'Sketchbook',
    steps: [{ tool: 'computer', skill: 'new-page' }],
    verified: true,
  })
  // The ask, its answer and its end: nothing was done besides answering, so there is no
  // trajectory.
  expect(trajectoryOf([entries[0]!, ...entries.slice(-2)], [])).toBeNull()
  expect(trajectoryOf([stepEntry(ask_id, 'memory_write'), ...entries], [])).toBeNull()
})

it('resolves a heard name only to the single candidate that a finished ask acted on', () => {
  // One heard name with the candidates it could stand for.
  const row = (heard: string, ...names: string[]) => ({ heard, candidates: names.map((name) => ({ name })) })
  const ask = {
    entries,
    said: 'the Atlas one',
    near: [row('sketch book', 'Sketchbook Pro', 'Notebook'), row('sketch', 'Sketchbook', 'Sketchbook Pro')],
    asked: [row('Sketch Book', 'Atlas'), row('at last', 'Atlas')],
  }
  // 'sketch' stays open because both of its candidates fit. 'Sketch Book' differs from a resolved
  // name only in case and gives no second entry. 'at last' is settled by the user's own words,
  // which name Atlas.
  expect(resolvedNames({ ...ask, status: 'done' })).toEqual([
    { heard: 'sketch book', meant: 'Sketchbook Pro' },
    { heard: 'at last', meant: 'Atlas' },
  ])
  expect(resolvedNames({ ...ask, status: 'failed' })).toEqual([])
})
