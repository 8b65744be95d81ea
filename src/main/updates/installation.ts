/*
 * Carries out the restart into a downloaded update and keeps the records around it. installNow
 * refuses a version that has not passed its check, and otherwise calls quitAndInstall, noting the
 * attempt in the ledger and the exit marker. When the call throws, stayUp reopens the marker and
 * tells the shutdown part that the application goes on running.
 */
import type { Platform } from '../../platform/platform.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import type { Ledger } from './ledger.ts'
import type { UpdateStatus } from './status.ts'

export interface InstallationDeps {
  platform: Pick<Platform, 'updates'> & { os: Pick<Platform['os'], 'name'> }
  status: UpdateStatus
  ledger: Ledger
  markers: Pick<ExitMarkers, 'closeExitMarker' | 'reopenExitMarker'>
  shutdown: Pick<Shutdown, 'updateInstallFailedAppStaysUp'>
  /** Whether the download of this version passed its check. */
  isChecked(version: string | undefined): boolean
}

/** Restarts into a downloaded update, or keeps running when that fails. */
export function createInstallation({
  platform,
  status,
  ledger,
  markers,
  shutdown,
  isChecked,
}: InstallationDeps) {
  const { os, updates } = platform

  /** A later crash must not be recorded as the announced exit. */
  function stayUp(): void {
    markers.reopenExitMarker()
    shutdown.updateInstallFailedAppStaysUp()
  }

  function noteInstall(): void {
    ledger.saveLedger({ attemptedVersion: status.state.version })
    markers.closeExitMarker('update_install')
  }

  return {
    stayUp,

    installNow(why: string): { ok: boolean } {
      const { version } = status.state
      const name = version ?? 'the update'
      // Cleared before anything can fail. A flag left standing would let a later gate tick start
      // the same install again.
      status.setState({ installQueued: undefined })
      if (!isChecked(version)) {
        console.warn(`[updater] not restarting into ${name}: its bundle has not passed the version check`)
        status.setState({ phase: 'error', failure: 'install', percent: undefined })
        return { ok: false }
      }
      console.log(`[updater] restarting into ${name} (${why})`)
      let failed = false
      // Catches a failure that is emitted as an event during the call rather than thrown. The
      // finally block removes the listener on both paths.
      const stopListening = updates.on('error', () => {
        failed = true
      })
      try {
        // Windows reports at once whether the installer started. macOS may terminate Jarn during the call.
        if (os.name !== 'win32') noteInstall()
        updates.quitAndInstall()
      } catch (error) {
        console.warn('[updater] the update could not be installed:', error)
        stayUp()
        status.setState({ phase: 'error', failure: 'install', percent: undefined })
        return { ok: false }
      } finally {
        stopListening()
      }
      if (failed) {
        console.warn('[updater] the installer did not start; staying up')
        return { ok: false }
      }
      // Reached only when the call neither threw nor reported an error, so a failed start on
      // Windows records no attempted version and leaves the exit marker alone.
      if (os.name === 'win32') noteInstall()
      return { ok: true }
    },
  }
}
