/*
 * Drives the character window with asks and replies, and checks which timers result and what
 * reaches the loop. The helper puts a real TimerStore with temporary storage behind window.jarn,
 * so the lengths come from the store itself; some cases replace setTimer with a stub to inspect
 * the call or to delay it. The requests of the page show whether the timer code took an ask or
 * passed it on, which is why they are checked next to the timers.
 */
import { expect, it, vi } from 'vitest'
import { tempStorage } from '../../../../main/daily/stored-file.testing.ts'
import { TimerStore } from '../../../../main/daily/timers/timer-store.ts'
import { operationId } from '../../../../shared/daily/operations.ts'
import { NOTIFY_IPC } from '../../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { openWindow } from '../app.testing.ts'

/** `minutes` returns the lengths of the running timers. */
async function openWithTimers() {
  const page = await openWindow()
  // The empty onFire means that a timer which ends announces nothing by itself; a test does that
  // with `ring`.
  const store = new TimerStore({ storagePath: tempStorage().storagePath, onFire() {} })
  // Assigned onto the existing object, so code that already holds window.jarn calls these too.
  Object.assign(window.jarn, {
    setTimer: async (request: Parameters<TimerStore['set']>[0]) => store.set(request),
    cancelTimer: async (which: Parameters<TimerStore['cancel']>[0]) => store.cancel(which),
    listTimers: async () => store.live(),
  })
  // The order is the store's. Further down, a 2 minute timer set after the 30 minute one is listed
  // before it.
  const minutes = () => store.live().map(({ durationMs }) => Math.round(durationMs / 60_000))
  function ring(body: string): void {
    // Needs a live timer, and takes the first one. The id must be built as the timer code builds
    // it, or the notification would not match its last answer.
    const sessionId = operationId('timer', store.live()[0]!.id)
    page.main.emit(IPC_DOMAIN.background, NOTIFY_IPC.opened, {
      kind: 'timer',
      title: 'Timer',
      body,
      sessionId,
    })
  }
  return { page, minutes, ring }
}

it('changes a timer only right after the ask that set it', async () => {
  const { page, minutes } = await openWithTimers()
  await page.ask('set a timer for ten minutes')
  await page.ask('make that fifteen')
  await page.ask('how long is left on my timer?')
  await page.ask('no, make it 20')
  await page.ask('make it 5 minutes longer')
  await page.ask('make it 5 minutes longer')
  // Ten becomes 15, then 20 in spite of the question in between, and two times 5 more makes 30.
  // None of it reached the loop.
  expect([minutes(), page.requests().length]).toEqual([[30], 0])

  await page.ask('and one for the eggs for 5 minutes')
  // Takes back only the egg timer just set, so the 30 minute one is left.
  await page.ask('never mind')
  expect([minutes(), page.requests().length]).toEqual([[30], 0])
  await page.ask('set a timer for 3 minutes')
  // Without a length this must ask for one. Declining leaves the 3 minute timer alone, and the
  // next ask cancels it by its length.
  await page.ask('another one')
  expect(page.island().question).toBe('For how long?')
  await page.reply('no thanks')
  await page.ask('cancel the 3 minute timer')
  await page.ask('set a timer for 2 minutes')
  await page.ask('how long is left?')
  // The question about the time left came in between, so these words no longer cancel the timer.
  // They go to the loop as the one request counted below.
  await page.ask('never mind')
  expect([minutes(), page.requests().length]).toEqual([[2, 30], 1])
  await page.ask('cancel the 2 minute timer')

  // The number to change belongs to the font here, so the running timer must stay at 30. Two
  // rounds of two asks add 4 requests to the 1 before, which makes 5.
  for (const ask of ['make it 14', 'make it 16']) {
    await page.ask('set the font size to 12')
    await page.ask(ask)
  }
  expect([minutes(), page.requests().length]).toEqual([[30], 5])
})

// A bare "nine" is read as minutes: 9 × 60,000 = 540,000. The reminder row names no duration, so
// its length is not checked.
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

  // Each decline must close the question without a second call to setTimer and without passing the
  // words on, so the count stays at 1.
  for (const decline of ['never mind', 'no']) {
    await page.ask(ask)
    await page.reply(decline)
  }
  expect([set.mock.calls.length, page.requests()]).toEqual([1, []])
})

it('tells how long is left on the timer that was spoken of, or on all', async () => {
  const { page } = await openWithTimers()
  await page.ask('set a pasta timer for 9 minutes')
  await page.ask('set a timer for 3 minutes')
  // "It" is the timer set last, not the pasta timer that also runs.
  await page.ask('how long is left on it?')
  expect(page.island().answer).toBe('3 minutes left.')
  // Without "on it" the question covers all the timers, and the one with less time left is told
  // first.
  await page.ask('how long is left?')
  expect(page.island().answer).toBe('You have two timers. 3 minutes left. 9 minutes left for pasta.')
})

