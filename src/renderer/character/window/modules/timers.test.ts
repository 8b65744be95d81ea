import { expect, it } from 'vitest'
import { tempStorage } from '../../../../main/daily/stored-file.testing.ts'
import { TimerStore } from '../../../../main/daily/timers/timer-store.ts'
import { openWindow } from '../app.testing.ts'

it('changes a timer only right after the ask that set it', async () => {
  const page = await openWindow()
  const store = new TimerStore({ storagePath: tempStorage().storagePath, onFire() {} })
  Object.assign(window.jarn, {
    setTimer: async (request: Parameters<TimerStore['set']>[0]) => store.set(request),
    cancelTimer: async (which: Parameters<TimerStore['cancel']>[0]) => store.cancel(which),
    listTimers: async () => store.live(),
  })
  const minutes = () => store.live().map(({ durationMs }) => durationMs / 60_000)
  await page.ask('set a timer for ten minutes')
  await page.ask('make that fifteen')
  await page.ask('how long is left on my timer?')
  await page.ask('no, make it 20')
  await page.ask('make it 5 minutes longer')
  await page.ask('make it 5 minutes longer')
  expect([minutes().map(Math.round), page.requests().length]).toEqual([[30], 0])

  for (const ask of ['make it 14', 'make it 16']) {
    await page.ask('set the font size to 12')
    await page.ask(ask)
  }
  expect([minutes().map(Math.round), page.requests().length]).toEqual([[30], 4])
})
