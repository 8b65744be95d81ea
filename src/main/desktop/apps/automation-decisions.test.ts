/*
 * Checks how long an answer about controlling an app is kept, with a fake helper and a clock that
 * moves only when a test sets it. `setUp` hands out the same `clock` and `system` objects that its
 * fakes read, so a test changes them between calls and the next call sees the new time, status or
 * running apps.
 */
import { expect, it, vi } from 'vitest'
import { createAutomationDecisions } from './automation-decisions.ts'

const CHROME = { name: 'Google Chrome', pid: 7, bundle: 'com.google.Chrome' }

function setUp(status: string) {
  const clock = { now: 0 }
  const system = { status, apps: [CHROME] }
  const runHelper = vi.fn(async (_args: readonly string[]) => {
    return { stdout: JSON.stringify({ ok: true, status: system.status }), stderr: '' }
  })
  const isAutomationDecided = createAutomationDecisions({
    runHelper,
    runningAppsDetailed: async () => system.apps,
    now: () => clock.now,
  })
  return { clock, system, runHelper, isAutomationDecided }
}

// Both names lead to one bundle id, so the two simultaneous calls share one read. After a minute
// an answer of "granted" or "denied" still holds, while the other two statuses are read again.
it.each([
  ['granted', true, 1],
  ['denied', true, 1],
  ['not-determined', false, 2],
  ['unknown', false, 2],
])('reads "%s" as decided: %s, and asks the helper %i times in a minute', async (status, decided, times) => {
  const { clock, runHelper, isAutomationDecided } = setUp(status)
  const together = await Promise.all([isAutomationDecided('chrome'), isAutomationDecided('Google Chrome')])
  clock.now = 60_000
  expect([...together, await isAutomationDecided('Google Chrome')]).toEqual([decided, decided, decided])
  expect(runHelper.mock.calls).toEqual(Array(times).fill([['automation', CHROME.bundle], expect.anything()]))
})

it('finds out within seconds that the user has allowed it, or has opened the app', async () => {
  const { clock, system, isAutomationDecided } = setUp('not-determined')
  expect(await isAutomationDecided('Google Chrome')).toBe(false)
  system.status = 'granted'
  // This is past the 3000 ms for which an undecided answer is kept.
  clock.now = 5000
  expect(await isAutomationDecided('Google Chrome')).toBe(true)
  expect(await isAutomationDecided('Safari')).toBe(false)
  system.apps.push({ name: 'Safari', pid: 8, bundle: 'com.apple.Safari' })
  expect(await isAutomationDecided('Safari')).toBe(true)
})
