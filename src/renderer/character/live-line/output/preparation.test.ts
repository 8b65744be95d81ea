/*
 * Checks VoiceOutputPreparation with a fake audio element, fake timers and a plain set of device
 * listeners. setUp starts one preparation at once, a table row then does one thing to it, and the
 * shared test body acquires an element and compares the report, the element and what is left
 * running. The last test follows the order of prepare, acquire and release instead.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { VoiceOutputPreparation } from './preparation.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

class FakeAudio extends EventTarget {
  readonly playback = Promise.withResolvers<void>()
  play = () => this.playback.promise
  pause = vi.fn()
  load = vi.fn()
  remove = vi.fn()
  removeAttribute = vi.fn()
}

function setUp() {
  const elements: FakeAudio[] = []
  const deviceListeners = new Set<() => void>()
  const preparation = new VoiceOutputPreparation({
    createElement() {
      elements.push(new FakeAudio())
      return elements.at(-1) as unknown as HTMLAudioElement
    },
    silentClipUrl: () => 'blob:silence',
    now: () => Date.now(),
    onDeviceChange(listener) {
      deviceListeners.add(listener)
      return () => deviceListeners.delete(listener)
    },
  })
  preparation.prepare()
  return { preparation, elements, deviceListeners, first: elements[0]! }
}

/**
 * Each act runs after prepare and before acquire. 'failed' has three rows because a rejected play,
 * an error event and a reset that throws during acquire reach it by different paths. The 'expired'
 * row moves the clock without firing a timer, so acquire has to notice the age itself.
 */
const cases: [reason: string, kept: boolean, act: (world: ReturnType<typeof setUp>) => unknown][] = [
  ['pending', true, () => {}],
  ['prepared', true, ({ first }) => first.playback.resolve()],
  ['failed', false, ({ first }) => first.playback.reject(new Error('not allowed'))],
  ['failed', false, ({ first }) => first.dispatchEvent(new Event('error'))],
  ['failed', false, ({ first }) => first.load.mockImplementation(() => expect.unreachable())],
  ['timeout', false, () => vi.advanceTimersByTime(10_000)],
  ['expired', false, () => vi.setSystemTime(Date.now() + 600_000)],
  ['devicechange', false, ({ deviceListeners }) => [...deviceListeners][0]!()],
  ['cancelled', false, ({ preparation }) => preparation.cancel()],
]

test.each(cases)(
  'reports "%s", keeps the element: %s, and leaves no timer or listener',
  async (reason, kept, act) => {
    const world = setUp()
    const startedAt = Date.now()
    act(world)
    // Lets the callbacks of play run, and gives the age a value above zero to compare.
    await vi.advanceTimersByTimeAsync(100)
    const { element, preparation } = world.preparation.acquire()
    expect(preparation).toEqual({
      status: reason === 'prepared' ? 'hit' : 'miss',
      reason,
      ageMs: Date.now() - startedAt,
    })
    expect(element).toBe(world.elements[kept ? 0 : 1])
    expect(world.first.remove).toHaveBeenCalledTimes(kept ? 0 : 1)
    expect([vi.getTimerCount(), world.deviceListeners.size]).toEqual([0, 0])
  },
)

test('prepares nothing while an element waits or is in use', () => {
  const { preparation, elements } = setUp()
  preparation.prepare()
  const { element } = preparation.acquire()
  preparation.prepare()
  expect(elements).toHaveLength(1)
  preparation.release(element)
  // The released element was not lost, so there is no loss to report and no age.
  expect(preparation.acquire().preparation).toEqual({ status: 'miss', reason: 'cold', ageMs: null })
  expect(preparation.acquire().preparation.reason).toBe('active')
})
