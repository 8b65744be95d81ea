/*
 * Turns the Mac's power calls and lock changes into events, and answers questions from the
 * mirrored state.
 */
import type { Power, PowerEvents } from '../power.ts'
import { createEvents } from './events.ts'
import type { Mac } from './mac.ts'

export function createPower(mac: Mac): Power {
  const events = createEvents<PowerEvents>()
  mac.answer({ power: ({ event }) => events.emit(event) })
  mac.onChange(({ locked }) => {
    if (locked !== undefined) events.emit(locked ? 'lock-screen' : 'unlock-screen')
  })
  return {
    // 2,900 ms without input count as 2 seconds; a time ahead of this clock gives 0.
    idleSeconds: () => Math.max(0, Math.floor((Date.now() - mac.state.lastInputAt) / 1000)),
    isLocked: () => mac.state.locked,
    on: events.on,
  }
}
