/*
 * Registers a lifecycle handler that rebuilds the trajectories of deleted asks from their logged
 * entries and has the world forget them, apart from those that the remaining asks took as well.
 */
import type { Lifecycle } from '../../../lifecycle/lifecycle.ts'
import type { World } from '../../../world/install.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { INDEX_ASKS } from '../../loop/action-log/ask-index.ts'
import { touchedBy } from '../../loop/touched/touched.ts'
import { trajectoryOf } from './trajectory.ts'

interface PathsDeps {
  lifecycle: Pick<Lifecycle, 'keep'>
  world: Pick<World, 'sync' | 'forgetPaths'>
  log: Pick<ActionLog, 'entries' | 'thread'>
}

/** Deletes the working paths of the asks that the user deletes. A path that another ask has taken too stays. */
export function keepWorkingPaths({ lifecycle, world, log }: PathsDeps): void {
  async function pathsOf(askIds: readonly string[]) {
    const logged = await Promise.all(askIds.map((id) => log.entries(id)))
    return logged.flatMap((entries) => trajectoryOf(entries, touchedBy(entries).apps ?? []) ?? [])
  }

  lifecycle.keep('workingPaths', {
    async asks(askIds) {
      await world.sync()
      // Without ids there is nothing to compare, so the log is not read.
      if (!askIds) return world.forgetPaths()
      const others = (await log.thread(INDEX_ASKS)).map(({ ask_id }) => ask_id)
      // A deleted ask may still be listed in the thread, and would otherwise protect its own
      // paths.
      const kept = others.filter((id) => !askIds.includes(id))
      world.forgetPaths({ of: await pathsOf(askIds), but: await pathsOf(kept) })
    },
  })
}
