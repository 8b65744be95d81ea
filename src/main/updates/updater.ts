import type { Platform } from '../../platform/platform.ts'
import type { UpdateRelease } from '../../platform/update-client.ts'
import type { UpdaterState } from '../../shared/ipc/updates.ts'
import { messageOf } from '../../shared/util/message-of.ts'
import { reportError } from '../logging/error-reports.ts'
import { isDiskFullError } from '../storage/disk-full.ts'
import { track } from '../telemetry/analytics/track.ts'
import { feedFileMissingError, isTransientNetworkError } from './feed-errors.ts'
import { updateFileRefusal } from './feed-files.ts'
import { createInstallation, type InstallationDeps } from './installation.ts'
import { checkInstallerSignature } from './installer-signature.ts'
import { checkDownloadedInstaller } from './installer-versions.ts'
import { checkDownloadedBundle } from './mac-bundle.ts'
import { TransientNetworkStreak } from './network-streak.ts'
import { createOnceLine } from './once-line.ts'
import {
  type DownloadKey,
  downloadFailuresToday,
  downloadKey,
  MAX_DOWNLOAD_FAILURES_PER_DAY,
  refusedNow,
  withFailure,
  withRefusal,
} from './refused-downloads.ts'
import { reconcileStagedUpdate } from './staged-update.ts'
import { autoInstallAllowed, whyNoFeed, windowsFeedUrl } from './update-configuration.ts'
import { isNewerVersion } from './versions.ts'

const MINUTE_MS = 60_000
/** After a failed check; the last one repeats. */
export const RETRY_DELAYS = [1, 5, 15, 60].map((minutes) => minutes * MINUTE_MS)
/** A download without progress for this long has stalled. */
export const DOWNLOAD_STALL_MS = 5 * MINUTE_MS

const INVALID_SIGNATURE = 'ERR_UPDATER_INVALID_SIGNATURE'
/** The client's error codes for an unacceptable file. */
const CHECKSUM_MISMATCH = 'ERR_CHECKSUM_MISMATCH'
const REFUSED_DOWNLOAD_CODES = [INVALID_SIGNATURE, CHECKSUM_MISMATCH]

export interface UpdaterDeps extends Omit<InstallationDeps, 'isChecked'> {
  platform: Pick<Platform, 'application' | 'updates'> & {
    os: Pick<Platform['os'], 'name' | 'run' | 'spawn'>
  }
  /** The page for those who have to update by hand. */
  manualDownloadUrl: string
  showBanner(): void
}

export type Updater = ReturnType<typeof createUpdater>

