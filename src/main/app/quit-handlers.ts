/*
 * Ties the clean-up to the stages of a quit, and starts a quit itself when closed windows leave a
 * Windows user with nothing on the screen. A quit passes through before-quit, will-quit, quit and
 * the exit of the process, and each stage runs its own phase of clean-up. The stages share the
 * quit path kept by shutdown: whoever starts a quit notes it first, and the handlers read it for
 * the log, the marker and the analytics. Hooks for before-quit run in the order of their
 * registration.
 */
import type { Application } from '../../platform/application.ts'
import type { Platform } from '../../platform/platform.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { QuitPhase } from '../lifecycle/lifecycle.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import { describeProcessAge } from '../logging/log.ts'
import { openedAtLogin } from '../setup/opened-at-login.ts'
import { flushDurableFiles } from '../storage/durable-file.ts'
import { flushTraces } from '../telemetry/trace/store.ts'
import { armExitWatchdog } from './exit-watchdog.ts'

interface QuitHandlersDeps {
  platform: Pick<Platform, 'application' | 'os'>
  shutdown: Shutdown
  markers: Pick<ExitMarkers, 'noteExitState' | 'closeExitMarker' | 'closeMarkerOnSessionEnd'>
  track(event: string, properties: Record<string, unknown>): void
  finish(): Promise<void>
  /**
   * The finish phase is left out because it is asynchronous and has its own function; the phases
   * here run to their end within an event.
   */
  runCleanUp(phase: Exclude<QuitPhase, 'finish'>): void
}

/** Runs the hook when Jarn begins to quit, after those that were registered before it. */
export function onBeforeQuit(application: Pick<Application, 'on'>, name: string, hook: () => unknown): void {
  // runSteps keeps a hook that fails from stopping the hooks after it.
  application.on('before-quit', () => runSteps(`the quit hook "${name}"`, hook))
}

/** Runs the areas' clean-up in each phase of quitting, and records how the run ended. */
export function registerQuitHandlers(deps: QuitHandlersDeps): void {
  const { platform, shutdown, markers, runCleanUp } = deps
  const { application, os } = platform
  const onWindows = os.name === 'win32'
  application.beforeQuitting(deps.finish)

  onBeforeQuit(application, 'app-shutdown', () => {
    const path = shutdown.notedQuitPath()
    console.log(`[jarn-desktop] QUIT requested — ${describeProcessAge()} (${path})`)
    runSteps(
      'before-quit',
      () => markers.noteExitState('quit_requested'),
      () => runCleanUp('before-quit'),
      flushTraces,
    )
  })

  application.on('will-quit', () => {
    const path = shutdown.notedQuitPath()
    // The marker is closed first, so the clean ending is on record even if a later step goes
    // wrong.
    runSteps(
      'will-quit',
      () => markers.closeExitMarker(path),
      () => {
        if (onWindows) return
        // Node gives the uptime in seconds with a fraction: 12.3456 becomes 12346 ms.
        const session_length_ms = Math.round(process.uptime() * 1000)
        deps.track('app_closed', { session_length_ms, quit_path: path })
      },
      () => runCleanUp('will-quit'),
    )
  })

  // The watchdog is armed before the clean-up, so that it is already in place if an area hangs.
  application.on('quit', () =>
    runSteps(
      'quit',
      () => armExitWatchdog(os),
      () => runCleanUp('quit'),
    ),
  )

  // Node doesn't wait for asynchronous work in this event, so whatever is started here has to
  // finish synchronously.
  process.on('exit', () =>
    runSteps(
      'process-exit',
      () => runCleanUp('process-exit'),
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
    // Noted before quitting, because the handlers read the path as the quit goes on.
    shutdown.noteQuitPath('windows_closed')
    application.quit()
  })

  application.on('window-created', (window) => {
    shutdown.destroyWindowCreatedDuringShutdown(window)
    markers.closeMarkerOnSessionEnd(window, os.name)
  })
}

interface SetupCloseDeps {
  platform: Pick<Platform, 'application' | 'os' | 'windows' | 'loginItem'>
  shutdown: Shutdown
  setup: { isOnboardingOpen(): boolean; onboardingDone(): Promise<boolean> }
}

/** Windows has no menu bar from which a user who closed the unfinished setup could continue, so Jarn quits. */
export function quitWhenSetupCloses({ platform, shutdown, setup }: SetupCloseDeps): void {
  const { application, os, windows, loginItem } = platform

  async function maybeQuitAfterFirstRunClose(): Promise<void> {
    // A failed check never quits the application.
    if (os.name !== 'win32' || (await setup.onboardingDone().catch(() => true))) return
    // Asked after the await, since a quit may have begun or the setup may have opened another
    // window meanwhile.
    if (shutdown.isAppShuttingDown() || setup.isOnboardingOpen()) return
    // After a login Jarn works without the setup, so any other window may have closed.
    if (openedAtLogin(loginItem)) return
    if (windows.all().some((window) => window.isVisible())) return
    console.log(
      '[jarn-desktop] win32: first-run setup was closed and nothing is on screen — quitting rather than leaving a tray-only process',
    )
    shutdown.noteQuitPath('setup_closed')
    application.quit()
  }

  // Listens to each window created from now on, not just the setup's, so the function has to
  // decide from the state of the application whether to quit.
  application.on('window-created', (window) => window.on('closed', () => void maybeQuitAfterFirstRunClose()))
}
