/*
 * Runs an explanation through a whole test window and reads the cards that reach the overlay. One
 * test moves through the lines by words, the other checks that a running task gets "stop" before
 * the card does.
 */
import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { openWindow } from '../app.testing.ts'

const { overlay } = IPC_DOMAIN

it('goes on to the next line of a silent explanation on "next", and ends it on "close"', async () => {
  const page = await openWindow()
  const shown = () => page.main.calls(overlay, 'jarn:overlay:coachStep').at(-1)?.[0]?.text
  // Plays the main process, which returns the wanted step as an action on the card. Without this,
  // "next" and "close" would be sent off and change nothing.
  page.main.answer(overlay, 'jarn:overlay:coachNext', (action) =>
    page.main.emit(overlay, 'overlay:coachAction', action),
  )
  await page.ask('explain this window')
  page.send({
    kind: 'explanation',
    beats: ['One.', 'Two.', 'Three.'].map((speech) => ({ id: speech, speech, visual: null })),
  })
  await page.end({ mode: 'explain' })
  await page.wait(2000)
  expect(shown()).toBe('One.')

  await page.ask('next')
  await page.wait(2000)
  expect(shown()).toBe('Two.')
  await page.ask('close')
  await page.wait(20_000)
  // After 20 seconds no card has come back, so "Three." was dropped. The single request is the
  // first ask: "next" and "close" never reached the backend.
  expect([shown(), page.requests().length]).toEqual([undefined, 1])
})

it('leaves "stop" to the task that still runs, and lets the overlay hide after its card', async () => {
  const page = await openWindow()
  const askId = await page.ask('explain this window')
  page.send({
    kind: 'explanation',
    beats: [
      { id: 'a', speech: 'One.', visual: null },
      { id: 'b', speech: 'Two.', visual: null },
    ],
  })
  await page.wait(2000)
  const order: string[] = []
  page.main.answer(overlay, 'jarn:overlay:coachStep', (card) => {
    order.push(card ? 'card' : 'no card')
    return { ok: true }
  })
  page.main.answer(overlay, 'jarn:overlay:hideRing', () => void order.push('hide if unused'))
  page.app.intake.submitAsk('stop')
  // Checked before any wait, so the stop must go out in the same turn as the ask.
  expect(page.stops()).toEqual([[askId, 'user_stop']])
  await page.wait()
  // Only the last two calls count: the card has to be taken away before the overlay is asked to
  // hide.
  expect(order.slice(-2)).toEqual(['no card', 'hide if unused'])
})
