/*
 * Drives the permission ops as the onboarding pages and the island do, against a fake system. A
 * test sets what the fake computer reports: `native` holds the helper's answers, with null for no
 * answer, and `own` holds the statuses that the process reads by itself. It then calls a page and
 * checks the reply together with the side effects that the fake recorded.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startFakeSystem } from './system.testing.ts'

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

test.each([
  [
    'all is granted',
    { screen: 'granted', ax: 'granted', input: 'granted' },
    { microphone: 'granted', screen: 'granted', accessibility: true },
    { mic: true, screen: true, ax: true, input: true, screenNeedsRelaunch: false, nativeProbe: true },
  ],
  [
    'the helper alone sees what is new',
    { mic: 'granted', screen: 'granted', ax: 'granted', input: 'denied' },
    { microphone: 'denied', screen: 'denied', accessibility: false },
    { mic: false, screen: true, ax: true, input: false, screenNeedsRelaunch: true, nativeProbe: true },
  ],
  [
    'the helper does not answer',
    null,
    { microphone: 'not-determined', screen: 'denied', accessibility: true },
    { mic: false, screen: false, ax: true, input: true, screenNeedsRelaunch: false, nativeProbe: false },
  ],
])('what a new user sees when %s', async (_case, native, own, expected) => {
  const { computer, pages, steps, setPermissionsProfile } = startFakeSystem()
  Object.assign(computer, { native, own })
  // The microphone follows the process's own status even when the helper disagrees: in the second
  // case the helper says 'granted', own says 'denied', and mic is false.
  expect(await pages.onboarding.permissions()).toEqual({
    ...expected,
    micStatus: own.microphone,
    screenStatus: expected.screen ? 'granted' : 'denied',
  })
  const { mic, screen, ax, input } = expected
  expect(setPermissionsProfile.mock.calls).toEqual([[{ mic, screen, ax, input }]])
  // Only the first case has screen, ax and input all true, so the other two must leave no step.
  expect(steps).toEqual(screen && ax && input ? ['hide pointer'] : [])
})

test('raises the system’s prompts for the onboarding pages', async () => {
  const { computer, pages, asked, onPermissionChange, reports } = startFakeSystem()
  const changes: string[] = []
  onPermissionChange((grant, value) => changes.push(`${grant} ${value}`))
  computer.own.microphone = 'not-determined'
  const { onboarding } = pages
  // The awaits run one after the other, so the second request meets a microphone already granted
  // and must neither prompt nor emit again.
  expect([await onboarding.requestMic(), await onboarding.requestMic()]).toEqual([
    { granted: true },
    { granted: true },
  ])
  expect(changes).toEqual(['mic granted'])
  expect(await onboarding.requestScreen()).toEqual({ status: 'granted', via: 'capture' })
  await onboarding.requestAx()
  computer.native = null
  await onboarding.requestAx()
  // While the helper answers, its request is enough; once it is null, the process's own
  // 'accessibility' prompt follows.
  expect(asked).toEqual(['microphone', 'helper: ax', 'helper: ax', 'accessibility'])
  expect(reports).toHaveLength(1)
})

test.each([
  ['darwin', 'not-determined', { granted: false, available: true }],
  ['darwin', 'granted', { granted: true, available: true }],
  ['darwin', 'denied', { granted: false, available: false }],
  ['darwin', null, { granted: false, available: false }],
  ['win32', null, { granted: true, available: true }],
] as const)('on %s, Input Monitoring that is %s', async (system, input, answer) => {
  const { computer, pages } = startFakeSystem({ system })
  // A null input means a helper without an answer: unavailable on a Mac, irrelevant on Windows.
  computer.native = input && { input }
  expect(await pages.onboarding.requestInput()).toEqual(answer)
})

test('the island reads the permissions as they are now, and restarts Jarn for them', async () => {
  const { computer, pages, noteScreenCaptureFailure, relaunchJarn } = startFakeSystem()
  const screen = async () => (await pages.island.getPermissions()).screenRecording
  noteScreenCaptureFailure()
  // The noted failure alone would turn this into 'unknown', so 'granted' shows that the read
  // tested capture again first.
  expect(await screen()).toBe('granted')
  computer.native = { ...computer.native, screen: 'denied' }
  expect(await screen()).toBe('denied')
  computer.native.screen = 'granted'
  expect(await screen()).toBe('granted')
  await pages.island.relaunchForPermission()
  expect(relaunchJarn.mock.calls).toEqual([['permission']])
})
