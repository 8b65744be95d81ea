import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { QuitPath } from './exit-markers.ts'

/** The system ends processes while the machine sleeps, and some of these deaths are seen only after it woke up. */
export const AFTER_SLEEP_WINDOW_MS = 60_000

interface ShutdownDeps {
  platform: Pick<Platform, 'application' | 'power' | 'updates'>
  now?(): number
}

export type Shutdown = ReturnType<typeof createShutdown>

/** Whether Jarn is about to end, and why: asked before a window is made or the end of a process is reported. */
export function createShutdown({ platform: { application, power, updates }, now = Date.now }: ShutdownDeps) {
  let quitting = false
  let installingUpdate = false
  let quitPath: QuitPath | undefined
  let asleep = false
  let wokeAt = Number.NEGATIVE_INFINITY
  const calledOffHooks: (() => void)[] = []

  const isAppShuttingDown = () => quitting || installingUpdate

  /** The first one counts: what follows a quit from the menu, such as the last window's closing, did not cause it. */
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

    /** Keeps what the others here answer from; to be called before anyone else listens for the quit. */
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

    /** For what has to be put back when an update could not be installed and Jarn goes on. */
    onShutdownCalledOff(hook: () => void): void {
      calledOffHooks.push(hook)
    },

    /** To be called when the installation of an update failed; true when the shutdown was called off. */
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

    /** A window that comes up now would hold up the quit. */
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

    /** What the end of one of Jarn's own processes means. */
    processGoneDisposition(reason: string, at = now()): 'ignore' | 'after_sleep' | 'report' {
      if (isAppShuttingDown()) return 'ignore'
      const fromSleep = reason === 'killed' && (asleep || at - wokeAt <= AFTER_SLEEP_WINDOW_MS)
      return fromSleep ? 'after_sleep' : 'report'
    },
  }
}
