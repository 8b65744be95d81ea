/*
 * Runs the reconnector against mocked dependencies and fake timers, so that its pauses pass at
 * once. By default `connect` fails and nothing is busy or up, and each test changes only what it
 * needs.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  createVoiceReconnector,
  VOICE_RECONNECT_DELAYS_MS,
  VOICE_RECONNECT_STABLE_MS,
} from './reconnector.ts'

// The fake timers also replace `Date.now()`, which the reconnector uses to tell how long a line
// stayed up.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const ALL_TRIES = VOICE_RECONNECT_DELAYS_MS.length

function setUp() {
  const deps = {
    connect: vi.fn(async () => false),
    busy: vi.fn(() => false),
    sessionUp: vi.fn(() => false),
    onChange: vi.fn(),
    onGiveUp: vi.fn(),
  }
  return { ...deps, reconnector: createVoiceReconnector(deps) }
}

it('gives up after one try for each pause, also when a connect rejects', async () => {
  const { reconnector, connect, onGiveUp, onChange } = setUp()
  connect.mockRejectedValueOnce(new Error('offline'))
  expect([reconnector.start(), reconnector.start()]).toEqual([true, false])
  await vi.runAllTimersAsync()
  expect(connect).toHaveBeenCalledTimes(ALL_TRIES)
  expect(onGiveUp).toHaveBeenCalledOnce()
  // The refused second start reports no change, so there is one true and one false.
  expect(onChange.mock.calls).toEqual([[true], [false]])
})

it.each([
  ['right after it came back continues the count', 0, ALL_TRIES - 2],
  ['after a stable time gets all tries again', VOICE_RECONNECT_STABLE_MS, ALL_TRIES],
])('a line that drops %s', async (_, upMs, triesLeft) => {
  const { reconnector, connect } = setUp()
  // The line comes back on try 2. A drop 0 ms later starts at 2 and leaves the pauses of 4000 and
  // 10,000 ms, so 2 tries. After exactly 30,000 ms the count starts at 0 again.
  connect.mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  reconnector.start()
  await vi.runAllTimersAsync()
  await vi.advanceTimersByTimeAsync(upMs)
  connect.mockClear()
  reconnector.start()
  await vi.runAllTimersAsync()
  expect(connect).toHaveBeenCalledTimes(triesLeft)
})

it.each([
  [false, 0],
  [true, 1],
])(
  'waits while the user is busy; with replace %s it then connects %i times over a line',
  async (replace, n) => {
    const { reconnector, connect, busy, sessionUp, onGiveUp } = setUp()
    busy.mockReturnValue(true)
    reconnector.start('drop', { replace })
    // Being busy only repeats the check every 500 ms and uses up no try.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(connect).not.toHaveBeenCalled()
    busy.mockReturnValue(false)
    sessionUp.mockReturnValue(true)
    await vi.runAllTimersAsync()
    // Without `replace`, the line that is up ends the episode before a connect. With it, the first
    // try ignores that line and fails, and the next check finds the line and ends the episode.
    expect(connect).toHaveBeenCalledTimes(n)
    expect(onGiveUp).not.toHaveBeenCalled()
  },
)

it('schedules nothing after a try that was cancelled while it ran', async () => {
  const { reconnector, connect } = setUp()
  connect.mockImplementation(async () => {
    // The cancel clears the running episode, so the failed result that follows finds it gone and
    // plans no further try.
    reconnector.cancel('the line was ended')
    return false
  })
  reconnector.start()
  await vi.runAllTimersAsync()
  expect(connect).toHaveBeenCalledOnce()
})
