/*
 * Drives the keeper with fake windows and a fake clock through painting, closing and page death.
 * Each test gets its own keeper from `setUp`, which records the built windows in order. The test
 * then emits 'ready-to-show' by hand, ends the latest window and checks how many were built and
 * whether the current one is visible.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type FakeWindow, fakeWindow } from '../../lifecycle/application.testing.ts'
import { reportError } from '../../logging/error-reports.ts'
import { createCharacterKeeper, RESPAWN_MAX, RESPAWN_WINDOW_MS, SHOW_FALLBACK_MS } from './keeper.ts'

vi.mock('../../logging/error-reports.ts', () => ({ reportError: vi.fn() }))

// The fake clock has to be in place before a test creates its keeper, which picks up `Date.now` at
// that moment for its respawn period.
beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.clearAllMocks()
})

function setUp() {
  const built: (FakeWindow & { killPage(): void })[] = []
  // One other window stays open by default, because the keeper rebuilds nothing once the list of
  // windows is empty.
  const state = { quitting: false, others: [fakeWindow().window] }
  const keeper = createCharacterKeeper({
    windows: { all: () => state.others },
    createCharacterWindow(killPage) {
      const made = fakeWindow()
      built.push({ ...made, killPage })
      return made.window
    },
    attachRendererLogging: () => {},
    isAppShuttingDown: () => state.quitting,
    onChange() {},
  })
  const last = () => built.at(-1)!
  /** Simulates the system closing the window. The keeper reacts in the next tick. */
  function close() {
    last().window.destroy()
    vi.advanceTimersByTime(1)
  }
  return { keeper, built, last, close, state }
}

it('shows the character once it has painted, except to a user who is not onboarded', () => {
  for (const onboarded of [true, false]) {
    const { keeper, last } = setUp()
    keeper.open(onboarded)
    expect(last().window.isVisible()).toBe(false)
    last().emit('ready-to-show')
    expect(last().window.isVisible()).toBe(onboarded)
    // Painting has cancelled the fallback, so waiting it out must not show the window a second
    // time.
    vi.advanceTimersByTime(SHOW_FALLBACK_MS)
    expect(last().window.show).toHaveBeenCalledTimes(onboarded ? 1 : 0)
  }
})

it('shows a character whose page died before it painted', () => {
  const { keeper, last, built } = setUp()
  keeper.open(true)
  last().killPage()
  expect([built.length, built[0]!.window.isDestroyed()]).toEqual([2, true])
  // The replacement lacks the 'ready-to-show' listener that `open` put on the first window. The
  // fallback still shows it, since it looks up the current window when it fires.
  vi.advanceTimersByTime(SHOW_FALLBACK_MS)
  expect(last().window.isVisible()).toBe(true)
})

it.each([
  ['closed', 'close'],
  ['lost its page', 'killPage'],
] as const)('recreates a window that %s, with its previous visibility', (_, how) => {
  const { keeper, last, close, built } = setUp()
  keeper.open(true)
  const end = () => (how === 'close' ? close() : last().killPage())
  last().emit('ready-to-show')
  end()
  expect(last().window.isVisible()).toBe(false)
  last().emit('ready-to-show')
  expect(last().window.isVisible()).toBe(true)
  last().window.hide()
  end()
  last().emit('ready-to-show')
  expect([built.length, last().window.isVisible()]).toEqual([3, false])
  // A late death report from a window that is no longer the current one must not build a fourth.
  built[0]!.killPage()
  expect(built).toHaveLength(3)
})

it.each(['close', 'killPage'] as const)(
  'still shows the character after a second %s before it painted',
  (how) => {
    const { keeper, last, close } = setUp()
    keeper.open(true)
    last().emit('ready-to-show')
    const end = () => (how === 'close' ? close() : last().killPage())
    end()
    // This window was never visible, so the wish to show it has to be carried over from the one
    // before.
    end()
    last().emit('ready-to-show')
    expect(last().window.isVisible()).toBe(true)

    // A page that is loaded again paints again.
    last().window.hide()
    last().emit('ready-to-show')
    expect(last().window.isVisible()).toBe(false)
  },
)

it('gives up on a window that keeps closing until the user opens Jarn', () => {
  const { keeper, close, built } = setUp()
  expect(keeper.live()).toBeNull()
  keeper.open(true)
  // With a limit of 3, the first window and three rebuilds make 4; the next close is refused and
  // reported.
  for (let n = 0; n < RESPAWN_MAX; n++) close()
  expect(built).toHaveLength(RESPAWN_MAX + 1)
  close()
  expect([built.length, keeper.getWindow()]).toEqual([RESPAWN_MAX + 1, null])
  expect(reportError).toHaveBeenCalledOnce()

  expect(keeper.live()).toBe(keeper.getWindow())
  expect(keeper.live()).not.toBeNull()
  expect(built).toHaveLength(RESPAWN_MAX + 2)
  // Opening by hand neither clears the recorded respawns nor counts as one, so this close is
  // refused again, without a second report.
  close()
  expect(built).toHaveLength(RESPAWN_MAX + 2)
  expect(reportError).toHaveBeenCalledOnce()
  keeper.live()
  // Once the period has passed, the old respawns are dropped and a close leads to a rebuild again.
  vi.advanceTimersByTime(RESPAWN_WINDOW_MS)
  close()
  expect(built).toHaveLength(RESPAWN_MAX + 4)
})

it.each([
  ['while Jarn quits', { quitting: true }],
  ['as the last window', { others: [] }],
])('does not recreate the window %s', (_, change) => {
  const { keeper, close, built, state } = setUp()
  keeper.open(true)
  Object.assign(state, change)
  close()
  expect(built).toHaveLength(1)
  if (state.quitting) expect(keeper.live()).toBeNull()
})
