/*
 * Gives back what a crew holds, once for each live crew. Timers, watches and the layout end first,
 * then browser windows and worker processes, then the leases, and the record is saved last.
 * Closing windows and stopping processes go through `tried`, which logs a failure and lets the
 * later steps run.
 */
import { messageOf } from '../../../shared/util/message-of.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import { type LiveCrew, shortId, workerTasks, writerLeaseOf } from '../record/live-crew.ts'
import { stopArtifactWatches } from '../schedule/artifact-watches.ts'
import type { Parking } from '../schedule/parking.ts'

interface TeardownDeps extends Pick<CrewManagerDeps, 'tasks' | 'leases' | 'browsers'> {
  parking: Parking
  persist(live: LiveCrew): void
}

/** Returns the function that gives back the screen and everything else that a crew has taken. Each step stands alone. */
export function createTeardown({ tasks, leases, browsers, parking, persist }: TeardownDeps) {
  async function tried(what: string, step: () => Promise<void> | undefined): Promise<void> {
    try {
      await step()
    } catch (error) {
      console.warn(`[jarn-crew] could not ${what}:`, messageOf(error))
    }
  }

  return async function teardown(live: LiveCrew): Promise<void> {
    if (live.isTornDown) return
    // Set before the first await, so a second call during the teardown returns at once. That call
    // does not wait for the first one to finish.
    live.isTornDown = true
    const { id } = live.record.run
    parking.clearTimer(live)
    stopArtifactWatches(live)
    await parking.endLayout(live, '')
    await parking.endWatch(live, '')
    await tried('close the crew browser windows', () => browsers?.closeCrew(id))
    await tried("stop the workers' processes", async () => {
      const count = await tasks.stopTaskProcesses(workerTasks(live))
      if (count === 0) return
      const processes = count === 1 ? '1 worker process' : `${count} worker processes`
      console.log(`[jarn-crew] ${shortId(live)} ended: stopped ${processes} still running`)
    })
    if (live.writer) leases.release(writerLeaseOf(id), live.writer)
    // Follows the attempt to stop the processes, so that leases are not handed on while that is
    // still under way.
    for (const taskId of workerTasks(live)) leases.releaseTask(taskId)
    persist(live)
  }
}
