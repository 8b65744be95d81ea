/*
 * Checks the permission state against a fake system whose helper, own statuses and screens each
 * test controls. Fake timers drive the timeouts, the age of cached answers and the pause between
 * recovery attempts, so time passes only when a test advances it. `run` stands for launching the
 * helper, and its call count shows whether an answer was cached, shared or fetched again. Promises
 * that a test settles by hand fix the order in which overlapping checks end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CACHE_TTL_MS } from './native-permissions.ts'
import { CAPTURE_RECOVERY_MIN_INTERVAL_MS, PERMISSION_REFRESH_TIMEOUT_MS } from './permission-state.ts'
import { startFakeSystem } from './system.testing.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Simulates a call that hangs, so that only a timeout can end the wait for it.
 */
const never = () => new Promise<never>(() => {})

test('uses the process’s own status on macOS only until the helper has answered', async () => {
  const { computer, getPermissionState, refreshPermissionState, run } = startFakeSystem()
  computer.own = { microphone: 'not-determined', screen: 'restricted', accessibility: true }
  const own = {
    screenRecording: 'denied',
    accessibility: 'granted',
    automation: 'unknown',
    microphone: 'unknown',
    inputMonitoring: 'unknown',
  }
  // No refresh has run yet, so these are the process's own values: 'restricted' counts as denied,
  // and 'not-determined' becomes 'unknown'.
  expect(getPermissionState()).toEqual(own)

  computer.native = { mic: 'granted', screen: 'granted', ax: 'denied', input: 'not-determined' }
  // The helper's mic: 'granted' is ignored, so microphone keeps the process's 'unknown'.
  const helpers = { ...own, screenRecording: 'granted', accessibility: 'denied' }
  expect(await refreshPermissionState()).toEqual(helpers)

  run.mockImplementation(never)
  // Without force the cached answer would be returned and the hanging helper never reached.
  const late = refreshPermissionState(true)
  await vi.advanceTimersByTimeAsync(PERMISSION_REFRESH_TIMEOUT_MS)
  // After a timeout the state does not fall back to the process's own 'denied' and 'granted'; a
  // helper that was asked in vain leaves both 'unknown'.
  expect(await late).toEqual({ ...own, screenRecording: 'unknown', accessibility: 'unknown' })
})

test.each([
  ['win32', 'denied'],
  ['linux', 'granted'],
] as const)('on %s only the microphone can be missing', async (system, microphone) => {
  const { computer, refreshPermissionState, buildMissingList, run } = startFakeSystem({ system })
  computer.own = { microphone: 'denied', screen: 'denied', accessibility: false }
  expect(await refreshPermissionState(true)).toEqual({
    screenRecording: 'granted',
    accessibility: 'granted',
    automation: 'granted',
    microphone,
    inputMonitoring: 'granted',
  })
  const missing = buildMissingList(['screen', 'ax', 'mic']).map(({ id, action }) => `${id} ${action}`)
  expect(missing).toEqual(system === 'win32' ? ['mic settings'] : [])
  computer.own.microphone = 'not-determined'
  // On Windows an undecided microphone reads as 'unknown' but is not listed, because only macOS
  // has a prompt to announce. On Linux it is always 'granted'.
  expect(buildMissingList(['mic'])).toEqual([])
  expect(run).not.toHaveBeenCalled()
})

test('emits a change that the helper sees, even when a listener throws', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { computer, onPermissionChange, refreshPermissionState } = startFakeSystem()
  const changes: string[] = []
  // Registered first, so the second listener gets its events only if this error is contained.
  onPermissionChange(() => {
    throw new Error('broken')
  })
  onPermissionChange((grant, value) => changes.push(`${grant} ${value}`))
  const look = async (ax: string | null) => {
    computer.native = ax === null ? null : { screen: 'denied', ax, input: 'granted' }
    await refreshPermissionState(true)
    // Returns the changes since the last look and empties the list, so each expectation below sees
    // one refresh only.
    return changes.splice(0)
  }
  // The first answer has nothing to be compared with, so every known value is emitted, 'denied'
  // included. The order is that of the loop in the refresh, not of the helper's answer.
  expect(await look('granted')).toEqual(['ax granted', 'input granted', 'screen denied'])
  expect(await look('granted')).toEqual([])
  expect(await look(null)).toEqual([])
  // The silent helper emitted nothing but replaced the stored words with 'unknown'. All three
  // values therefore count as changes when it answers again.
  expect(await look('granted')).toEqual(['ax granted', 'input granted', 'screen denied'])
  expect(await look('denied')).toEqual(['ax denied'])
})

