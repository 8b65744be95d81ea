/*
 * Counts how often a failing stream is tried over 720 simulated minutes, with a source list that
 * always rejects and a clock that the test moves by hand.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const getSources = vi.fn(async () => {
  throw new Error('no capture')
})
// The start fails while it lists the sources, before it needs a session or a window, so this fake
// has neither.
vi.mock('electron', () => ({ desktopCapturer: { getSources }, screen: { getAllDisplays: () => [] } }))
const { createScreenStream } = await import('./screen-stream.ts')

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('tries ever more rarely to start a stream on a Mac that has none, because each try may take seconds', async () => {
  const stream = createScreenStream()
  const size = { width: 240, height: 150 }
  expect(await stream.capture(size)).toBeUndefined()
  expect(getSources).not.toHaveBeenCalled()
  stream.noteWindow(1, true)
  // The waits are 1, 4 and 16 minutes, then 60, because 64 exceeds the maximum.
  const triesAt: number[] = []
  for (let minute = 0; minute < 720; minute++) {
    const before = getSources.mock.calls.length
    expect(await stream.capture(size)).toBeUndefined()
    if (getSources.mock.calls.length > before) triesAt.push(minute)
    vi.advanceTimersByTime(60_000)
  }
  // None may start while the Mac is locked for a night.
  expect(triesAt.slice(0, 6)).toEqual([0, 1, 5, 21, 81, 141])
  // With hourly tries after minute 21, the last one falls at 681.
  expect(triesAt.at(-1)).toBeGreaterThanOrEqual(660)
})
