/*
 * Runs the hook in a test host on a fake clock and checks who ends up with the draft: the ask that
 * pastes it, or the queue it came from. The planner's turns are delayed, so each test can place a
 * key press, a stop or a quit before or after the first act. The count of `takeBack` calls then
 * shows whether the draft waits again.
 */
import { expect, it, vi } from 'vitest'
import type { UserIdleReading } from '../../../../shared/ipc/registry.ts'
import { createLifecycle } from '../../../lifecycle/lifecycle.ts'
import { after, answerPlan, fakeClockForTests, plan, step } from '../../loop/turn/loop.testing.ts'
import { hostForTests } from '../host.testing.ts'
import { draftAskHook } from './draft-ask.ts'

fakeClockForTests()

const PASTE = 'paste the draft'
/** No multiple of the time between two looks, so that the plan comes between them. */
const PLANNING_MS = 4900
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** The planner opens Notes in its first turn, and answers in its second. */
function setUp(source: UserIdleReading['source'] = 'tap') {
  // The last input lies a minute before the draft was handed over, so the user counts as away
  // until `pressKey` moves it to now.
  let lastInputAt = Date.now() - 60_000
  const takeBack = vi.fn()
  const handed = { at: Date.now(), takeBack }
  const lifecycle = createLifecycle('/data')
  const hook = draftAskHook({
    lifecycle,
    // The hook checks the source first, so the -1 is not mistaken for a very recent input.
    userIdle: () => ({ source, idleMs: source === 'none' ? -1 : Date.now() - lastInputAt }),
    takeHandedDraft: (said) => (said === PASTE ? handed : undefined),
    // `world` is assigned further down, which works because this runs only once an ask is under
    // way. The hook takes the draft back only if the stop returns true.
    leaveToUser: (askId) => world.host.stop(askId, 'user_new_ask'),
  })
  const turns = [
    plan([step('notes', 'open', { target: 'Notes' })], { next: 'continue' }),
    answerPlan('Pasted.'),
  ]
  const world = hostForTests(
    turns.map((turn) => after(PLANNING_MS, turn)),
    { hooks: [hook] },
  )
  const pressKey = () => {
    lastInputAt = Date.now()
  }
  return { ...world, takeBack, pressKey, finish: lifecycle.finish }
}

// The key at 1000 ms is seen by the look at about 1250, and the stop follows 2000 ms later, at
// 3250. That is before the first plan at 4900, so no step runs.
it('ends the ask before it acts when the user comes back, and lets the draft wait again', async () => {
  const { ask, calls, takeBack, pressKey } = setUp()
  const outcome = ask('first-ask', { said: PASTE })
  await pass(1000)
  pressKey()
  await pass(2500)
  expect(await outcome).toMatchObject({ status: 'stopped', steps: [] })
  await pass(60_000)
  expect(calls).toEqual([])
  expect(takeBack).toHaveBeenCalledTimes(1)
})

// The key comes at 4899 ms, between the looks at 4750 and 5000, so only the check in
// `beforeActing` can notice it.
it('starts no step after a key that was pressed just before', async () => {
  const { ask, calls, takeBack, pressKey } = setUp()
  const outcome = ask('first-ask', { said: PASTE })
  setTimeout(pressKey, PLANNING_MS - 1)
  await pass(PLANNING_MS + 1000)
  expect(calls).toEqual([])
  expect((await outcome)?.status).toBe('stopped')
  expect(takeBack).toHaveBeenCalledTimes(1)
})

// The key has already started the two-second wait when the stop comes at 2000 ms. The stop must
// clear that timer too, or it would take the draft back at about 3250.
it('pastes the draft no more after a stop by the user, whose key also says that they are back', async () => {
  const { ask, host, takeBack, pressKey } = setUp()
  const outcome = ask('first-ask', { said: PASTE })
  await pass(1000)
  pressKey()
  await pass(1000)
  host.stop('first-ask', 'user_stop')
  await pass(60_000)
  expect((await outcome)?.status).toBe('stopped')
  expect(takeBack).not.toHaveBeenCalled()
  expect(vi.getTimerCount()).toBe(0)
})

it.each([
  ['lets the draft wait again when Jarn quits before the ask has acted', 1000, undefined, 1],
  ['lets the draft stay delivered when Jarn quits after the first act', PLANNING_MS + 1000, undefined, 0],
  ['lets the draft stay delivered when Jarn quits after a stop by the user', 1000, 'user_stop', 0],
])('%s', async (_, quitsAfter, stop, times) => {
  const { ask, host, takeBack, finish } = setUp()
  void ask('first-ask', { said: PASTE })
  await pass(quitsAfter)
  if (stop) host.stop('first-ask', stop)
  // Quitting runs the clean-up that the hook registered, which takes the draft back only while the
  // ask is still watched.
  await finish()
  host.stop('first-ask', 'user_stop')
  await pass(60_000)
  expect(takeBack).toHaveBeenCalledTimes(times)
})

// Both the end of the stopped ask and the start of the next one can take the draft back. Whichever
// comes first clears the watch, so it happens once.
it.each([0, 1000])(
  'lets the draft wait again when another ask begins %i ms after the stop of this one',
  async (later) => {
    const { ask, host, takeBack } = setUp()
    void ask('first-ask', { said: PASTE })
    await pass(1000)
    host.stop('first-ask', 'user_new_ask')
    if (later) await pass(later)
    void ask('second-ask')
    await pass(60_000)
    expect(takeBack).toHaveBeenCalledTimes(1)
  },
)

it.each([
  ['the user has given it', { said: 'open Notes' }, 'tap', 1000],
  ['nobody comes back', { said: PASTE }, 'tap', undefined],
  ['the user comes back after its first act', { said: PASTE }, 'tap', PLANNING_MS + 1000],
  ['the time since the last input is not known', { said: PASTE }, 'none', 1000],
] as const)('goes on with the ask when %s', async (_, request, source, pressedAfter) => {
  const { ask, takeBack, pressKey } = setUp(source)
  const outcome = ask('first-ask', request)
  if (pressedAfter) setTimeout(pressKey, pressedAfter)
  // Long enough for both turns, which are planned by about 4900 and 9800 ms.
  await pass(3 * PLANNING_MS)
  expect(await outcome).toMatchObject({ status: 'done', answer: 'Pasted.' })
  expect(takeBack).not.toHaveBeenCalled()
  expect(vi.getTimerCount()).toBe(0)
})
