import type { Application } from '../../platform/application.ts'
import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import { describeProcessAge } from '../logging/log.ts'
import { flushDurableFiles } from '../storage/durable-file.ts'
import { flushTraces } from '../telemetry/trace/store.ts'
import { armExitWatchdog } from './exit-watchdog.ts'

interface QuitHandlersDeps {
  platform: Pick<Platform, 'application' | 'os' | 'shortcuts' | 'windows'>
  shutdown: Shutdown
  markers: Pick<ExitMarkers, 'noteExitState' | 'closeExitMarker' | 'closeMarkerOnSessionEnd'>
  track(event: string, properties: Record<string, unknown>): void
  killAllHelperChildren(reason: string, options?: { hard: boolean }): unknown
  /** Ends the processes of all background tasks at once. */
  killTaskProcesses(reason: string): unknown
  removeDebugServerToken(): unknown
  stopDailyClipboardHistory(): unknown
  clearDailyClipboardHistory(): unknown
  stopPttMonitor(): unknown
  stopPttScouts(): unknown
  destroyAllOverlayWindows(): unknown
  getIslandWindow(): AppWindow | null
  isOnboardingOpen(): boolean
  /** Whether the user has been through the setup. */
  onboardingDone(): Promise<boolean>
}

/** Runs the hook when Jarn begins to quit, after those that were registered before it. */
export function onBeforeQuit(application: Pick<Application, 'on'>, name: string, hook: () => unknown): void {
  application.on('before-quit', () => runSteps(`the quit hook "${name}"`, hook))
}

/** Makes every way out a clean one. The neighbours' functions are called only when the time comes. */
export function registerQuitHandlers(deps: QuitHandlersDeps): void {
  const { platform, shutdown, markers } = deps
  const { application, os, shortcuts, windows } = platform
  const onWindows = os.name === 'win32'

  /** Windows has no menu bar from which a user who closed the setup could go on. */
  async function maybeQuitAfterFirstRunClose(): Promise<void> {
    // An answer that fails never ends the application.
    if (!onWindows || (await deps.onboardingDone().catch(() => true))) return
    if (shutdown.isAppShuttingDown() || deps.isOnboardingOpen()) return
    if (windows.all().some((window) => window.isVisible())) return
    console.log(
      '[jarn-desktop] win32: first-run setup was closed and nothing is on screen — quitting rather than leaving a tray-only process',
    )
    shutdown.noteQuitPath('setup_closed')
    application.quit()
  }

  onBeforeQuit(application, 'app-shutdown', () => {
    const path = shutdown.notedQuitPath()
    console.log(`[jarn-desktop] QUIT requested — ${describeProcessAge()} (${path})`)
    runSteps(
      'before-quit',
      () => markers.noteExitState('quit_requested'),
      () => deps.killAllHelperChildren('before-quit'),
      () => deps.killTaskProcesses('before-quit'),
      flushTraces,
    )
  })

  application.on('will-quit', () => {
    const path = shutdown.notedQuitPath()
    runSteps(
      'will-quit',
      () => markers.closeExitMarker(path),
      () => {
        if (onWindows) return
        const session_length_ms = Math.round(process.uptime() * 1000)
        deps.track('app_closed', { session_length_ms, quit_path: path })
      },
      deps.removeDebugServerToken,
      shortcuts.unregisterAll,
      deps.stopDailyClipboardHistory,
      deps.clearDailyClipboardHistory,
      deps.stopPttMonitor,
      deps.stopPttScouts,
      () => deps.killAllHelperChildren('will-quit'),
      () => deps.killTaskProcesses('will-quit'),
      deps.destroyAllOverlayWindows,
      () => deps.getIslandWindow()?.destroy(),
    )
  })

  application.on('quit', () => armExitWatchdog(os))

  process.on('exit', () =>
    runSteps(
      'process-exit',
      () => deps.killAllHelperChildren('process-exit', { hard: true }),
      () => deps.killTaskProcesses('process-exit'),
      // "Quit & Reopen" ends the process without the quit hooks.
      flushDurableFiles,
      flushTraces,
    ),
  )

  application.on('all-windows-closed', () => {
    if (!onWindows) {
      console.log('[jarn-desktop] all windows closed (macOS: the app stays running)')
      return
    }
    console.log('[jarn-desktop] all windows closed (Windows: quitting)')
    shutdown.noteQuitPath('windows_closed')
    application.quit()
  })

  application.on('window-created', (window) => {
    shutdown.destroyWindowCreatedDuringShutdown(window)
    markers.closeMarkerOnSessionEnd(window, os.name)
    window.on('closed', () => void maybeQuitAfterFirstRunClose())
  })
}
