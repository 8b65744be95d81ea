/*
 * Checks how a follow-up such as "make it 15" changes a running timer, by the line it returns and
 * the timers left afterwards. The helper sets a tea timer and then a newer one in a real
 * TimerStore, lets a minute pass and hands the ask to changeTimer. A change sets a new timer
 * before it cancels the old one, so the list of timers shows whether both steps happened.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tempStorage } from '../../../../main/daily/stored-file.testing.ts'
import { TimerStore } from '../../../../main/daily/timers/timer-store.ts'
import { changeTimer } from './change.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2027, 2, 5, 10) }))
afterEach(() => vi.useRealTimers())

/** Besides the user's latest timer, an older one for tea runs. */
async function change(ask: string, { latest = 10, isNext = true }) {
  const store = new TimerStore({ storagePath: tempStorage().storagePath, onFire() {} })
  store.set({ durationMs: 540_000, label: 'tea' })
  // Makes the second timer the newer one by createdAt, which is how changeTimer picks one for "the
  // timer" when it gets no id.
  vi.advanceTimersByTime(1000)
  const set = store.set({ durationMs: latest * 60_000 })
  // Takes a minute off the time left, so that adding counts from there: 10 minutes have 9 left,
  // and 5 more make 14, not 15.
  vi.advanceTimersByTime(60_000)
  const jarn = {
    setTimer: async (request: Parameters<TimerStore['set']>[0]) => store.set(request),
    cancelTimer: async (which: Parameters<TimerStore['cancel']>[0]) => store.cancel(which),
    listTimers: async () => store.live(),
  }
  // Without the id, "it" and "that" have no timer to stand for, and the ask has to mention a timer
  // itself.
  const answer = await changeTimer(jarn, ask, set.ok && isNext ? set.timer.id : undefined)
  // A replacement keeps the label of the old timer, so one without a label reads as "latest"
  // again, with its new length.
  const minutes = store.live().map(({ label = 'latest', durationMs }) => `${label} ${durationMs / 60_000}`)
  // An undefined line stands for null, an ask that is no change. Sorting keeps the result
  // independent of which timer is due first.
  return [answer?.line, minutes.sort()]
}

// A bare number takes its unit from the length that was set: after 60 minutes "two" is 2 hours,
// but "ninety" stays minutes. Added numbers do not count as hours, so "add five" to 59 minutes
// left gives 64. "A 15 minute timer" names a new length, while "the 9 minute timer" points to a
// timer and changes nothing. The comma in "wait, 15 minutes" sets it apart from "wait five
// minutes".
it.each([
  ['make that fifteen', 10, 'Timer changed to 15 minutes.', ['latest 15', 'tea 9']],
  ['No, make it half an hour please', 10, 'Timer changed to 30 minutes.', ['latest 30', 'tea 9']],
  ['make it two', 60, 'Timer changed to 2 hours.', ['latest 120', 'tea 9']],
  ['no, 10', 60, 'Timer changed to 10 minutes.', ['latest 10', 'tea 9']],
  ['make it 9', 480, 'Timer changed to 9 hours.', ['latest 540', 'tea 9']],
  ['make it ninety', 60, 'Timer changed to 1 hour and 30 minutes.', ['latest 90', 'tea 9']],
  ['make it 5 minutes longer', 10, 'Timer changed to 14 minutes.', ['latest 14', 'tea 9']],
  ['add five to it', 60, 'Timer changed to 1 hour and 4 minutes.', ['latest 64', 'tea 9']],
  ['set it to 20', 10, 'Timer changed to 20 minutes.', ['latest 20', 'tea 9']],
  ['add 5 more minutes', 10, 'Timer changed to 14 minutes.', ['latest 14', 'tea 9']],
  [
    'stop it',
    10,
    'Canceled your 10 minute timer. You still have a 9 minute timer for tea running.',
    ['tea 9'],
  ],
  ['No, fifteen minutes.', 10, 'Timer changed to 15 minutes.', ['latest 15', 'tea 9']],
  ['I meant 15', 10, 'Timer changed to 15 minutes.', ['latest 15', 'tea 9']],
  ['no wait, in 20', 10, 'Timer changed to 20 minutes.', ['latest 20', 'tea 9']],
  ['five more minutes', 10, 'Timer changed to 14 minutes.', ['latest 14', 'tea 9']],
  ['add another minute', 10, 'Timer changed to 10 minutes.', ['latest 10', 'tea 9']],
  [
    'cancel that timer',
    10,
    'Canceled your 10 minute timer. You still have a 9 minute timer for tea running.',
    ['tea 9'],
  ],
  ['actually, set a timer for 15 minutes', 10, 'Timer changed to 15 minutes.', ['latest 15', 'tea 9']],
  ['no, a 15 minute timer', 10, 'Timer changed to 15 minutes.', ['latest 15', 'tea 9']],
  ['wait, 15 minutes', 10, 'Timer changed to 15 minutes.', ['latest 15', 'tea 9']],
  ['no, wait a minute', 10, undefined, ['latest 10', 'tea 9']],
  ['no, one second', 10, undefined, ['latest 10', 'tea 9']],
  ['wait five minutes', 10, undefined, ['latest 10', 'tea 9']],
  ['can you wait five minutes?', 10, undefined, ['latest 10', 'tea 9']],
  ['no, the 9 minute timer', 10, undefined, ['latest 10', 'tea 9']],
  ['another one', 10, undefined, ['latest 10', 'tea 9']],
  ['no, the blue one', 10, undefined, ['latest 10', 'tea 9']],
  ['make it shorter', 10, undefined, ['latest 10', 'tea 9']],
  ['delete this', 10, undefined, ['latest 10', 'tea 9']],
  ['make it 2,5 minutes', 10, undefined, ['latest 10', 'tea 9']],
  ['change that to a text file', 10, undefined, ['latest 10', 'tea 9']],
])('answers "%s" right after a timer of %i minutes was set', async (ask, latest, line, timers) => {
  expect(await change(ask, { latest })).toEqual([line, timers])
})

// "The timer" falls back to the newest one, but a name has to match: with no egg timer running,
// the ask changes nothing.
it.each([
  ['make that fifteen', undefined, ['latest 10', 'tea 9']],
  ['cancel that', undefined, ['latest 10', 'tea 9']],
  ['set the timer to 15 minutes', 'Timer changed to 15 minutes.', ['latest 15', 'tea 9']],
  ['add 5 minutes to the timer', 'Timer changed to 14 minutes.', ['latest 14', 'tea 9']],
  ['change the current timer to 15 minutes', 'Timer changed to 15 minutes.', ['latest 15', 'tea 9']],
  ['change my tea timer to 20 minutes', 'Timer changed to 20 minutes.', ['latest 10', 'tea 20']],
  ['change my egg timer to 20 minutes', undefined, ['latest 10', 'tea 9']],
])('answers "%s" after an ask about something else', async (ask, line, timers) => {
  expect(await change(ask, { isNext: false })).toEqual([line, timers])
})
