import type { MessageEvent } from '../../platform/messages.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { type ArgumentsOf, type BackgroundEvents, IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { emitToWindows } from '../ipc/domain-events.ts'
import { frameAlive } from '../ipc/page-send.ts'
import { unlessDestroyed } from './unless-destroyed.ts'

interface TaskSurfacesDeps {
  getCharacterWindow(): AppWindow | null
  getIslandWindow(): AppWindow | null
}

export type TaskSurfaces = ReturnType<typeof createTaskSurfaces>

/** The pages that may start and steer work: the character's and the island's. */
export function createTaskSurfaces({ getCharacterWindow, getIslandWindow }: TaskSurfacesDeps) {
  const surfaces = () =>
    [getCharacterWindow(), getIslandWindow()].flatMap((window) => unlessDestroyed(window) ?? [])

  return {
    /** Throws for a call from any other page, and for a call from this process without a sender. */
    requireTaskSurface(event: MessageEvent | null): void {
      const caller = event?.sender.id
      if (caller === undefined || !surfaces().some(({ page }) => page.id === caller)) {
        throw new Error('This page may not start or steer tasks.')
      }
    },

    /** Returns true when at least one of them received the event. */
    relayToSurfaces<Ev extends keyof BackgroundEvents>(
      ev: Ev,
      ...args: ArgumentsOf<BackgroundEvents[Ev]>
    ): boolean {
      const listening = surfaces().filter(({ page }) => frameAlive(page))
      return emitToWindows(listening, IPC_DOMAIN.background, ev, ...args) > 0
    },
  }
}
