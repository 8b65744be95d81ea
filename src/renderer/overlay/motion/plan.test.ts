/*
 * Tests the planned pointer moves as lists of samples, without a screen or a clock. Distances,
 * times and headings are read from `planMove`, and `sampleAt` is asked for times outside the move.
 */
import { expect, it } from 'vitest'
import { distance } from '../../../shared/desktop/frame.ts'
import { type MoveRequest, planMove, sampleAt } from './plan.ts'
import { STYLES } from './styles.ts'

const MOVE = { from: { x: 100, y: 500 }, to: { x: 900, y: 500 } }
const styles = Object.keys(STYLES) as (keyof typeof STYLES)[]

it.each(styles)('%s goes from start to end without a jump, also over no distance', (style) => {
  for (const to of [MOVE.to, MOVE.from]) {
    const trajectory = planMove({ ...MOVE, to, style })
    const { samples } = trajectory
    // Times before the start and after the end give the first and last places.
    expect([sampleAt(trajectory, -1), sampleAt(trajectory, 99)]).toMatchObject([
      MOVE.from,
      { ...to, heading: Math.PI / 4 },
    ])
    // Each sample is compared with the one before it. A magnetic move over no distance has a
    // single sample, so the 0 keeps the maximum finite.
    expect(Math.max(0, ...samples.slice(1).map((sample, i) => distance(sample, samples[i]!)))).toBeLessThan(
      50,
    )
    expect(samples.at(-1)!.t).toBeLessThan(2)
  }
})

it('bows upward in both directions, and overshoots by at most 8 pixels', () => {
  for (const move of [MOVE, { from: MOVE.to, to: MOVE.from }]) {
    const { samples } = planMove(move)
    expect(Math.min(...samples.map(({ y }) => y))).toBeLessThan(450)
    // The move is 800 long, so anything above that lies past the end point.
    const beyond = Math.max(...samples.map(({ x }) => Math.abs(x - move.from.x))) - 800
    expect(beyond).toSatisfy((pixels) => pixels > 2 && pixels <= 8.5)
  }
})

it('plans the same move for the same seed', () => {
  // This style draws its bow from the generator, so the seed shows in the samples.
  const plan = (seed: string) => planMove({ ...MOVE, style: 'keynote_swoop', seed })
  expect(plan('a')).toEqual(plan('a'))
  expect(plan('a')).not.toEqual(plan('b'))
})

it.each<[Partial<MoveRequest>, number]>([
  [{ reducedMotion: true }, 0.12],
  [{ style: 'magnetic', timing: 'fixed', fixedMs: 250 }, 0.25],
])('with %j lasts %d seconds', (options, seconds) => {
  // Neither case leans, so no settling samples make the move longer.
  const { samples, snapT } = planMove({ ...MOVE, ...options })
  expect(samples.at(-1)!.t).toBeCloseTo(seconds)
  expect(snapT ?? 0).toBeLessThan(seconds)
})
