/*
 * Drives the gate with fake pages and a machine whose lid and display the test changes, and
 * compares the mute state of the pages after each step.
 */
import { expect, test } from 'vitest'
import { createLidAudioGate } from './lid-audio-gate.ts'

function fakePage(muted = false) {
  return {
    isDestroyed: () => false,
    isAudioMuted: () => muted,
    setAudioMuted(next: boolean) {
      muted = next
    },
  }
}

test('mutes under a closed lid without an external display, and unmutes only the pages that it muted', async () => {
  const pages = [fakePage(), fakePage(true)]
  const machine = { external: true, lidClosed: true }
  const gate = createLidAudioGate({
    pages: () => pages,
    hasExternalDisplay: () => machine.external,
    readLid: async () => machine.lidClosed,
  })
  const muted = () => pages.map((page) => page.isAudioMuted())

  await gate.refresh()
  expect(muted()).toEqual([false, true])
  machine.external = false
  await gate.refresh()
  pages.push(fakePage())
  // The new page arrives while the gate is muted, so it must be muted without another refresh.
  gate.adopt(pages[2]!)
  expect(muted()).toEqual([true, true, true])

  machine.lidClosed = false
  gate.setSuspended(true)
  // The lid now reads as open, but the suspension alone must keep the pages muted.
  await gate.refresh()
  expect(muted()).toEqual([true, true, true])
  gate.setSuspended(false)
  expect(muted()).toEqual([false, true, false])
})
