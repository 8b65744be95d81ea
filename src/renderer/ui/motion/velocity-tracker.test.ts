/*
 * Feeds made-up samples to a fresh tracker and reads the speed at or shortly after the last one.
 * The cases cover the line and parabola fits, the speed limit, gaps between samples, and stale or
 * repeated time stamps.
 */
import { expect, it } from 'vitest'
import { createVelocityTracker } from './velocity-tracker.ts'

/** The speed that is measured at the end of these samples, or `later` milliseconds after it. */
function speedOf(samples: [time: number, position: number][], later = 0): number {
  const tracker = createVelocityTracker()
  for (const [time, position] of samples) tracker.add(time, position)
  return tracker.velocity(samples.at(-1)![0] + later)
}

/**
 * Samples come 8 ms apart from 1000 on, while `at` gets the time since the first.
 */
const path = (count: number, at: (t: number) => number) =>
  Array.from({ length: count }, (_, i): [number, number] => [1000 + i * 8, at(i * 8)])

it.each([
  { name: 'one sample', samples: path(1, () => 5), speed: 0 },
  { name: 'two samples', samples: path(2, (t) => 3 * t), speed: 3 },
  { name: 'a line', samples: path(4, (t) => 500 - 2 * t), speed: -2 },
  { name: 'a growing speed', samples: path(6, (t) => 0.05 * t * t), speed: 4 },
  { name: 'more samples than are kept', samples: path(100, (t) => 0.5 * t), speed: 0.5 },
  { name: 'a jump', samples: path(2, (t) => 1000 * t), speed: 10 },
  {
    name: 'a rest before the last moves',
    samples: [...path(3, () => 0), ...path(4, (t) => t).map(([t, x]): [number, number] => [t + 500, x])],
    speed: 1,
  },
  {
    name: 'a stop within the measured time',
    samples: [...path(4, (t) => 6 * t), [1070, 190], [1078, 198]] as [number, number][],
    speed: 1,
  },
])('measures the speed of $name', ({ samples, speed }) => {
  // For the growing speed, 0.05 * t² has the slope 0.1 * t, which is 4 at 40 ms. In the last case
  // the gap from 1024 to 1070 exceeds 40 ms, so only the final two samples count: 8 px in 8 ms.
  expect(speedOf(samples)).toBeCloseTo(speed, 6)
})

it('ignores samples with a time stamp that is not newer', () => {
  // The second sample is dropped, and one alone gives no speed.
  expect(speedOf([[0, 0], [0, 50]])).toBe(0) // biome-ignore format: a pair
  expect(speedOf([...path(4, (t) => t), [1001, 900]], 30)).toBeCloseTo(1, 6)
})

it('counts a pointer that rested before its release as still', () => {
  // The limit of 40 ms is inclusive, so one millisecond more turns the speed to 0.
  expect(
    speedOf(
      path(4, (t) => t),
      40,
    ),
  ).toBeCloseTo(1, 6)
  expect(
    speedOf(
      path(4, (t) => t),
      41,
    ),
  ).toBe(0)
})
