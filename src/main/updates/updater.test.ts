/*
 * Drives the updater through whole launches with a fake update client, while the ledger, the
 * status and the files on disk are real. Each test calls launch, plays the client's events through
 * helpers such as offer, fail and finishDownload, and then looks at the shared status, the calls
 * the client received and the tracked events. Launches that share a store act as successive runs
 * of the application, because the ledger is all that passes between them. Tests about days or
 * delays replace the clock.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { createEvents } from '../../platform/chromium/events.ts'
import type { SystemName } from '../../platform/operating-system.ts'
import type { UpdateClient, UpdateEvents, UpdateRelease } from '../../platform/update-client.ts'
import { fakeApplication } from '../lifecycle/application.testing.ts'
import { reportError } from '../logging/error-reports.ts'
import { track } from '../telemetry/analytics/track.ts'
import { openLedger } from './ledger.ts'
import { MAX_DOWNLOAD_FAILURES_PER_DAY } from './refused-downloads.ts'
import { NOT_APPLIED_LAUNCHES } from './staged-update.ts'
import { createUpdateStatus } from './status.ts'
import { createUpdater, DOWNLOAD_STALL_MS, RETRY_DELAYS } from './updater.ts'
import { bundleOf, installerOf } from './updates.testing.ts'

// Vitest moves these calls above the imports, so the updater and the modules it uses get the fakes
// as well.
vi.mock('../telemetry/analytics/track.ts', () => ({ track: vi.fn() }))
vi.mock('../logging/error-reports.ts', () => ({ reportError: vi.fn() }))

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
// The fakes from vi.mock live as long as the module, so their calls must be cleared here;
// otherwise a test that expects a single report would also count those of earlier tests.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.clearAllMocks()
})

/**
 * Both lines matter on Windows: without a publisher name, automatic installation is not allowed
 * there.
 */
const FEED = 'url: https://updates.example/jarn\npublisherName: Example Corp'

interface Launch {
  system?: SystemName
  version?: string
  /** What "app-update.yml" says; null for a build without one. */
  feed?: string | null
  executable?: string
  /** What earlier launches stored. */
  store?: Map<string, unknown>
}

/**
 * Starts one run of the application. The default store is a new Map for each call, so launches are
 * independent unless a test passes the store of an earlier one.
 */
function launch({
  system = 'darwin',
  version = '1.3.9',
  feed = FEED,
  executable = '/Jarn',
  store = new Map(),
}: Launch = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-updater-'))
  if (feed !== null) writeFileSync(join(folder, 'app-update.yml'), feed)
  const events = createEvents<UpdateEvents>()
  // Keeps the check that the updater registers through verifyInstaller, so that a test can call it
  // with a path of its choice, as the client would before it accepts an installer.
  let judge: Parameters<UpdateClient['verifyInstaller']>[0] = async () => null
  const client = {
    autoDownload: true,
    autoInstallOnQuit: true,
    check: vi.fn(async () => {}),
    download: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
    armInstallOnQuit: vi.fn(),
    // The tests judge one path inside this folder and one outside it, and expect different reasons
    // for the refusal.
    downloadFolder: () => 'C:\\updates',
    verifyInstaller: (check: typeof judge) => {
      judge = check
    },
    ...events,
  } satisfies UpdateClient
  const paths = { resources: folder, executable } as never
  const { application, emit } = fakeApplication({ version, paths })
  const status = createUpdateStatus(() => {})
  const showBanner = vi.fn()
  const markers = { closeExitMarker: vi.fn(), reopenExitMarker: vi.fn() }
  // Every command run this way ends with code 1 and no output, so a check that depends on one
  // cannot complete.
  const run = vi.fn(async () => ({ code: 1, stdout: '', stderr: '' }))
  const updater = createUpdater({
    platform: { application, updates: client, os: { name: system, spawn: spawn as never, run } },
    manualDownloadUrl: 'https://jarn.example/download',
    status,
    ledger: openLedger({
      get: (key) => store.get(key),
      set: (key, value) => {
        // The clone separates the stored record from the ledger's object in memory, so the next
        // launch sees only what was really saved.
        store.set(key, structuredClone(value))
        return { ok: true } as never
      },
    }),
    showBanner,
    markers,
    shutdown: { updateInstallFailedAppStaysUp: () => false },
  })
  // The updater starts before launch returns, so a test can read at once what the updater made of
  // the stored ledger.
  updater.start()

  return {
    client,
    status,
    showBanner,
    markers,
    store,
    updater,
    quit: () => emit('before-quit'),
    progress: (percent: number) => client.emit('download-progress', { percent }),
    judge: (path: string) => judge(['Example Corp'], path),
    fail: (message: string, code?: string) =>
      client.emit('error', Object.assign(new Error(message), { code })),
    offer: (release: string | UpdateRelease) =>
      client.emit('update-available', typeof release === 'string' ? { version: release } : release),
    /** Downloads a file that says it is of the version `inside`. */
    async finishDownload(release: UpdateRelease, inside = release.version!) {
      const downloadedFile = join(folder, 'download')
      const strings = { ProductVersion: inside }
      writeFileSync(downloadedFile, system === 'win32' ? installerOf({ strings }) : bundleOf(inside))
      // Each setState call creates a new state object, so a change of identity shows that the
      // verification has finished, even if it led to the same values. The helper returns at the
      // first such change.
      const before = status.state
      client.emit('update-downloaded', { ...release, downloadedFile })
      await soon.passes(() => expect(status.state).not.toBe(before))
    },
  }
}

