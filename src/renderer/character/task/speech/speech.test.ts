/*
 * Checks what TaskVoice lets through to the speaker and how a long answer is cut to its spoken
 * headline. The first test sends both speaking calls to one mock, so their order shows in a single
 * list.
 */
import { expect, it, vi } from 'vitest'
import { CurrentTask } from '../current-task.ts'
import type { SpeechOutput } from '../neighbours.ts'
import { answerFirst, spokenHeadline } from './headline.ts'
import { TaskVoice } from './task-voice.ts'

it('says a line and an acknowledgement once for each task, and nothing while muted or stopped', () => {
  const task = new CurrentTask()
  const say = vi.fn()
  // With the speech contract off, `voice` asks for no default tag, so these three members are
  // enough.
  const speech: Partial<SpeechOutput> = { speak: say, speakLoopLine: say, speechContractOn: () => false }
  const speaker = new TaskVoice(task, speech as SpeechOutput)
  speaker.voiceLoopLine('On it.', true)
  speaker.voiceLoopLine('One moment.', true)
  speaker.muted = true
  speaker.voice('Saved.')
  // The muted attempt was not remembered, so this one is spoken. "saved!" then has the same key
  // and is dropped, until the task id changes.
  speaker.muted = false
  speaker.voice('Saved.')
  speaker.voice('saved!')
  task.timelineTaskId = 'ask-2'
  speaker.voice('Saved.')
  task.stoppedReceipt = { goal: '' }
  speaker.voice('Too late.')
  expect(say.mock.calls.map(([line]) => line)).toEqual(['On it.', 'Saved.', 'Saved.'])
})

it.each([
  ['Do these steps:\n1. Open Notes\n2. Click Share', 'Do these steps.'],
  ['You need: 1. flour 2. eggs', 'You need.'],
  ['Here are the prices:\n\n| Shop | Price |\n|---|---|\n| A | 5 |', 'Here are the prices.'],
  [
    'Yes. The shop opens at nine on every weekday. It closes at five.',
    'Yes. The shop opens at nine on every weekday.',
  ],
  ['I checked your calendar, and you are free all day.', 'You are free all day.'],
])('speaks %j as "%s"', (answer, headline) => {
  expect(spokenHeadline(answerFirst(answer))).toBe(headline)
})
