/*
 * Wraps one run of the closing walkthrough so that it can be stopped from outside. Starting a run
 * ends the one before, subscribes to the island's updates and dismissals, and passes on an
 * isWanted check that turns false as soon as the run ends. Both a natural and an early end remove
 * the subscriptions.
 */
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { isUserTurn } from '../../../shared/island/user-turn.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import type { Island } from '../../surfaces/island/island.ts'
import { runClosingWalkthrough } from './walkthrough.ts'

type WalkthroughDeps = Parameters<typeof runClosingWalkthrough>[0] &
  Pick<Island, 'getIslandWindow' | 'onIslandUpdate' | 'onIslandDismissed'>

/** Runs the closing walkthrough until the user speaks, asks something or closes the island. */
export function createWalkthrough(deps: WalkthroughDeps) {
  let endLatest = () => {}

  return {
    endWalkthrough: () => endLatest(),

    async startWalkthrough(): Promise<void> {
      endLatest()
      let isWanted = true
      const finish = () => {
        isWanted = false
        for (const stop of stops) stop()
      }
      const end = () => {
        // An end that comes late or twice must not send another null, which could close a newer
        // tour.
        if (!isWanted) return
        finish()
        emitDomainEvent(deps.getIslandWindow(), IPC_DOMAIN.island, 'island:tour', null)
      }
      const stops = [
        deps.onIslandUpdate((patch) => {
          if (isUserTurn(patch)) end()
        }),
        deps.onIslandDismissed(end),
      ]
      endLatest = end
      await runClosingWalkthrough({ ...deps, isWanted: () => isWanted && deps.isWanted() })
      // Only unsubscribes: a run that got to its end sends no closing event from here.
      finish()
    },
  }
}
