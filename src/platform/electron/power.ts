import { powerMonitor } from 'electron'
import type { Power } from '../power.ts'
import { listen } from './listen.ts'

/** Tells idle from active; a locked screen is neither. */
const IDLE_AFTER_SECONDS = 60

export function createPower(): Power {
  return {
    idleSeconds: () => powerMonitor.getSystemIdleTime(),
    isLocked: () => powerMonitor.getSystemIdleState(IDLE_AFTER_SECONDS) === 'locked',
    on: (event, listener) => listen(powerMonitor, event, () => listener()),
  }
}