/** Finds, fetches and installs new versions. Nothing is installed that was not checked first. */
export function createUpdater(deps: UpdaterDeps) {
  const { status } = deps
  const { application, os, updates } = deps.platform
  const { readLedger, saveLedger } = deps.ledger
  const { version: running, packaged, paths } = application
  const { setState, requestBanner } = status
  const onWindows = os.name === 'win32'
  const versionChecked = os.name !== 'linux'
  const AUTO_INSTALL = autoInstallAllowed(os.name, paths)
  const winAuto = onWindows && AUTO_INSTALL
  const FEED_URL = windowsFeedUrl(paths.resources)
  const networkStreak = new TransientNetworkStreak()

  /** The only version that may be installed. */
  let verifiedVersion: string | undefined
  /** This version and older ones are not fetched again automatically. */
  let applyFailedVersion: string | undefined
  let applyErrorsMuted = false
  let feedGone = false
  let stopping = false
  let checking = false
  let pendingDownload: DownloadKey | undefined
  let lastSignatureTransient = false
  /** Incremented to invalidate running version checks. */
  let generation = 0
  /** Releases whose download was verified and then re-emitted by this module. */
  const reemitted = new WeakSet<UpdateRelease>()
  let retryTimer: NodeJS.Timeout | undefined
  let retryAttempt = 0
  let downloadActivityAt = 0
  const onceLine = createOnceLine()
  const { installNow, stayUp } = createInstallation({
    ...deps,
    isChecked: (version) => !versionChecked || (version !== undefined && version === verifiedVersion),
  })

  /** A required update stays required until it is downloaded. */
  function setUnlessNeeded(patch: Partial<UpdaterState>): void {
    if (status.state.phase !== 'needed') setState(patch)
  }

  function noUpdateFeed(): boolean {
    const why = whyNoFeed(paths)
    if (why) onceLine('log', `${why}; update checks are off`)
    return why !== undefined
  }

  function clearRetry(): void {
    clearTimeout(retryTimer)
    retryTimer = undefined
  }

  function scheduleRetry(): void {
    if (!packaged || stopping || retryTimer || status.state.phase === 'downloaded') return
    setUnlessNeeded({ phase: 'error', percent: undefined })
    const delay = RETRY_DELAYS[Math.min(retryAttempt, RETRY_DELAYS.length - 1)]
    retryAttempt += 1
    retryTimer = setTimeout(() => {
      retryTimer = undefined
      void check()
    }, delay).unref()
  }

  async function check(): Promise<void> {
    const isDownloading = Date.now() - downloadActivityAt < DOWNLOAD_STALL_MS
    if (!packaged || stopping || feedGone || isDownloading || checking) return
    if (status.state.phase === 'downloaded' || noUpdateFeed()) return
    clearRetry()
    checking = true
    setUnlessNeeded({ phase: 'checking' })
    try {
      const mayFetch = downloadFailuresToday(readLedger()) < MAX_DOWNLOAD_FAILURES_PER_DAY
      updates.autoDownload = mayFetch && !applyFailedVersion && AUTO_INSTALL && !onWindows
      await updates.check()
    } catch (error) {
      onceLine('warn', `check failed: ${messageOf(error)}`)
      if (feedFileMissingError(error as Error)) feedGone = true
      else scheduleRetry()
    }
    checking = false
    if (status.state.phase === 'checking') settle()
  }

  /** There is nothing to fetch. */
  function settle(): void {
    retryAttempt = 0
    networkStreak.succeed()
    if (status.state.failure) setUnlessNeeded({ phase: 'error' })
    else setUnlessNeeded({ phase: 'idle', version: undefined, manual: undefined })
  }

  function startDownload(): void {
    downloadActivityAt = Date.now()
    try {
      // Later failures arrive as the error event.
      updates.download().catch(() => {})
    } catch (error) {
      downloadActivityAt = 0
      console.warn('[updater] download failed to start:', messageOf(error))
    }
  }

  function onAvailable(release: UpdateRelease): void {
    const { version, minimumVersion } = release
    if (winAuto) {
      generation += 1
      verifiedVersion = undefined
      updates.autoInstallOnQuit = false
    }
    // What is older than this no longer works with Jarn's services.
    if (isNewerVersion(minimumVersion, running)) setState({ required: true })
    if (applyFailedVersion && !isNewerVersion(version, applyFailedVersion)) {
      console.log(
        `[updater] ${version ?? 'unknown'} is the version whose apply failed; not downloading it again`,
      )
      clearRetry()
      settle()
    } else if (!AUTO_INSTALL) offerManualDownload(version)
    else if (winAuto) winDownload(release, version)
    else {
      announce(version)
      if (applyFailedVersion) {
        console.log(`[updater] ${version} is newer than the failed ${applyFailedVersion}; downloading it`)
        startDownload()
      } else downloadActivityAt = Date.now()
    }
  }

  function announce(version: string | undefined, manual?: boolean): void {
    const phase = status.state.required ? 'needed' : 'available'
    setState({ phase, version, manual, failure: undefined, percent: undefined })
  }

  function offerManualDownload(version: string | undefined): void {
    announce(version, true)
    requestBanner()
  }

  function winDownload(release: UpdateRelease, version: string | undefined): void {
    const key = downloadKey(version, release)
    const isRefused = refusedNow(readLedger(), key)
    if (isRefused || downloadFailuresToday(readLedger()) >= MAX_DOWNLOAD_FAILURES_PER_DAY) {
      console.log(
        isRefused
          ? `[updater] ${version ?? 'unknown'} with this file is the download that was refused; not downloading it again`
          : `[updater] ${MAX_DOWNLOAD_FAILURES_PER_DAY} refused downloads today; no more downloads until tomorrow`,
      )
      clearRetry()
      offerManualDownload(version)
      return
    }
    const refusal = updateFileRefusal(release, FEED_URL)
    if (refusal) {
      markDownloadRefused(key, refusal)
      return
    }
    pendingDownload = key
    lastSignatureTransient = false
    announce(version)
    startDownload()
  }

  function markDownloadRefused(key: DownloadKey, reason: string, transient = false): void {
    clearRetry()
    verifiedVersion = undefined
    updates.autoInstallOnQuit = false
    saveLedger(withRefusal(readLedger(), key, transient))
    const why = transient ? `${reason}, a local failure: tried again tomorrow` : reason
    console.warn(
      `[updater] the download of ${key.version ?? 'the update'} was refused (${why}); the banner opens ${deps.manualDownloadUrl}`,
    )
    track('update_download_refused', { reason, to_version: key.version, ...(transient && { transient }) })
    offerManualDownload(key.version)
  }

  function checkVersion({ downloadedFile, version }: UpdateRelease) {
    if (!onWindows) return checkDownloadedBundle(os, downloadedFile, version, running)
    if (winAuto) return checkDownloadedInstaller(downloadedFile, version, running)
    return { ok: false, bundleVersion: null }
  }

  async function onDownloaded(release: UpdateRelease): Promise<void> {
    if (!versionChecked || reemitted.delete(release)) {
      acceptDownload(release.version)
      return
    }
    const { version } = release
    verifiedVersion = undefined
    updates.autoInstallOnQuit = false
    generation += 1
    const mine = generation
    // Verification counts as download activity: a check now would fetch the file again.
    downloadActivityAt = Date.now()
    const { ok, bundleVersion } = await checkVersion(release)
    if (mine !== generation) {
      console.log(
        `[updater] a version check for ${version ?? 'an earlier download'} finished after a newer download; ignored`,
      )
      return
    }
    downloadActivityAt = 0
    if (!ok || !version) {
      onceLine(
        'warn',
        `refused the downloaded update: the feed named ${version ?? 'no version'}, the ${onWindows ? 'installer' : 'bundle'} is ${bundleVersion ?? 'unreadable'} (running ${running})`,
      )
      track('update_refused', {
        reason: 'bundle_version',
        to_version: version,
        ...(bundleVersion && { bundle_version: bundleVersion }),
      })
      if (winAuto) markDownloadRefused(downloadKey(version, release), 'installer_version')
      else {
        saveLedger(withFailure(readLedger()))
        setUnlessNeeded({ phase: 'idle', version: undefined, failure: undefined })
      }
      return
    }
    verifiedVersion = version
    updates.autoInstallOnQuit = true
    try {
      updates.armInstallOnQuit()
    } catch (error) {
      console.warn('[updater] install on quit could not be armed:', messageOf(error))
    }
    reemitted.add(release)
    updates.emit('update-downloaded', release)
  }

  function acceptDownload(version: string | undefined): void {
    downloadActivityAt = 0
    networkStreak.succeed()
    retryAttempt = 0
    const needed = status.state.phase === 'needed' || status.state.required
    if (version !== undefined && !isNewerVersion(version, running)) {
      console.log(`[updater] ${version} is already installed (running ${running}); ignoring the download`)
      if (!needed) setState({ phase: 'idle', version: undefined, failure: undefined })
      return
    }
    const { staged, trackedVersion, dismissedVersion } = readLedger()
    if (version === undefined || trackedVersion !== version) {
      track('update_downloaded', { from_version: running, to_version: version })
    }
    if (version !== undefined) {
      const isSame = staged?.version === version && staged.from === running
      saveLedger({
        trackedVersion: version,
        staged: { version, from: running, misses: isSame ? staged.misses : 0 },
      })
    }
    // Errors from now on concern this version and must cancel its installation.
    applyErrorsMuted = false
    setState({ phase: 'downloaded', version, failure: undefined, manual: undefined, percent: undefined })
    if (needed) deps.showBanner()
    else if (!status.dismissed && (version === undefined || dismissedVersion !== version)) requestBanner()
  }

  function onProgress({ percent }: { percent: number }): void {
    downloadActivityAt = Date.now()
    const whole = Math.round(percent)
    if (whole === status.state.percent) return
    if (status.state.phase === 'needed') setState({ percent: whole })
    else setState({ phase: 'downloading', percent: whole })
  }

  function onError(error: Error & { code?: string }): void {
    onceLine('warn', `error: ${error.message}`)
    downloadActivityAt = 0
    if (feedFileMissingError(error)) {
      feedGone = true
      return
    }
    if (applyErrorsMuted) return
    const { phase, version } = status.state
    const report = (stage: string, figures: object = {}) =>
      reportError(error, {
        where: 'updater.error',
        data: {
          phase,
          stage,
          currentVersion: running,
          targetVersion: version ?? 'none',
          packaged,
          ...figures,
        },
      })

    if (phase === 'downloaded') {
      report('apply')
      applyFailedVersion = version ?? 'unknown'
      applyErrorsMuted = true
      track('update_apply_failed', { from_version: running, version, error: error.name || 'Error' })
      if (!stopping) stayUp()
      setState({ phase: 'error', failure: 'apply', percent: undefined })
      requestBanner()
      return
    }
    const { code } = error
    if (winAuto && code && REFUSED_DOWNLOAD_CODES.includes(code)) {
      report('download_refused')
      const transient = code === INVALID_SIGNATURE && lastSignatureTransient
      markDownloadRefused(pendingDownload ?? downloadKey(version), code, transient)
      return
    }
    // Another download would end the same way.
    if (code === CHECKSUM_MISMATCH || isDiskFullError(error)) saveLedger(withFailure(readLedger()))
    if (!isTransientNetworkError(error)) report('check_or_download')
    else {
      const streak = networkStreak.fail(Date.now())
      if (streak) {
        const { failures, streakMs } = streak
        const streakMin = Math.round(streakMs / MINUTE_MS)
        report('check_or_download', { transient: true, failures, streakMin })
      }
    }
    setUnlessNeeded({ phase: 'error', failure: undefined, percent: undefined })
    scheduleRetry()
  }

  /** Downloads an update that did not take effect again, at the user's request. */
  async function tryAgain(): Promise<void> {
    applyFailedVersion = undefined
    applyErrorsMuted = false
    setState({ phase: 'checking', failure: undefined })
    await check()
    // There may have been no check.
    if (!checking && status.state.phase === 'checking') settle()
  }

  return {
    check,
    installNow,
    tryAgain,

    /** Reconciles the previous run's state and subscribes to the client. A development build has no updates. */
    start(): void {
      const givenUp = reconcileStagedUpdate(deps.ledger, running)
      if (givenUp) {
        applyFailedVersion = givenUp.version
        setState({ phase: 'error', failure: 'apply', version: givenUp.version, percent: undefined })
        if (givenUp.isNews) requestBanner()
      }
      updates.autoInstallOnQuit = false
      updates.on('update-available', onAvailable)
      updates.on('update-downloaded', onDownloaded)
      updates.on('error', onError)
      updates.on('download-progress', onProgress)
      updates.on('note', onceLine)
      updates.verifyInstaller(async (publishers, path) => {
        const cacheDir = updates.downloadFolder()
        const { reason, transient } = await checkInstallerSignature(publishers, path, { os, cacheDir })
        lastSignatureTransient = transient
        return reason
      })
      application.on('before-quit', () => {
        stopping = true
        clearRetry()
      })
    },

    /** For a restart that must not install an update. */
    disarmInstallOnQuit(): void {
      if (packaged) updates.autoInstallOnQuit = false
    },
  }
}
