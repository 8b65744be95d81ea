import type { Application } from '../../platform/application.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'

interface RelaunchDeps {
  application: Pick<Application, 'relaunch' | 'exit'>
  shutdown: Pick<Shutdown, 'markProcessGoneShuttingDown'>
  markers: Pick<ExitMarkers, 'closeExitMarker'>
  runCleanUp(phase: 'relaunch'): void
}

/** Returns the function that quits and reopens Jarn. The process ends at once, without the quit events. */
export function createRelaunch(deps: RelaunchDeps) {
  return function relaunchJarn(why: string): void {
    console.log(`[jarn-desktop] QUIT & REOPEN (${why}): exiting now and relaunching`)
    runSteps(
      'quit and reopen',
      deps.shutdown.markProcessGoneShuttingDown,
      () => deps.markers.closeExitMarker('relaunch'),
      () => deps.runCleanUp('relaunch'),
      deps.application.relaunch,
    )
    deps.application.exit(0)
  }
}
