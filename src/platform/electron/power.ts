import { powerMonitor } from 'electron'
import type { Power } from '../power.ts'
import { listen } from './listen.ts'

export function createPower(): Power {
  return {
    idleSeconds: () => powerMonitor.getSystemIdleTime(),
    on: (event, listener) => listen(powerMonitor, event, () => listener()),
  }
}
