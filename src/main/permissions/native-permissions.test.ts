/*
 * Checks how the native helper's replies become permission statuses, and what happens when it
 * fails, rests or doesn't exist. `setUp` replaces the program runner and the helper's health
 * functions with mocks, so each test scripts a reply and then reads the calls. The cache and the
 * log limit both depend on the clock, which moves only when a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SystemName } from '../../platform/operating-system.ts'
import { createNativePermissions } from './native-permissions.ts'

let warn: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  // Must come before `setUp`, because `createNativePermissions` picks up `Date.now` once, when it
  // is created.
  vi.useFakeTimers()
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function setUp(name: SystemName = 'darwin') {
  const run = vi.fn(async (_tool: string, _args: readonly string[]) => ({
    code: 0 as number | null,
    stdout: '',
    stderr: '',
  }))
  // Returning true from `noteHelperExecFailure` means the health check has taken over the failure,
  // so nothing is logged. Here it does so only for ENOENT.
  const helper = {
    helperQuiet: vi.fn(() => false),
    noteHelperExecFailure: vi.fn((code: string) => code === 'ENOENT'),
    noteHelperOk: vi.fn(),
  }
  const reportError = vi.fn()
  const native = createNativePermissions({
    ...helper,
    os: { name, run },
    axBinaryPath: () => '/jarn-ax',
    reportError,
  })
  return { ...native, ...helper, run, reportError }
}

// Only the boolean `true` in `ok` is accepted, not the text "true". An unfamiliar word and an
// absent field both become "unknown". Every row counts as a working helper, because exit code 0 is
// enough for that, even when the output can't be used.
test.each([
  [
    '{"ok":true,"mic":"granted","screen":"restricted","ax":"no idea"}\n',
    { mic: 'granted', screen: 'restricted', ax: 'unknown', input: 'unknown' },
  ],
  ['{"ok":"true","mic":"granted"}', null],
  ['[{"ok":true}]', null],
  ['null', null],
  ['permcheck: unknown command', null],
])('the answer %j', async (stdout, snapshot) => {
  const { nativePermCheck, run, noteHelperOk } = setUp()
  run.mockResolvedValue({ code: 0, stdout, stderr: '' })
  expect(await nativePermCheck()).toEqual(snapshot)
  expect(run.mock.calls[0]?.slice(0, 2)).toEqual(['/jarn-ax', ['permcheck']])
  expect(noteHelperOk).toHaveBeenCalledOnce()
})

test('leaves a helper that can’t run to its health check, and rate-limits logs of other failures', async () => {
  const { nativePermCheck, invalidatePermCache, run, noteHelperOk } = setUp()
  // A null answer is cached like any other, so without the invalidation the next call would return
  // it and never run the helper. The exit-code replies carry `ok: true` to show that the code
  // alone decides.
  const failWith = async (failure: Error | { code: number | null }) => {
    if (failure instanceof Error) run.mockRejectedValueOnce(failure)
    else run.mockResolvedValueOnce({ ...failure, stdout: '{"ok":true}', stderr: '' })
    invalidatePermCache()
    expect(await nativePermCheck()).toBeNull()
  }
  await failWith(Object.assign(new Error('spawn'), { code: 'ENOENT' }))
  expect(warn).not.toHaveBeenCalled()
  await failWith(Object.assign(new Error('too slow'), { code: 'ETIMEDOUT' }))
  // The limit applies to each pair of command and failure: the second ETIMEDOUT is dropped, while
  // exit code 3 is new and gets its own line.
  await failWith(Object.assign(new Error('too slow'), { code: 'ETIMEDOUT' }))
  await failWith({ code: 3 })
  expect(warn.mock.calls.flat()).toEqual([
    '[jarn-desktop] perm-native: `jarn-ax permcheck` failed: ETIMEDOUT',
    '[jarn-desktop] perm-native: `jarn-ax permcheck` failed: exit code 3',
  ])
  // An hour is past the ten-minute limit, so a failure that was logged before is logged again.
  vi.advanceTimersByTime(60 * 60_000)
  await failWith({ code: 3 })
  expect(warn).toHaveBeenCalledTimes(3)
  expect(noteHelperOk).not.toHaveBeenCalled()
})

test('does not call the helper during its back-off or where there is none', async () => {
  const resting = setUp()
  resting.helperQuiet.mockReturnValue(true)
  const windows = setUp('win32')
  expect([await resting.nativePermCheck(), await windows.nativePermCheck()]).toEqual([null, null])
  expect([resting.run, windows.run].flatMap(({ mock }) => mock.calls)).toEqual([])
})

test('returns the user’s answer to a request, and reports a helper that can’t ask', async () => {
  const { nativePermRequest, nativePermCheck, run, reportError } = setUp()
  // Fills the cache. The clock stands still, so the check at the end runs the helper again only
  // because a request drops the cached answer.
  await nativePermCheck()
  // `granted` is the number 1, which must not count as true.
  run.mockResolvedValueOnce({ code: 0, stdout: '{"ok":true,"granted":1,"status":"denied"}', stderr: '' })
  expect(await nativePermRequest('input')).toEqual({ granted: false, status: 'denied' })
  expect(reportError).not.toHaveBeenCalled()
  expect(await nativePermRequest('ax')).toBeNull()
  expect(reportError.mock.calls).toEqual([
    [
      'native permission request unavailable for ax',
      {
        where: 'perm.native_request_unavailable',
        level: 'warning',
        data: { permission: 'ax', helper: 'present' },
      },
    ],
  ])
  await nativePermCheck()
  expect(run.mock.calls.map(([, args]) => args.join(' '))).toEqual([
    'permcheck',
    'permrequest input',
    'permrequest ax',
    'permcheck',
  ])
})
