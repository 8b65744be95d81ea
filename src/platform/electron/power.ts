import { powerMonitor } from 'electron'
import type { Power } from '../power.ts'
import { listen } from './listen.ts'

/** The threshold between active and idle. It does not affect the locked state. */
const IDLE_AFTER_SECONDS = 60

export function createPower(): Power {
  return {
    idleSeconds: () => powerMonitor.getSystemIdleTime(),
    isLocked: () => powerMonitor.getSystemIdleState(IDLE_AFTER_SECONDS) === 'locked',
    on: (event, listener) => listen(powerMonitor, event, () => listener()),
  }
}
