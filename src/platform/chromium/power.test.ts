/*
 * Drives the power part with state changes from a fake Mac.
 */
import { expect, it } from 'vitest'
import { joinFakeMac } from './mac.testing.ts'
import { createPower } from './power.ts'

it('reports a lock that began before any listener, and emits the unlock', async () => {
  const { fake, mac } = await joinFakeMac()
  await fake.host().call('stateChanged', { locked: true })
  const power = createPower(mac)
  expect(power.isLocked()).toBe(true)
  const told: boolean[] = []
  // Reads the state inside the listener, to prove that the mirror changes before the event is
  // emitted.
  power.on('unlock-screen', () => told.push(power.isLocked()))
  await fake.host().call('stateChanged', { locked: false })
  expect(told).toEqual([false])
})
