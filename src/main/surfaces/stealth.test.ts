import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createStealth, type Stealth } from './stealth.ts'

/**
 * Longer than the 40 ms wait and the 500 ms linger in the code, so advancing by these values
 * surely passes them.
 */
const NEXT_FRAME_MS = 100
const LINGER_MS = 1000

let stealth: Stealth
beforeEach(() => {
  vi.useFakeTimers()
  stealth = createStealth()
})
afterEach(() => void vi.useRealTimers())

function enrol() {
  let hidden = false
  stealth.registerStealthWindow({
    isDestroyed: () => false,
    setContentProtection: (on) => {
      hidden = on
    },
    on: () => () => {},
  })
  return { hidden: () => hidden }
}

test('keeps Jarn’s windows out of captures until the last capture ends, even by an error', async () => {
  const window = enrol()
  const first = Promise.withResolvers<string>()
  const second = Promise.withResolvers<string>()
  const captures = [stealth.withStealth(() => first.promise), stealth.withStealth(() => second.promise)]
  expect(window.hidden()).toBe(true)
  // Registered while two captures run, so it has to be hidden at once.
  const late = enrol()
  expect(late.hidden()).toBe(true)
  await vi.advanceTimersByTimeAsync(NEXT_FRAME_MS)
  first.resolve('picture')
  expect(await captures[0]).toBe('picture')
  // The second capture still runs, so the first one's end must not reveal the window.
  expect(window.hidden()).toBe(true)
  second.reject(new Error('no sources'))
  await expect(captures[1]).rejects.toThrow('no sources')
  await vi.advanceTimersByTimeAsync(LINGER_MS)
  expect([window.hidden(), late.hidden()]).toEqual([false, false])
})

test('recovers from a capture that never ends, without affecting the next one', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const window = enrol()
  const stuck = Promise.withResolvers<void>()
  const next = Promise.withResolvers<void>()
  const capture = stealth.withStealth(() => stuck.promise)
  vi.advanceTimersByTime(10_000)
  expect(window.hidden()).toBe(false)
  expect(warn.mock.calls).toEqual([
    ['[jarn-desktop] stealth: capture never settled after 10s (depth=1) — force-clearing content protection'],
  ])

  // This capture belongs to the next generation. When the stuck one settles late, it must not
  // lower the new count, or the window would reappear too early.
  const following = stealth.withStealth(() => next.promise)
  stuck.resolve()
  await capture
  expect(window.hidden()).toBe(true)
  await vi.advanceTimersByTimeAsync(NEXT_FRAME_MS)
  next.resolve()
  await following
  await vi.advanceTimersByTimeAsync(LINGER_MS)
  expect(window.hidden()).toBe(false)
  warn.mockRestore()
})

test('captures only once a frame without Jarn’s windows is drawn', async () => {
  enrol()
  const capture = vi.fn(async () => 'picture')
  const captures = [stealth.withStealth(capture), stealth.withStealth(capture)]
  // 10 ms is still inside the 40 ms wait, which both captures share.
  await vi.advanceTimersByTimeAsync(10)
  expect(capture).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(NEXT_FRAME_MS)
  expect(await Promise.all(captures)).toEqual(['picture', 'picture'])
})

test('captures at once right after another capture, unless a window has come up since', async () => {
  const window = enrol()
  const first = stealth.withStealth(async () => 'first')
  await vi.advanceTimersByTimeAsync(NEXT_FRAME_MS)
  await first
  // No time is advanced here: the window is still protected from the first capture, so a renewed
  // wait would hang the test.
  expect(await stealth.withStealth(async () => window.hidden())).toBe(true)

  // Comes up during the linger, so it is hidden at once and the next capture waits for a new
  // frame.
  const late = enrol()
  const capture = vi.fn(async () => late.hidden())
  const seen = stealth.withStealth(capture)
  await vi.advanceTimersByTimeAsync(10)
  expect(capture).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(NEXT_FRAME_MS)
  expect(await seen).toBe(true)
  await vi.advanceTimersByTimeAsync(LINGER_MS)
  expect([window.hidden(), late.hidden()]).toEqual([false, false])
})
