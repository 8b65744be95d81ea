/*
 * Plays through nine failed refreshes on a clock that jumps ahead by each wait, then checks the
 * waits and the three log lines.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { RefreshOutage } from './refresh-outage.ts'

afterEach(() => vi.restoreAllMocks())

it('backs off after each failure, and reports a long outage twice', () => {
  const lines: string[] = []
  for (const level of ['log', 'warn'] as const)
    vi.spyOn(console, level).mockImplementation((line) => void lines.push(line))
  let now = 0
  // A random value of 0.5 lengthens each wait by 10%, so dividing by 1100 gives the base wait in
  // seconds.
  const outage = new RefreshOutage({ now: () => now, random: () => 0.5 })
  const waits = Array.from({ length: 9 }, () => {
    outage.noteUnreachable(new Error('auth server 503'))
    const { waitMs } = outage
    now += waitMs
    return waitMs / 1100
  })
  expect(waits).toEqual([10, 30, 60, 300, 900, 900, 900, 900, 900])
  expect(outage.waitMs).toBe(0)
  outage.noteRecovered()
  outage.noteRecovered()
  // The ninth failure comes 4400 s in, the first past an hour. All waits add up to 4900 s, or 5390
  // s with the 10%.
  expect(lines).toEqual([
    expect.stringContaining('refresh unreachable (auth server 503)'),
    expect.stringMatching(/still unreachable after \d\d min/),
    expect.stringContaining('reachable again after 5390s'),
  ])
})