const tracked = (event: string) => vi.mocked(track).mock.calls.filter(([name]) => name === event)

// Installing at quit stays off until the download has been verified, and can be turned off again
// after that.
test('installs a verified download on request, or at quit', async () => {
  const { client, status, updater, markers, finishDownload } = launch()
  await updater.check()
  expect([client.autoDownload, client.autoInstallOnQuit]).toEqual([true, false])
  await finishDownload({ version: '1.4.0' })
  expect(status.state).toMatchObject({ phase: 'downloaded', version: '1.4.0' })
  expect([status.bannerPending, client.autoInstallOnQuit]).toEqual([true, true])
  expect(client.armInstallOnQuit).toHaveBeenCalledOnce()
  expect(tracked('update_downloaded')).toEqual([
    ['update_downloaded', { from_version: '1.3.9', to_version: '1.4.0' }],
  ])

  // The expectation runs inside quitAndInstall and so proves the order: the exit marker must be
  // closed before the application is told to quit.
  client.quitAndInstall.mockImplementation(() => expect(markers.closeExitMarker).toHaveBeenCalledOnce())
  expect(updater.installNow('banner')).toEqual({ ok: true })
  expect(client.quitAndInstall).toHaveBeenCalledOnce()
  expect(markers.reopenExitMarker).not.toHaveBeenCalled()
  updater.disarmInstallOnQuit()
  expect(client.autoInstallOnQuit).toBe(false)
})

// The columns are the version inside the bundle, the word used for it in the log, and the version
// that is tracked. A bundle without a version gives null, so the log says "unreadable" and the
// event has no bundle_version.
test.each([
  ['1.4.0', '1.4.0', '1.4.0'],
  ['', 'unreadable', undefined],
])(
  'a bundle of version %j is never installed when the feed names another one',
  async (inside, said, read) => {
    const { client, status, updater, offer, finishDownload } = launch()
    offer('1.4.2')
    await finishDownload({ version: '1.4.2' }, inside)
    expect(status.state).toMatchObject({ phase: 'idle', version: undefined })
    expect(console.warn).toHaveBeenCalledWith(
      `[updater] refused the downloaded update: the feed named 1.4.2, the bundle is ${said} (running 1.3.9)`,
    )
    expect(tracked('update_refused')[0]![1]).toEqual({
      reason: 'bundle_version',
      to_version: '1.4.2',
      ...(read && { bundle_version: read }),
    })
    expect(client.autoInstallOnQuit).toBe(false)
    // The phase is forced to "downloaded" to show that the phase alone does not permit an
    // installation; the refused file must still be rejected.
    status.setState({ phase: 'downloaded', version: '1.4.2' })
    expect(updater.installNow('banner')).toEqual({ ok: false })
    expect(status.state).toMatchObject({ phase: 'error', failure: 'install' })
    expect(client.quitAndInstall).not.toHaveBeenCalled()
  },
)

