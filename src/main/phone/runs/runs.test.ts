import { expect, onTestFinished, test, vi } from 'vitest'
import type { PhoneEvent } from '../phone-event.ts'
import { createLastAnswer } from './answer-card.ts'
import { createDesk } from './desk.ts'
import type { FrontApp } from './place.ts'
import { createPhoneRuns } from './runs.ts'

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** A character window that begins and ends asks when the test says so. */
function start() {
  vi.useFakeTimers({ now: new Date('2026-01-01T12:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  const desk = createDesk()
  const lastAnswer = createLastAnswer()
  const events: PhoneEvent[] = []
  const handed: string[] = []
  const world = { front: { name: 'Finder' } as FrontApp, ready: true, picture: true }
  const take = (what: string) => (text: string) => world.ready && handed.push(`${what} ${text}`) > 0
  const runs = createPhoneRuns({
    desk,
    lastAnswer,
    emit: (event) => events.push(event),
    front: async () => world.front,
    submitAsk: take('ask'),
    submitReply: take('reply'),
    stopAsk: () => void handed.push('stop'),
    screenshot: async () => (world.picture ? { url: 'data:', where: 'Studio' } : null),
  })
  let asks = 0
  return {
    runs,
    world,
    handed,
    /** The events since the last call, each as its type and its main words. */
    heard: () =>
      events
        .splice(0)
        .map(({ type, text, label, caption, status, summary }) =>
          [type, text ?? label ?? caption ?? status, summary].filter(Boolean).join(': '),
        ),
    last: (type: string) => events.findLast((event) => event.type === type)!,
    begin: () => desk.noteAsk({ phase: 'start', id: `ask${++asks}`, source: 'typed' }),
    end: (outcome: string) => desk.noteAsk({ phase: 'end', id: `ask${asks}`, source: '', outcome }),
    narrate: (line: string) => desk.noteIsland({ transcript: line, intent: line, transcriptBy: 'jarn' }),
    ask: (question: string, choices: string[] = []) => desk.noteIsland({ question, choices }),
    answer: (text: string) => lastAnswer.noteIsland({ answer: text }),
  }
}

test('reports the steps, the answer and the end of an ask', async () => {
  const { runs, world, handed, heard, begin, end, narrate, answer } = start()
  await runs.startRun('find the insurance PDF')
  begin()
  await wait(500)
  narrate('Looking in Documents')
  await wait(500)
  world.front = { name: 'Safari', url: 'https://www.example.com/a' }
  await wait(500)
  answer('It is in Documents.')
  narrate('It is in Documents.')
  end('done')
  await wait(500)
  expect(handed).toEqual(['ask find the insurance PDF'])
  expect(heard()).toEqual([
    'run.start',
    'step.start: Thinking',
    'step.end: done',
    'step.start: Looking in Documents',
    'step.end: done',
    'step.start: Opened example.com',
    'step.end: done',
    'assistant.answer',
    'screenshot: Your screen now · Studio',
    'run.end: done',
  ])
})

test.each([
  ['done', ['assistant.text: Done. Safari is on example.com.', 'run.end: done']],
  ['superseded', ['run.end: cancelled']],
  [
    'gave_up',
    [
      "assistant.text: Jarn couldn't finish that and gave up.",
      "run.end: failed: Jarn couldn't finish that and gave up",
    ],
  ],
  [
    'out_of_time',
    ['assistant.text: Jarn stopped (out of time).', 'run.end: failed: Jarn stopped (out of time)'],
  ],
])('closes a silent ask that ends as "%s"', async (outcome, expected) => {
  const { runs, world, heard, begin, end } = start()
  world.picture = false
  world.front = { name: 'Safari', url: 'https://example.com' }
  await runs.startRun('tidy up')
  begin()
  end(outcome)
  await wait(2000)
  expect(heard()).toEqual(['run.start', ...expected])
})

test('passes the answer to a question on and follows the ask that it starts', async () => {
  const { runs, handed, heard, last, begin, end, ask } = start()
  await runs.startRun('message Ana')
  begin()
  ask('Which Ana?', ['Ana Diaz', 'Ana Roth'])
  end('needs_input')
  await wait(500)
  const { id, choices } = last('question')
  expect(choices).toEqual(['Ana Diaz', 'Ana Roth'])
  await runs.answer('an earlier question', 'no', undefined)
  await runs.answer(id, undefined, 1)
  await runs.answer(id, undefined, 0)
  ask('')
  expect(handed).toEqual(['ask message Ana', 'reply Ana Roth'])
  begin()
  await wait(500)
  end('done')
  await wait(2000)
  expect(heard()).toEqual([
    'run.start',
    'screenshot: What Jarn is looking at · Studio',
    'question: Which Ana?',
    'step.start: Waiting for your answer',
    'step.end: done',
    'step.start: Thinking',
    'step.end: done',
    'assistant.text: Done. Finder.',
    'screenshot: Your screen now · Studio',
    'run.end: done',
  ])
})

test.each([
  ['other', 'Delete all messages?'],
  ['the same', 'Archive 3 messages?'],
])('never lets the answer to one question approve the next, which has %s words', async (_words, next) => {
  const { runs, handed, last, begin, ask } = start()
  await runs.startRun('tidy the inbox')
  begin()
  ask('Archive 3 messages?', ['Yes', 'No'])
  await wait(500)
  const { id } = last('question')
  ask('')
  ask(next, ['Yes', 'No'])
  await runs.answer(id, 'Yes', undefined)
  expect(handed).toEqual(['ask tidy the inbox'])
})

test('asks again only once the island has got the question again for the reply', async () => {
  const { runs, last, begin, ask } = start()
  await runs.startRun('send nine')
  begin()
  ask('Send it?', ['Yes', 'No'])
  await wait(500)
  const { id } = last('question')
  await runs.answer(id, 'wait', undefined)
  await wait(10_000)
  expect(last('question').id).toBe(id)
  ask('Send it?', ['Yes', 'No'])
  await wait(10_000)
  expect(last('question').id).not.toBe(id)
})

test('keeps a reply from the question of another ask, and takes it once that is gone', async () => {
  const { runs, handed, heard, last, begin, end, ask } = start()
  await runs.startRun('message Ana')
  begin()
  ask('Which Ana?')
  end('needs_input')
  await wait(500)
  const { id } = last('question')
  begin()
  ask('Delete all messages?')
  end('needs_input')
  heard()
  await runs.answer(id, 'Roth', undefined)
  expect(heard()).toEqual([expect.stringContaining('Jarn got busy with another task')])
  ask('')
  await runs.answer(id, 'Roth', undefined)
  expect(handed).toEqual(['ask message Ana', 'ask Roth'])
})

test('takes an answer that comes when the ask has just ended on its question', async () => {
  const { runs, handed, last, begin, end, ask } = start()
  await runs.startRun('send hello')
  begin()
  ask('Send it?', ['Yes', 'No'])
  await wait(500)
  end('gave_up')
  const answered = runs.answer(last('question').id, undefined, 0)
  await wait(2000)
  await answered
  expect(handed).toEqual(['ask send hello', 'reply Yes'])
})

test('asks in words of its own when an ask ends on a question that is not shown', async () => {
  const { runs, handed, last, begin, end } = start()
  await runs.startRun('book it')
  begin()
  end('needs_input')
  await wait(2500)
  expect(last('question').text).toBe('Jarn needs a bit more from you to continue. What should it do?')
  await runs.answer(last('question').id, 'the early train', undefined)
  expect(handed.at(-1)).toBe('ask the early train')
})

test('reports a cancelled run only once its ask has ended', async () => {
  const { runs, world, handed, heard, begin, end } = start()
  world.picture = false
  await runs.startRun('write the report')
  await runs.cancel()
  await wait(1000)
  expect(handed).toEqual(['ask write the report'])
  begin()
  await wait(1000)
  expect(handed).toEqual(['ask write the report', 'stop'])
  expect(heard()).toEqual(['run.start'])
  end('aborted')
  await wait(2000)
  expect(heard()).toEqual(['run.end: cancelled'])
})

test('ends a run that is cancelled while its ask comes back with a question', async () => {
  const { runs, heard, begin, end } = start()
  await runs.startRun('book it')
  begin()
  end('needs_input')
  await wait(1000)
  await runs.cancel()
  await wait(4000)
  expect(heard().at(-1)).toBe('run.end: cancelled')
})

test('follows an ask that starts again with what the phone added', async () => {
  const { runs, handed, heard, begin, end } = start()
  await runs.startRun('write a poem')
  begin()
  await wait(500)
  await runs.nudge('make it shorter')
  expect(handed.at(-1)).toBe('ask make it shorter')
  begin()
  await wait(5000)
  expect(heard()).toEqual(['run.start', 'step.start: Thinking'])
  end('done')
  await wait(2000)
  expect(heard().at(-1)).toBe('run.end: done')
})

test.each([
  ['during the ask that the phone has approved', 'Yes', 'superseded'],
  ['right after it', 'Yes', 'done'],
  ['during the answer to the phone', 'who is Mara?', 'superseded'],
])('does not follow what the user asks at the computer %s', async (_when, reply, outcome) => {
  const { runs, heard, last, begin, end, ask } = start()
  await runs.startRun('send nine')
  begin()
  ask('Send it?', ['Yes', 'No'])
  await wait(500)
  await runs.answer(last('question').id, reply, undefined)
  ask('')
  if (reply !== 'Yes') begin()
  await wait(500)
  end(outcome)
  begin()
  await wait(3000)
  expect(heard().at(-1)).toBe(`run.end: ${outcome === 'done' ? 'done' : 'cancelled'}`)
})

test('says that an ask still runs when it does not stop', async () => {
  const { runs, heard, begin } = start()
  await runs.startRun('write the report')
  begin()
  await runs.cancel()
  await wait(15_000)
  expect(heard().at(-1)).toBe(
    'run.end: failed: That task could not be stopped and still runs on this computer',
  )
})

test('refuses a second text and goes on with the first, until that has ended', async () => {
  const { runs, world, handed, heard, begin, end, answer } = start()
  world.picture = false
  await runs.startRun('write the report')
  const second = runs.startRun('open Notes')
  await second
  expect(heard()).toEqual([
    'run.start',
    'run.start',
    'assistant.text: Jarn is busy with another task on this computer right now. Try again in a moment.',
    'run.end: failed: Jarn was busy',
  ])
  begin()
  await wait(500)
  answer('Here is the report.')
  end('done')
  const third = runs.startRun('open Notes')
  await wait(1000)
  await third
  expect(handed).toEqual(['ask write the report', 'ask open Notes'])
  expect(heard().slice(-3)).toEqual(['assistant.answer', 'run.end: done', 'run.start'])
})

test('does not follow what the user starts at the computer later', async () => {
  const { runs, heard, begin } = start()
  await runs.startRun('write a poem')
  begin()
  await wait(500)
  await runs.nudge('make it shorter')
  await wait(15_000)
  begin()
  await wait(2000)
  expect(heard().at(-1)).toBe('run.end: cancelled')
})

test('reports nothing of a run after a change of the account', async () => {
  const { runs, heard, begin, end } = start()
  await runs.startRun('write the report')
  begin()
  await wait(500)
  end('done')
  await wait(500)
  heard()
  runs.forget()
  await wait(10_000)
  expect(heard()).toEqual([])
})

test('hands over no text that a phone of the account before has sent', async () => {
  const { runs, handed, heard } = start()
  const starting = runs.startRun('pay the bill')
  runs.forget()
  await starting
  expect([handed, heard()]).toEqual([[], []])
})

test('refuses a text while the computer is busy or not ready', async () => {
  const { runs, world, handed, heard, begin, end } = start()
  begin()
  await runs.startRun('hello')
  expect(heard().at(-1)).toBe('run.end: failed: Jarn was busy')
  end('done')
  world.ready = false
  await runs.startRun('hello')
  expect(heard().at(-1)).toBe('run.end: failed')
  expect(handed).toEqual([])
})

test('ends a run whose text starts no ask', async () => {
  const { runs, heard } = start()
  await runs.startRun('be quiet')
  await wait(6000)
  expect(heard()).toEqual(['run.start'])
  await wait(3000)
  expect(heard().at(-1)).toBe('run.end: done')
})
