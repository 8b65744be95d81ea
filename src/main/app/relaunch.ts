/*
 * Closes Jarn and opens it again by a path of its own: it waits for unfinished work, then records
 * the ending, runs the relaunch clean-up, asks for the new instance and exits.
 */
import type { Application } from '../../platform/application.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'

interface RelaunchDeps {
  application: Pick<Application, 'relaunch' | 'exit'>
  shutdown: Pick<Shutdown, 'markProcessGoneShuttingDown'>
  markers: Pick<ExitMarkers, 'closeExitMarker'>
  finish(): Promise<void>
  runCleanUp(phase: 'relaunch'): void
}

/** Returns the function that quits and reopens Jarn, without the quit events. */
export function createRelaunch(deps: RelaunchDeps) {
  let isLeaving = false

  async function relaunch(why: string): Promise<void> {
    console.log(`[jarn-desktop] QUIT & REOPEN (${why})`)
    await deps.finish()
    runSteps(
      'quit and reopen',
      deps.shutdown.markProcessGoneShuttingDown,
      () => deps.markers.closeExitMarker('relaunch'),
      () => deps.runCleanUp('relaunch'),
      deps.application.relaunch,
    )
    // Comes last, because nothing after it would run.
    deps.application.exit(0)
  }

  return function relaunchJarn(why: string): void {
    if (isLeaving) return
    // Set before the first await, so a second request during the wait is ignored.
    isLeaving = true
    void relaunch(why)
  }
}