test('an installation that fails leaves Jarn running, and its exit marker open', async () => {
  const { client, status, updater, markers, offer, fail, finishDownload } = launch()
  await finishDownload({ version: '1.4.0' })
  // There are two ways to fail: here the call itself throws, and further down it returns normally
  // and an error event follows. Both must reopen the exit marker, since the application keeps
  // running.
  client.quitAndInstall.mockImplementationOnce(() => {
    throw new Error('no updater')
  })
  expect(updater.installNow('banner')).toEqual({ ok: false })
  expect(status.state.failure).toBe('install')
  expect(markers.reopenExitMarker).toHaveBeenCalledOnce()

  status.setState({ phase: 'downloaded', failure: undefined })
  updater.installNow('banner')
  fail('the signature does not fit')
  expect(markers.reopenExitMarker).toHaveBeenCalledTimes(2)
  expect(status.state).toMatchObject({ phase: 'error', failure: 'apply', version: '1.4.0' })
  expect(tracked('update_apply_failed')).toHaveLength(1)
  // An error that follows the failed installation must not be reported a second time.
  fail('and another thing')
  expect(reportError).toHaveBeenCalledOnce()

  // Now only a newer version is fetched, unless the user retries this one.
  await updater.check()
  expect(client.autoDownload).toBe(false)
  offer('1.4.0')
  expect([client.download.mock.calls.length, status.state.failure]).toEqual([0, 'apply'])
  offer('1.4.1')
  expect([client.download.mock.calls.length, status.state.failure]).toEqual([1, undefined])
  client.emit('error', new Error('cut off'))
  await updater.tryAgain()
  expect(client.autoDownload).toBe(true)
})

// Runs the same failure for two versions in one launch. The marker has to be reopened once for
// each, so what was noted about the first failure must not hide the second.
test('also detects a newer update that fails to install', async () => {
  const { status, updater, markers, offer, fail, finishDownload } = launch()
  for (const version of ['1.4.0', '1.4.1']) {
    offer(version)
    await finishDownload({ version })
    updater.installNow('banner')
    fail('the signature does not fit')
    expect(status.state).toMatchObject({ phase: 'error', failure: 'apply', version })
  }
  expect(markers.reopenExitMarker).toHaveBeenCalledTimes(2)
})

test('starts no check while a download is being verified', async () => {
  const { client, updater, offer, finishDownload } = launch()
  offer('1.4.0')
  // The promise is deliberately not awaited yet: the event has been emitted, but the verification
  // is still running when the check is requested.
  const judged = finishDownload({ version: '1.4.0' }, '1.4.1')
  await updater.check()
  expect(client.check).not.toHaveBeenCalled()
  await judged
  await updater.check()
  expect(client.check).toHaveBeenCalledOnce()
})

const onWindows = { system: 'win32' } as const
/**
 * The version and the checksum together identify a file, so release('a') and release('b') are two
 * files of the same version.
 */
const release = (sha512: string, version = '1.4.0') => ({ version, files: [{ url: 'Jarn.exe', sha512 }] })

