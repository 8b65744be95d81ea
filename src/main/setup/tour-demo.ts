import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import type { SetupCharacter } from './character.ts'

/** The tour takes about a minute. */
const TOUR_DEMO_MAX_MS = 5 * 60_000

interface TourDemoDeps {
  getIslandWindow(): AppWindow | null
  character: Pick<SetupCharacter, 'setVisible' | 'follow'>
}

/**
 * Returns the function that switches the island to its sample records and hides the character meanwhile. It ends by
 * itself, so that a stage that has hung can't keep the user from their own records.
 */
export function createTourDemo({ getIslandWindow, character }: TourDemoDeps) {
  let isOn = false
  let limit: NodeJS.Timeout | undefined
  return function setTourDemo(on: boolean): void {
    clearTimeout(limit)
    if (on) limit = setTimeout(setTourDemo, TOUR_DEMO_MAX_MS, false).unref()
    emitDomainEvent(getIslandWindow(), IPC_DOMAIN.island, 'island:tourDemo', on)
    if (on) character.setVisible(false)
    else if (isOn) {
      emitDomainEvent(getIslandWindow(), IPC_DOMAIN.island, 'island:tour', null)
      character.follow()
    }
    isOn = on
  }
}