test('shares one helper check among concurrent callers, and repeats it when the answer is old', async () => {
  const { refreshPermissionState, nativePermCheck, run } = startFakeSystem()
  const both = [refreshPermissionState(), refreshPermissionState()]
  // Identity matters here: the second caller gets the very same promise, not another one with an
  // equal result.
  expect(both[0]).toBe(both[1])
  await Promise.all([...both, nativePermCheck()])
  expect(run).toHaveBeenCalledTimes(1)
  // One millisecond before the limit the answer is still used; at exactly CACHE_TTL_MS it is too
  // old and the helper runs again.
  vi.advanceTimersByTime(CACHE_TTL_MS - 1)
  await refreshPermissionState()
  expect(run).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1)
  await refreshPermissionState()
  expect(run).toHaveBeenCalledTimes(2)
  // Force drops the cached answer although it is brand new.
  await refreshPermissionState(true)
  expect(run).toHaveBeenCalledTimes(3)
})

test('a forced refresh does not take the answer of a check that began before it', async () => {
  const { refreshPermissionState, run } = startFakeSystem()
  const answered = Promise.withResolvers<{ code: number; stdout: string; stderr: string }>()
  const answer = (ax: string) => ({ code: 0, stdout: JSON.stringify({ ok: true, ax }), stderr: '' })
  // Only the first run waits for the test; later ones answer 'granted' at once.
  run.mockImplementationOnce(() => answered.promise).mockImplementation(async () => answer('granted'))
  // The first call starts a check and the two forced ones arrive while it runs. They must share a
  // single follow-up, which makes two runs in all instead of three.
  const [before, ...after] = [false, true, true].map(refreshPermissionState)
  answered.resolve(answer('denied'))
  expect(await before).toMatchObject({ accessibility: 'denied' })
  expect(await Promise.all(after)).toMatchObject(Array(2).fill({ accessibility: 'granted' }))
  expect(run).toHaveBeenCalledTimes(2)
})

test('a check that began before a change is not kept after it', async () => {
  const { computer, nativePermCheck, invalidatePermCache, run } = startFakeSystem()
  const slow = Promise.withResolvers<never>()
  // The first check stays open across the invalidation, so it ends after the newer one has been
  // cached.
  run.mockImplementationOnce(() => slow.promise)
  const before = nativePermCheck()
  computer.native = { mic: 'granted', screen: 'denied', ax: 'granted', input: 'granted' }
  invalidatePermCache()
  const after = await nativePermCheck()
  slow.reject(new Error('ended'))
  // The elements are awaited in order. The old check has therefore failed, giving null, before the
  // last read shows that it did not replace the cached 'denied'.
  expect([await before, after?.screen, (await nativePermCheck())?.screen]).toEqual([null, 'denied', 'denied'])
})

test('lists each missing permission with its current wording', async () => {
  const { computer, buildMissingList, refreshPermissionState, noteScreenCaptureFailure } = startFakeSystem()
  const rows = () => buildMissingList(['mic', 'ax', 'screen']).map(({ id, action }) => `${id} ${action}`)
  computer.native = null
  computer.own = { microphone: 'not-determined', screen: 'not-determined', accessibility: true }
  // Screen is 'not-determined' as well, but it is left out until the helper has been asked. The
  // microphone needs no helper and is listed at once.
  expect(rows()).toEqual(['mic prompt'])
  await refreshPermissionState()
  computer.own.microphone = 'denied'
  // Rows come as screen, ax, mic, whatever order the scope has. The helper was asked and gave
  // nothing, so its unreadable permissions now count as missing.
  expect(rows()).toEqual(['screen settings', 'ax settings', 'mic settings'])
  expect(buildMissingList(['ax']).map(({ id }) => id)).toEqual(['ax'])

  computer.native = { screen: 'granted', ax: 'granted', input: 'granted' }
  await refreshPermissionState(true)
  noteScreenCaptureFailure({ transient: true })
  // The helper reports screen as granted, yet the failure lists it with its own text. The denied
  // microphone is absent because the default scope leaves it out.
  expect(buildMissingList()).toEqual([
    {
      id: 'screen',
      name: 'Screen Recording',
      why: 'macOS screen capture stopped responding. Jarn will keep retrying. If this does not clear, choose Recheck.',
      action: 'settings',
    },
  ])
})