test('Windows does not fetch a refused file again, but another one of the same version', async () => {
  // Only the date is faked, since the refusals depend on the UTC day; real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2030, 0, 1, 12) })
  const first = launch(onWindows)
  first.offer(release('a'))
  expect(first.client.download).toHaveBeenCalledOnce()
  expect(await first.judge('C:\\elsewhere\\Jarn.exe')).toContain('not a plain installer')
  // This refusal is final and is stored without a day, so it still holds eight days later in the
  // second launch.
  first.fail('refused', 'ERR_UPDATER_INVALID_SIGNATURE')
  expect(first.status.state).toMatchObject({ phase: 'available', manual: true, version: '1.4.0' })
  expect(first.status.bannerPending).toBe(true)
  expect(tracked('update_download_refused')[0]![1]).toEqual({
    reason: 'ERR_UPDATER_INVALID_SIGNATURE',
    to_version: '1.4.0',
  })

  const second = launch({ ...onWindows, store: first.store })
  // The refusal on this day is transient and is stored with the day 2030-01-09. The same file is
  // therefore skipped for the rest of that day and fetched again on the 10th.
  vi.setSystemTime(Date.UTC(2030, 0, 9))
  second.offer(release('a'))
  expect([second.client.download.mock.calls.length, second.status.state.manual]).toEqual([0, true])
  second.offer(release('b'))
  expect([second.client.download.mock.calls.length, second.status.state.manual]).toEqual([1, undefined])

  // The verification could not run on this machine, and may work tomorrow.
  expect(await second.judge('C:\\updates\\Jarn.exe')).toContain('did not finish')
  second.fail('refused', 'ERR_UPDATER_INVALID_SIGNATURE')
  expect(vi.mocked(console.warn).mock.lastCall).toEqual([
    '[updater] the download of 1.4.0 was refused (ERR_UPDATER_INVALID_SIGNATURE, a local failure: tried again tomorrow); the banner opens https://jarn.example/download',
  ])
  second.offer(release('b'))
  expect(second.client.download).toHaveBeenCalledOnce()
  vi.setSystemTime(Date.UTC(2030, 0, 10))
  second.offer(release('b'))
  expect(second.client.download).toHaveBeenCalledTimes(2)
})

test('Windows fetches nothing more on a day with many refusals', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2030, 0, 1) })
  const { client, offer } = launch(onWindows)
  for (let count = 0; count < MAX_DOWNLOAD_FAILURES_PER_DAY; count++) {
    // The address on another host makes each of these files unacceptable before any download
    // starts. The differing checksums make them separate files, so each adds one to the count of
    // the day.
    offer({ version: '1.4.0', files: [{ url: 'https://elsewhere.example/Jarn.exe', sha512: `${count}` }] })
  }
  // This file would be fetched on any other day, but the limit of three has been reached. On the
  // next UTC day the stored count no longer applies.
  offer(release('a'))
  expect(client.download).not.toHaveBeenCalled()
  vi.setSystemTime(Date.UTC(2030, 0, 2))
  offer(release('a'))
  expect(client.download).toHaveBeenCalledOnce()
})

test('Windows checks the installer, and notes the restart once the installer runs', async () => {
  const { client, status, updater, markers, offer, finishDownload } = launch(onWindows)
  offer(release('a'))
  // The file names 1.4.1 while the feed announced 1.4.0, so it is refused after the download.
  await finishDownload(release('a'), '1.4.1')
  expect(status.state).toMatchObject({ phase: 'available', manual: true })
  expect(tracked('update_download_refused')[0]![1]).toMatchObject({ reason: 'installer_version' })

  offer(release('b'))
  await finishDownload(release('b'), '1.4.0.0')
  // The error arrives while quitAndInstall is still running, so installNow can already return a
  // failure. The marker has not been closed by then, unlike on macOS, where it is closed before
  // the call.
  client.quitAndInstall.mockImplementationOnce(() => client.emit('error', new Error('no rights')))
  expect(updater.installNow('banner')).toEqual({ ok: false })
  expect(markers.closeExitMarker).not.toHaveBeenCalled()
  status.setState({ phase: 'downloaded' })
  expect(updater.installNow('banner')).toEqual({ ok: true })
  expect(markers.closeExitMarker).toHaveBeenCalledExactlyOnceWith('update_install')
})

test('ignores a version check that finishes after a newer download began', async () => {
  const { client, status, offer, finishDownload } = launch(onWindows)
  // The check of this missing file is still pending when the next line offers 1.4.1, so its result
  // comes too late and must not change the state of the newer download.
  client.emit('update-downloaded', { version: '1.4.0', downloadedFile: '/no/such/file' })
  offer(release('b', '1.4.1'))
  await soon.passes(() =>
    expect(console.log).toHaveBeenCalledWith(
      '[updater] a version check for 1.4.0 finished after a newer download; ignored',
    ),
  )
  expect(status.state.version).toBe('1.4.1')
  await finishDownload(release('b', '1.4.1'))
  expect(status.state.phase).toBe('downloaded')
})

