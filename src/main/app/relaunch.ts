import type { Application } from '../../platform/application.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'

interface RelaunchDeps {
  application: Pick<Application, 'relaunch' | 'exit'>
  shutdown: Pick<Shutdown, 'markProcessGoneShuttingDown'>
  markers: Pick<ExitMarkers, 'closeExitMarker'>
  /** Tells the setup stage that its closing is no failure. */
  markStageQuitting(): void
  /** Ends the processes of all background tasks at once. */
  killTaskProcesses(reason: string): unknown
  disarmInstallOnQuit(): void
  /** Leaves to the next run what analytics has not sent yet. */
  closeAnalytics(): void
}

/** Gives the one way to quit and reopen Jarn. The process ends at once, without the quit events. */
export function createRelaunch(deps: RelaunchDeps) {
  return function relaunchJarn(why: string): void {
    console.log(`[jarn-desktop] QUIT & REOPEN (${why}): exiting now and relaunching`)
    runSteps(
      'quit and reopen',
      deps.markStageQuitting,
      deps.shutdown.markProcessGoneShuttingDown,
      () => deps.markers.closeExitMarker('relaunch'),
      () => deps.killTaskProcesses('relaunch'),
      deps.disarmInstallOnQuit,
      deps.closeAnalytics,
      deps.application.relaunch,
    )
    deps.application.exit(0)
  }
}
