import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { QuitPath } from './exit-markers.ts'

/** The system kills processes during sleep, and some of these deaths are noticed only after waking. */
export const AFTER_SLEEP_WINDOW_MS = 60_000

interface ShutdownDeps {
  platform: Pick<Platform, 'application' | 'power' | 'updates'>
  now?(): number
}

export type Shutdown = ReturnType<typeof createShutdown>

/** Tracks whether Jarn is shutting down, and why. Checked before creating a window or reporting a process's death. */
export function createShutdown({ platform: { application, power, updates }, now = Date.now }: ShutdownDeps) {
  let quitting = false
  let installingUpdate = false
  let quitPath: QuitPath | undefined
  let asleep = false
  let wokeAt = Number.NEGATIVE_INFINITY
  const calledOffHooks: (() => void)[] = []

  const isAppShuttingDown = () => quitting || installingUpdate

  /** Only the first call counts: later events, such as the last window closing, did not cause the quit. */
  function noteQuitPath(path: QuitPath): void {
    quitPath ??= path
  }
  function markProcessGoneShuttingDown(): void {
    quitting = true
  }
  function markProcessGoneInstallingUpdate(): void {
    installingUpdate = true
    noteQuitPath('update_install')
  }

  return {
    isAppShuttingDown,
    noteQuitPath,
    notedQuitPath: (): QuitPath => quitPath ?? 'other',
    markProcessGoneShuttingDown,
    markProcessGoneInstallingUpdate,

    /** Subscribes to the quit and sleep events. Call it before any other quit listener is added. */
    watchShutdownAndSleep(): void {
      runSteps(
        'watching for the end',
        () => application.on('before-quit', markProcessGoneShuttingDown),
        () => application.on('will-quit', markProcessGoneShuttingDown),
        () => updates.on('quitting-to-install', markProcessGoneInstallingUpdate),
        async () => {
          await application.whenReady()
          power.on('suspend', () => {
            asleep = true
          })
          power.on('resume', () => {
            asleep = false
            wokeAt = now()
          })
        },
      )
    },

    /** Registers a hook that runs when a failed update install cancels the shutdown. */
    onShutdownCalledOff(hook: () => void): void {
      calledOffHooks.push(hook)
    },

    /** Call when installing an update failed. Returns true when the shutdown was cancelled. */
    updateInstallFailedAppStaysUp(): boolean {
      if (!installingUpdate) return false
      installingUpdate = false
      if (quitting) return false
      quitPath = undefined
      console.warn(
        '[jarn-desktop] the update install failed and the app is still running: windows may be created again',
      )
      for (const hook of [...calledOffHooks]) {
        try {
          hook()
        } catch (error) {
          console.error('[jarn-desktop] a shutdown-called-off hook failed:', error)
        }
      }
      return true
    },

    /** A window created now would block the quit. */
    destroyWindowCreatedDuringShutdown(
      window: Pick<AppWindow, 'isDestroyed' | 'destroy'>,
      defer: (run: () => void) => unknown = setImmediate,
    ): boolean {
      if (!isAppShuttingDown()) return false
      console.warn(
        '[jarn-desktop] a window was created while the app is quitting: destroying it so the quit can finish',
      )
      defer(() =>
        runSteps('destroying a window', () => {
          if (!window.isDestroyed()) window.destroy()
        }),
      )
      return true
    },

    /** Classifies the death of one of Jarn's own processes. */
    processGoneDisposition(reason: string, at = now()): 'ignore' | 'after_sleep' | 'report' {
      if (isAppShuttingDown()) return 'ignore'
      const fromSleep = reason === 'killed' && (asleep || at - wokeAt <= AFTER_SLEEP_WINDOW_MS)
      return fromSleep ? 'after_sleep' : 'report'
    },
  }
}