test('retries a failed check with increasing delays until Jarn quits', async () => {
  vi.useFakeTimers()
  const { client, status, updater, quit } = launch()
  client.check.mockRejectedValue(new Error('fetch failed'))
  await updater.check()
  expect(status.state.phase).toBe('error')
  const last = RETRY_DELAYS.at(-1)!
  // After the listed delays the last one repeats. Stopping one millisecond before each delay ends
  // shows that the retry comes neither early nor late.
  for (const delay of [...RETRY_DELAYS, last, last]) {
    const before = client.check.mock.calls.length
    await vi.advanceTimersByTimeAsync(delay - 1)
    expect(client.check).toHaveBeenCalledTimes(before)
    await vi.advanceTimersByTimeAsync(1)
    expect(client.check).toHaveBeenCalledTimes(before + 1)
  }
  // All the failures have the same message, which is logged only once in a run.
  expect(console.warn).toHaveBeenCalledOnce()
  quit()
  // A timer that is left after quitting would start another check.
  expect(vi.getTimerCount()).toBe(0)
})

test('does not interrupt a running download with a check', async () => {
  vi.useFakeTimers()
  const { client, status, updater, offer, progress } = launch()
  offer('1.4.0')
  // The progress event restarts the stall period one millisecond before it ends. A second period,
  // again short by one millisecond, still blocks the check; the last millisecond makes the
  // download count as stalled, and the check goes through.
  await vi.advanceTimersByTimeAsync(DOWNLOAD_STALL_MS - 1)
  progress(41.7)
  expect(status.state).toMatchObject({ phase: 'downloading', percent: 42 })
  await vi.advanceTimersByTimeAsync(DOWNLOAD_STALL_MS - 1)
  await updater.check()
  expect(client.check).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  await updater.check()
  expect(client.check).toHaveBeenCalledOnce()
})

// The local build lacks the configuration file as well, but its path is tested first and so gives
// the reason.
test.each<[string, Launch, string]>([
  ['a build without a feed', { feed: null }, 'no app-update.yml in this build (a local --dir build)'],
  [
    'a local build',
    { executable: '/jarn/dist/mac/Jarn.app/Jarn', feed: null },
    'local build (run from a dist folder)',
  ],
])('%s never checks, and says so once', async (_what, options, why) => {
  const { client, updater } = launch(options)
  await updater.check()
  await updater.check()
  expect(client.check).not.toHaveBeenCalled()
  expect(console.log).toHaveBeenCalledExactlyOnceWith(`[updater] ${why}; update checks are off`)
})

test('reports a long streak of transient network errors once', async () => {
  vi.useFakeTimers()
  const { client, updater, fail } = launch()
  // Emits one failure at the start of each hour, so four hours hold four failures that span three
  // hours.
  const failForHours = async (hours: number) => {
    for (let hour = 0; hour < hours; hour++) {
      fail('net::ERR_CONNECTION_RESET')
      await vi.advanceTimersByTimeAsync(60 * 60_000)
    }
  }
  client.check.mockRejectedValue(new Error('net::ERR_CONNECTION_RESET'))
  await failForHours(4)
  // The successful check ends the first streak at four failures. Without it, the next failure
  // would be the fifth and would be reported too early.
  client.check.mockResolvedValue()
  await updater.check()
  client.check.mockRejectedValue(new Error('net::ERR_CONNECTION_RESET'))
  await failForHours(4)
  expect(reportError).not.toHaveBeenCalled()
  // The first of these is the fifth failure since the success and comes 240 minutes after the
  // streak began. The three that follow add no second report.
  await failForHours(4)
  expect(reportError).toHaveBeenCalledExactlyOnceWith(expect.any(Error), {
    where: 'updater.error',
    data: expect.objectContaining({ transient: true, failures: 5, streakMin: 240 }),
  })
})

test('logs each message of the client once', () => {
  const { client } = launch()
  const newer = 'Update for version 1.3.9 is not available (latest version: 1.3.8, downgrade is disallowed).'
  for (let check = 0; check < 2; check++) client.emit('note', 'log', newer)
  expect(console.log).toHaveBeenCalledExactlyOnceWith(
    `[updater] ${newer} (running a newer build than the feed; nothing to do)`,
  )
})