it('keeps the running timer when the user cancels the one that was asked for', async () => {
  const { page, minutes } = await openWithTimers()
  await page.ask('set a timer for 10 minutes')
  await page.ask('set a timer')
  // The open question is about a timer that does not exist yet, so this drops the question and
  // leaves the 10 minute timer running.
  await page.reply('cancel the timer')
  expect([minutes(), page.requests()]).toEqual([[10], []])
})

// The second column is what the loop must be told. A reply that reads as a time comes joined to
// the reminder, in brackets; any other goes through unchanged as an ask of its own.
it.each([
  ['next song', 'next song'],
  ['five forty', 'remind me to call Robin (five forty)'],
  ['what is the capital of Peru?', 'what is the capital of Peru?'],
  ['play the news at 8', 'play the news at 8'],
  ['text Ben tomorrow', 'text Ben tomorrow'],
  ['after lunch', 'remind me to call Robin (after lunch)'],
  ['the day after tomorrow', 'remind me to call Robin (the day after tomorrow)'],
  ['is it raining tomorrow?', 'is it raining tomorrow?'],
])('gives the loop the reply "%s" to "When should I remind you?" as "%s"', async (reply, said) => {
  const page = await openWindow()
  await page.ask('remind me to call Robin')
  await page.reply(reply)
  expect(page.requests()).toMatchObject([{ said }])
})

// Both already say when, in words or as a repeat, so the loop gets the whole ask and no question
// comes up.
it.each(['remind me to call Robin at five forty', 'remind me to drink water daily'])(
  'does not ask for the time of "%s"',
  async (ask) => {
    const page = await openWindow()
    await page.ask(ask)
    expect(page.requests()).toMatchObject([{ said: ask }])
  },
)

it('does not say that a newer ask stopped the timer that was being set', async () => {
  const { page } = await openWithTimers()
  // Keeps setTimer pending until the next ask runs. The first run is then stale although its timer
  // does get set, and the user must still hear of it.
  const isSet = Promise.withResolvers<object>()
  Object.assign(window.jarn, { setTimer: () => isSet.promise })
  await page.ask('set a timer for ten minutes')
  await page.ask('open Music')
  isSet.resolve({ ok: true, timer: { id: 't1' } })
  await page.wait()
  // Told as the intent, because the answer belongs to the newer task.
  expect(page.island().intent).toBe('Timer set for 10 minutes.')
  page.answer('Opened Music.')
  await page.end()
  expect(page.island().answer).toBe('Opened Music.')
})

it('sets and changes a timer beside the running task', async () => {
  const { page, minutes } = await openWithTimers()
  const askId = await page.ask('summarize the report')
  await page.ask('and set a timer for 5 minutes')
  expect(page.island()).toMatchObject({ active: true, intent: 'Timer set for 5 minutes.' })
  page.app.intake.submitAsk('make it 10')
  await page.wait()
  // The single request is the one for the report, and the empty list of stops shows that changing
  // the timer left that task alone.
  expect([minutes(), page.stops(), page.requests().length]).toEqual([[10], [], 1])
  await page.ask('and one for the eggs for 3 minutes')
  await page.ask('cancel the egg timer')
  await page.ask('remind me to call Robin')
  expect(page.island()).toMatchObject({ active: true, question: 'When should I remind you?' })
  await page.reply('in 20 minutes')
  expect([minutes(), page.stops(), page.requests().length]).toEqual([[10, 20], [], 1])
  await page.ask('cancel it')
  expect([minutes(), page.stops()]).toEqual([[10], []])
  // The first "cancel it" took the reminder, the timer last spoken of. With that gone, the same
  // words stop the running task.
  await page.ask('cancel it')
  expect([minutes(), page.stops()]).toEqual([[10], [[askId, 'user_stop']]])
})

it.each([
  ['set a timer for 20 seconds', true],
  ['how much is 2 + 2?', false],
])('after "%s", a timer that ends replaces the answer: %s', async (lastAsk, isReplaced) => {
  const { page, ring } = await openWithTimers()
  // The Set drops a repeated ask, so the first row asks once and the second row asks twice.
  for (const ask of new Set(['set a timer for 20 seconds', lastAsk])) await page.ask(ask)
  const before = page.island().answer
  ring('Your 20 second timer is done.')
  expect(page.island().answer).toBe(isReplaced ? 'Your 20 second timer is done.' : before)
})