test('keeps a capture failure until capture works again and no newer one failed', async () => {
  const {
    computer,
    getPermissionState,
    refreshPermissionState,
    recheckScreenCapture,
    noteScreenCaptureFailure,
  } = startFakeSystem()
  const error = () => getPermissionState().screenCaptureError
  await refreshPermissionState()
  noteScreenCaptureFailure()
  expect(getPermissionState().screenRecording).toBe('unknown')

  const sources = Promise.withResolvers<{ displayId: number; image: Uint8Array<ArrayBuffer> }[]>()
  const { screens } = computer
  computer.screens = () => sources.promise
  const check = recheckScreenCapture()
  // This failure arrives while the check is waiting. The check then finds screens, but its success
  // is older news and must not clear the error.
  noteScreenCaptureFailure()
  sources.resolve(await screens())
  await check
  expect(error()).toBeDefined()

  computer.screens = screens
  await recheckScreenCapture()
  expect(error()).toBeUndefined()
  // An empty list of screens counts as a failed capture even though nothing was thrown.
  computer.screens = async () => []
  await recheckScreenCapture()
  expect(error()).toMatch('stopped responding')
})

test('rate-limits recovery from a failed capture, and tries only when capture is granted', async () => {
  const { computer, recoverTransientCaptureFailure, noteScreenCaptureFailure } = startFakeSystem()
  expect(await recoverTransientCaptureFailure('denied')).toBe(true)
  noteScreenCaptureFailure({ transient: true })
  // A call that ends here does not start the pause between attempts, so the next one may try at
  // once.
  expect(await recoverTransientCaptureFailure('denied')).toBe(false)

  const { screens } = computer
  computer.screens = never
  const first = recoverTransientCaptureFailure('granted')
  // Gives the first attempt time to reach its capture check, which a second caller may join in
  // spite of the pause.
  await vi.advanceTimersByTimeAsync(1)
  const joined = recoverTransientCaptureFailure('granted')
  await vi.advanceTimersByTimeAsync(PERMISSION_REFRESH_TIMEOUT_MS)
  expect([await first, await joined]).toEqual([false, false])

  computer.screens = screens
  // Screens work again, but the last attempt began about 6,500 ms ago, less than the required
  // 10,000, so capture is not even tested.
  expect(await recoverTransientCaptureFailure('granted')).toBe(false)
  await vi.advanceTimersByTimeAsync(CAPTURE_RECOVERY_MIN_INTERVAL_MS)
  expect(await recoverTransientCaptureFailure('granted')).toBe(true)
})

test('never reports a screen request as denied, and shares its answer among callers', async () => {
  const { computer, requestScreenPermission } = startFakeSystem()
  const { screens } = computer
  computer.screens = never
  const first = requestScreenPermission()
  expect(requestScreenPermission()).toBe(first)
  await vi.advanceTimersByTimeAsync(3000)
  // A request without an answer settles within 3000 ms as 'unknown', since silence does not prove
  // a refusal.
  expect(await first).toEqual({ status: 'unknown', via: 'capture' })
  computer.screens = screens
  expect(await requestScreenPermission()).toEqual({ status: 'granted', via: 'capture' })
  computer.screens = () => Promise.reject(new Error('refused'))
  expect(await requestScreenPermission()).toEqual({ status: 'unknown', via: 'capture' })
  expect(await startFakeSystem({ system: 'win32' }).requestScreenPermission()).toEqual({
    status: 'granted',
    via: 'already',
  })
})
