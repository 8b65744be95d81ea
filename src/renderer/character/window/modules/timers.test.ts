import { expect, it, vi } from 'vitest'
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

  await page.ask('and one for the eggs for 5 minutes')
  await page.ask('never mind')
  expect([minutes().map(Math.round), page.requests().length]).toEqual([[30], 0])
  await page.ask('set a timer for 2 minutes')
  await page.ask('how long is left?')
  await page.ask('never mind')
  expect([minutes().map(Math.round), page.requests().length]).toEqual([[2, 30], 1])
  await page.ask('cancel the 2 minute timer')

  for (const ask of ['make it 14', 'make it 16']) {
    await page.ask('set the font size to 12')
    await page.ask(ask)
  }
  expect([minutes().map(Math.round), page.requests().length]).toEqual([[30], 5])
})

it.each([
  ['set a timer for the pasta', 'For how long?', 'nine', { label: 'the pasta', durationMs: 540_000 }],
  ['remind me to call Robin', 'When should I remind you?', 'in 10 minutes', { label: 'call Robin' }],
])('asks for the time that "%s" lacks', async (ask, question, reply, timer) => {
  const page = await openWindow()
  const set = vi.fn(async () => ({ ok: true, timer: { id: 't1' } }))
  Object.assign(window.jarn, { setTimer: set, listTimers: async () => [] })
  await page.ask(ask)
  expect(page.island()).toMatchObject({ question, thinking: false })
  await page.reply(reply)
  expect(set).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(timer))
  expect([page.island().question, page.requests()]).toEqual(['', []])

  await page.ask(ask)
  await page.reply('never mind')
  expect([set.mock.calls.length, page.requests()]).toEqual([1, []])
  await page.ask(ask)
  await page.reply('what is the capital of Peru?')
  expect(page.requests()).toMatchObject([{ said: 'what is the capital of Peru?' }])
})

it('sets and changes a timer beside the running task', async () => {
  const page = await openWindow()
  const store = new TimerStore({ storagePath: tempStorage().storagePath, onFire() {} })
  Object.assign(window.jarn, {
    setTimer: async (request: Parameters<TimerStore['set']>[0]) => store.set(request),
    cancelTimer: async (which: Parameters<TimerStore['cancel']>[0]) => store.cancel(which),
    listTimers: async () => store.live(),
  })
  const timers = () => store.live().map(({ durationMs }) => durationMs / 60_000)
  const askId = await page.ask('summarize the report')
  await page.ask('and set a timer for 5 minutes')
  expect(page.island()).toMatchObject({ active: true, intent: 'Timer set for 5 minutes.' })
  page.app.intake.submitAsk('make it 10')
  await page.wait()
  expect([timers(), page.stops(), page.requests().length]).toEqual([[10], [], 1])
  await page.ask('cancel it')
  expect([timers(), page.stops()]).toEqual([[10], [[askId, 'user_stop']]])
})
