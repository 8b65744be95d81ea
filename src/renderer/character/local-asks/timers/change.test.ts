import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tempStorage } from '../../../../main/daily/stored-file.testing.ts'
import { TimerStore } from '../../../../main/daily/timers/timer-store.ts'
import { changeTimer } from './change.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2027, 2, 5, 10) }))
afterEach(() => vi.useRealTimers())

const SET = 'set a timer for ten minutes'

it.each([
  ['make that fifteen', SET, 'Timer changed to 15 minutes.', ['tea:540', ':900']],
  ['No, make it half an hour please', 'make that 15', 'Timer changed to 30 minutes.', ['tea:540', ':1800']],
  ['add 5 minutes to the timer', 'open Notes', 'Timer changed to 14 minutes.', ['tea:540', ':840']],
  ['make that fifteen', 'write a poem of ten lines', undefined, ['tea:540', ':600']],
  ['make it shorter', SET, undefined, ['tea:540', ':600']],
])('answers "%s" after "%s"', async (ask, priorAsk, line, timers) => {
  const store = new TimerStore({ storagePath: tempStorage().storagePath, onFire() {} })
  store.set({ durationMs: 540_000, label: 'tea' })
  vi.advanceTimersByTime(1000)
  store.set({ durationMs: 600_000 })
  vi.advanceTimersByTime(60_000)
  const jarn = {
    setTimer: async (request: Parameters<TimerStore['set']>[0]) => store.set(request),
    cancelTimer: async (which: Parameters<TimerStore['cancel']>[0]) => store.cancel(which),
    listTimers: async () => store.live(),
  }
  expect((await changeTimer(jarn, ask, priorAsk))?.line).toBe(line)
  expect(store.live().map(({ label = '', durationMs }) => `${label}:${durationMs / 1000}`)).toEqual(timers)
})