test('does not poll an empty feed again', async () => {
  const { client, updater, status } = launch()
  const missing = Object.assign(new Error('no latest.yml'), { code: 'ERR_UPDATER_CHANNEL_FILE_NOT_FOUND' })
  // A feed without its channel file counts as empty and not as an error: the phase stays idle, and
  // the second check does not reach the client.
  client.check.mockRejectedValue(missing)
  await updater.check()
  await updater.check()
  expect([client.check.mock.calls.length, status.state.phase]).toEqual([1, 'idle'])
})

// The feed has an address but no publisher, so the update is only offered for a manual download,
// and neither the client nor the updater fetches it.
test('Windows without a publisher sends the user to the download page', async () => {
  const { client, status, updater, offer } = launch({ ...onWindows, feed: 'url: https://updates.example' })
  await updater.check()
  offer(release('a'))
  expect(status.state).toMatchObject({ phase: 'available', manual: true, version: '1.4.0' })
  expect([client.autoDownload, client.download.mock.calls.length]).toEqual([false, 0])
})

test('abandons an update that never takes effect, and notifies the user once', async () => {
  const store = new Map()
  // With a limit of two, the first launch finds nothing staged and the second counts one miss.
  // Downloading the same version again must keep that miss, or the limit would never be reached.
  for (let attempt = 0; attempt < NOT_APPLIED_LAUNCHES; attempt++) {
    const { updater, status, finishDownload } = launch({ store })
    expect(status.state.failure).toBeUndefined()
    await finishDownload({ version: '1.4.0' })
    // Quitting without accepting the update does not count as an attempt.
    expect(launch({ store }).status.state.failure).toBeUndefined()
    updater.installNow('banner')
  }
  expect(tracked('update_not_applied')).toHaveLength(NOT_APPLIED_LAUNCHES - 1)
  // This launch counts the second miss, gives the update up and requests the banner. The next one
  // still shows the failure, but without a banner.
  const told = launch({ store })
  expect(told.status.state).toMatchObject({ phase: 'error', failure: 'apply', version: '1.4.0' })
  expect(told.status.bannerPending).toBe(true)
  const later = launch({ store })
  expect([later.status.state.failure, later.status.bannerPending]).toEqual(['apply', false])
  // Running 1.4.0 clears the staged update from the ledger, so even a later launch of the old
  // version starts idle.
  expect(launch({ store, version: '1.4.0' }).status.state.phase).toBe('idle')
  expect(launch({ store }).status.state.phase).toBe('idle')
})

test('shows a required update at once, even after a dismissal', async () => {
  const { status, showBanner, store, offer, fail, finishDownload } = launch()
  offer({ version: '1.4.0', minimumVersion: '1.4.0' })
  fail('fetch failed')
  // The update is required, so a failed download leaves the phase "needed" instead of an ordinary
  // error.
  expect(status.state.phase).toBe('needed')
  status.dismissed = true
  // This release has no minimum version, yet the update stays required because of the earlier
  // offer.
  await finishDownload({ version: '1.4.0' })
  expect(status.state).toMatchObject({ phase: 'downloaded', required: true })
  expect(showBanner).toHaveBeenCalledOnce()
  // The whole ledger is stored under a single key.
  expect(store.size).toBe(1)
})

test.each([
  ['never fits its checksum', 'sha512 checksum mismatch', 'ERR_CHECKSUM_MISMATCH'],
  ['does not fit on the disk', 'ENOSPC: no space left on device, write', 'ENOSPC'],
  [
    'cannot be unpacked there',
    'The file can’t be saved because the volume “Macintosh HD” is out of space.',
    '',
  ],
])('downloads a file that %s only a few times a day', async (_, message, code) => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 1) })
  const { client, updater, offer, fail } = launch()
  let downloads = 0
  // The fake client downloads by itself while autoDownload is on, and each download fails at once.
  // The updater can therefore only stop the downloads by turning that flag off.
  client.check.mockImplementation(async () => {
    offer('1.4.0')
    if (!client.autoDownload) return
    downloads += 1
    fail(message, code)
  })
  await updater.check()
  // Many retries fall within these hours, but only the first three may download.
  await vi.advanceTimersByTimeAsync(20 * 60 * 60_000)
  expect(downloads).toBe(MAX_DOWNLOAD_FAILURES_PER_DAY)
})
