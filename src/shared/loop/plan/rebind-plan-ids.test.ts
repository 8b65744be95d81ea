/*
 * Checks which ids of a raw plan are rebound, with `t7` as the one live handle.
 */
import { expect, it } from 'vitest'
import { rebindPlanIds } from './rebind-plan-ids.ts'

const LIVE = new Set(['t7'])
const rebind = (id: string) => (id === 't1' ? 't7' : 't9')

it('rebinds targets, referents and the destination, and lists the pair once', () => {
  // The text `t1` must survive, as free text is not a handle field.
  const wire = (id: string) => ({
    steps: [{ target: id, text: 't1' }, { target: id }, null],
    interpretation: { referents: [{ id }], destination: { id } },
  })
  expect(rebindPlanIds(wire('t1'), LIVE, rebind)).toEqual({ wire: wire('t7'), rebound: [['t1', 't7']] })
})

it('returns the same wire when the replacement is not live either', () => {
  // `t2` is offered `t9`, which is not live, so nothing changes.
  const wire = { steps: [{ target: 't2' }, { target: 't7' }] }
  expect(rebindPlanIds(wire, LIVE, rebind).wire).toBe(wire)
})
