/*
 * Checks which beats are dropped when a model's list is read, what defaults the kept ones get, and
 * where reading stops.
 */
import { expect, it } from 'vitest'
import { parseBeats } from './beats.ts'

const at = { x: 0.5, y: 0.5 }
const shape = (kind: string, ...points: unknown[]) => ({ kind: 'shape', mark: { kind, points } })

it.each([
  ['a polygon of two points', { speech: 'Hi', visual: shape('polygon', at, at) }],
  ['a shape with one bad point', { speech: 'Hi', visual: shape('curve', at, at, { x: '1', y: 1 }) }],
  ['an unknown shape', { speech: 'Hi', visual: shape('star', at, at) }],
  ['a highlight without text', { speech: 'Hi', visual: { kind: 'highlight', text: ' ' } }],
  ['neither speech nor a visual', { speech: ' ' }],
  ['no entry at all', null],
])('drops a beat with %s, and keeps the others', (_name, beat) => {
  // The good beat stands second, at place 1. Default ids use the place in the input, not among the
  // kept beats, hence "beat-1" and "mark-1".
  expect(parseBeats([beat, { visual: shape('line', at, at) }], { space: 'screenshot' })).toMatchObject({
    dropped: 1,
    beats: [{ id: 'beat-1', visual: { mark: { id: 'mark-1', space: 'screenshot', filled: false } } }],
  })
})

it('reads the first 40 beats', () => {
  // Beats past the limit count as dropped: 45 - 40 = 5.
  const { beats, dropped } = parseBeats(Array(45).fill({ speech: 'Hi' }))
  expect([beats.length, dropped]).toEqual([40, 5])
})
