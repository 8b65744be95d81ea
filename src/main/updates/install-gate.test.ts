/*
 * Exercises the install gate against a real status object, with the probes, the idle time and the
 * clock under the test's control. A test changes the status or the user's idle time and then calls
 * tick with an explicit time. The gate remembers the last block and the start of background work
 * between ticks, so the order of ticks within a test matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  BACKGROUND_DEFER_MAX_MS,
  BANNER_IDLE_MS,
  createInstallGate,
  FIRST_SESSION_BANNER_IDLE_MS,
  type GateProbes,
  QUEUED_INSTALL_IDLE_MS,
} from './install-gate.ts'
import { createUpdateStatus } from './status.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => void vi.restoreAllMocks())

/**
 * Far larger than any idle limit, so the gate's initial "last blocked" time of 0 does not look
 * like recent activity.
 */
const START = 1_000_000_000
const fails = () => {
  throw new Error('no answer')
}

function createGate(gate: GateProbes = {}, firstSession = false) {
  const status = createUpdateStatus(() => {})
  // The user counts as long gone unless a test lowers this, which leaves the other conditions to
  // decide.
  const user = { idleMs: Number.POSITIVE_INFINITY }
  const [installNow, showBanner] = [vi.fn(), vi.fn()]
  const idleSeconds = () => user.idleMs / 1000
  const { installBlocker, updaterGateTick } = createInstallGate({
    status,
    gate,
    idleSeconds,
    firstSession,
    installNow,
    showBanner,
  })
  return { status, user, installNow, showBanner, installBlocker, tick: updaterGateTick }
}

// Rows with two busy probes pin down which blocker wins, and the rows using fails show that a
// throwing probe counts as busy.
test.each<[string | null, GateProbes]>([
  ['task', { taskRunning: () => true, pttHeld: () => true }],
  ['push_to_talk', { taskRunning: () => false, pttHeld: () => true, onboardingOpen: () => true }],
  ['onboarding', { onboardingOpen: fails, onboardingDone: async () => false }],
  ['first_run', { onboardingDone: async () => false, backgroundBusy: () => true }],
  ['first_run', { onboardingDone: fails }],
  ['background', { onboardingDone: async () => true, backgroundBusy: () => true }],
  [null, {}],
])('%j blocks an update', async (blocker, probes) => {
  const { installBlocker } = createGate(probes)
  expect(await installBlocker()).toBe(blocker)
  expect(await installBlocker({ click: true })).toBe(blocker === 'background' ? null : blocker)
})

test('lets background work delay an update for a limited time only', async () => {
  const { status, tick, showBanner } = createGate({ backgroundBusy: () => true })
  await tick(START)
  expect(status.state.backgroundWork).toBe(true)
  status.setState({ phase: 'downloaded', version: '1.4.0' })
  status.requestBanner()
  // The limit runs from the first tick at which an update is owed, not from START, when the work
  // was already busy. The banner is therefore due two full limits after START.
  const owedAt = START + BACKGROUND_DEFER_MAX_MS
  await tick(owedAt)
  await tick(owedAt + BACKGROUND_DEFER_MAX_MS - 1)
  expect(showBanner).not.toHaveBeenCalled()
  await tick(owedAt + BACKGROUND_DEFER_MAX_MS)
  expect(showBanner).toHaveBeenCalledOnce()
})

test.each([
  [false, BANNER_IDLE_MS],
  [true, FIRST_SESSION_BANNER_IDLE_MS],
])('a banner waits until the user is idle (first session: %j)', async (firstSession, idleMs) => {
  const { status, user, tick, showBanner } = createGate({}, firstSession)
  status.requestBanner()
  await tick(START)
  // There is nothing to announce yet, so the request stays pending instead of being lost.
  expect(status.bannerPending).toBe(true)
  status.setState({ phase: 'downloaded', version: '1.4.0' })
  user.idleMs = idleMs - 1000
  await tick(START)
  expect(showBanner).not.toHaveBeenCalled()
  user.idleMs = idleMs
  await tick(START)
  // The tick before cleared the pending request, so this one must not show the banner again.
  await tick(START)
  expect(showBanner).toHaveBeenCalledOnce()

  // A request after a dismissal is used up without showing anything.
  status.dismissed = true
  status.requestBanner()
  await tick(START)
  expect([status.bannerPending, showBanner.mock.calls.length]).toEqual([false, 1])
})

test('each hold is logged once, and a queued install follows after it', async () => {
  let busy = true
  const { status, tick, installNow } = createGate({ taskRunning: () => busy })
  status.setState({ phase: 'downloaded', version: '1.4.0', installQueued: true })
  await tick(START)
  await tick(START)
  busy = false
  // The user watched the task without any input.
  await tick(START + QUEUED_INSTALL_IDLE_MS - 1)
  expect(installNow).not.toHaveBeenCalled()
  // Input has been idle forever here, so the wait is measured from the last blocked tick at START:
  // 14,999 ms is too early, 15,000 ms is enough.
  await tick(START + QUEUED_INSTALL_IDLE_MS)
  expect(installNow).toHaveBeenCalledExactlyOnceWith('queued')
  // An unblocked tick made the gate forget its last blocker, so the same hold is logged a second
  // time.
  busy = true
  await tick()
  expect(console.log).toHaveBeenCalledTimes(2)
  expect(console.log).toHaveBeenCalledWith('[updater] holding the update: task')
})

test('runs only one tick at a time', async () => {
  const answer = Promise.withResolvers<boolean>()
  const onboardingDone = vi.fn(() => answer.promise)
  const { status, tick, showBanner } = createGate({ onboardingDone })
  status.setState({ phase: 'error', failure: 'apply' })
  status.requestBanner()
  const first = tick(START)
  // Returns at once, because the first tick is still waiting for the onboarding answer.
  await tick(START)
  expect(onboardingDone).toHaveBeenCalledOnce()
  answer.resolve(true)
  await first
  expect(showBanner).toHaveBeenCalledOnce()
})
