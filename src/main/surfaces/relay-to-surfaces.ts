import type { AppWindow } from '../../platform/windows.ts'
import { type ArgumentsOf, type BackgroundEvents, IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { emitToWindows } from '../ipc/domain-events.ts'
import { frameAlive } from '../ipc/page-send.ts'
import { unlessDestroyed } from './unless-destroyed.ts'

interface RelayDeps {
  getCharacterWindow(): AppWindow | null
  getIslandWindow(): AppWindow | null
}

/** Returns a function that sends an event to the character's and the island's pages, and whether one received it. */
export function createRelayToSurfaces({ getCharacterWindow, getIslandWindow }: RelayDeps) {
  return function relayToSurfaces<Ev extends keyof BackgroundEvents>(
    ev: Ev,
    ...args: ArgumentsOf<BackgroundEvents[Ev]>
  ): boolean {
    const listening = [getCharacterWindow(), getIslandWindow()]
      .flatMap((window) => unlessDestroyed(window) ?? [])
      .filter(({ page }) => frameAlive(page))
    return emitToWindows(listening, IPC_DOMAIN.background, ev, ...args) > 0
  }
}
