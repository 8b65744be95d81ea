import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { TourTarget } from '../../../shared/setup/tour.ts'
import { pause } from '../../../shared/util/pause.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import type { Island } from '../../surfaces/island/island.ts'
import { type ConnectionsStopDeps, createConnectionsStop } from './connections-stop.ts'

/** How long the island takes to open the page behind a control. */
export const TOUR_REVEAL_SETTLE_MS = 600

const isShownJs = (target: TourTarget) =>
  `Boolean(document.querySelector('[data-tour="${target}"]')?.getClientRects().length)`

export interface TourDeps extends ConnectionsStopDeps {
  getIslandWindow(): AppWindow | null
  showIsland: Island['showIsland']
}

export type Tour = ReturnType<typeof createTour>

/** Points out the island's controls. */
export function createTour(deps: TourDeps) {
  const connections = createConnectionsStop(deps)

  async function isOnScreen(target: TourTarget): Promise<boolean> {
    const island = deps.getIslandWindow()
    return (await island?.page.run(isShownJs(target)).catch(() => false)) === true
  }

  return {
    /** Marks a control and opens what is behind it. Returns whether it is on screen. Null ends the tour. */
    async tourTo(target: TourTarget | null): Promise<boolean> {
      if (target !== 'connections') connections.leave()
      deps.showIsland({ reason: 'tour', force: 'onboarding' })
      const island = deps.getIslandWindow()
      emitDomainEvent(island, IPC_DOMAIN.island, 'island:tour', target)
      if (!island || !target) return false
      await pause(TOUR_REVEAL_SETTLE_MS)
      if (target === 'connections') connections.enter()
      const isShown = await isOnScreen(target)
      if (!isShown)
        console.warn(`[jarn-desktop] tour: no control on the notch for target "${target}", skipping the stop`)
      return isShown
    },
  }
}
