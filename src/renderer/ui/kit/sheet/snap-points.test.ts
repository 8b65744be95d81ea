/*
 * Checks how snap values become sorted, merged and capped resting places, for a container of 800,
 * content of 700 and a root font size of 16.
 */
import { expect, it } from 'vitest'
import { resolveSnapPoints, type SnapValue } from './snap-points.ts'

// Each row holds a name, the values and the expected pairs of id and extent. '900px' is capped to
// the content's 700, and '50vh' has no known unit and drops out.
it.each<[string, SnapValue[], [string, number][]]>([
  [
    'sorts shares, pixels and lengths',
    ['30%', 0.5, '10rem', 100],
    [
      ['100', 100],
      ['10rem', 160],
      ['30%', 240],
      ['0.5', 400],
    ],
  ],
  [
    'takes 1 as the whole container and 1.5 as pixels',
    [1, 1.5],
    [
      ['1.5', 1.5],
      ['1', 700],
    ],
  ],
  [
    'names a merged point by the value given last',
    [0.5, '50%', 0.3],
    [
      ['0.3', 240],
      ['50%', 400],
    ],
  ],
  [
    'never shows more than the content',
    ['900px', 200],
    [
      ['200', 200],
      ['900px', 700],
    ],
  ],
  ['uses the content when no value has a place', ['50vh' as SnapValue, 0], [['content', 700]]],
])('%s', (_, values, expected) => {
  const points = resolveSnapPoints(values, { container: 800, content: 700, rootFontSize: 16 })
  expect(points.map(({ id, extent }) => [id, extent])).toEqual(expected)
})
