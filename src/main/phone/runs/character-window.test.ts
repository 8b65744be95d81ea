import { expect, onTestFinished, test, vi } from 'vitest'
import { openWindow } from '../../../renderer/character/window/app.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { onDiagAsk, scrubDiagLine } from '../../telemetry/diag/events.ts'
import type { PhoneEvent } from '../phone-event.ts'
import { createLastAnswer } from './answer-card.ts'
import { createDesk } from './desk.ts'
import { createPhoneRuns } from './runs.ts'

const { island } = IPC_DOMAIN

test('follows an ask of the real character window through a question, a confirm card and a stop', async () => {
  const desk = createDesk()
  const lastAnswer = createLastAnswer()
  const page = await openWindow((main) =>
    main.answer(island, 'jarn:island:update', (update) => {
      desk.noteIsland(update)
      lastAnswer.noteIsland(update)
    }),
  )
  onTestFinished(onDiagAsk(desk.noteAsk))
  // The log writer sees the console of every page.
  const log = vi.spyOn(console, 'log').mockImplementation((line) => void scrubDiagLine(String(line)))
  onTestFinished(() => log.mockRestore())

  const events: PhoneEvent[] = []
  const handOver = (event: 'guide:ask' | 'guide:answer') => (text: string) => {
    page.main.emit(island, event, text)
    return true
  }
  const runs = createPhoneRuns({
    desk,
    lastAnswer,
    emit: (event) => events.push(event),
    front: async () => null,
    submitAsk: handOver('guide:ask'),
    submitReply: handOver('guide:answer'),
    stopAsk: page.stop,
    screenshot: async () => null,
  })
  const last = (type: string) => events.findLast((event) => event.type === type)

  await runs.startRun('message Ana')
  await page.wait(1000)
  await page.end({ status: 'needs_user', why: 'plan_ask', question: 'Which Ana?', options: ['Diaz', 'Roth'] })
  await page.wait(1000)
  expect(last('question')).toMatchObject({ text: 'Which Ana?', choices: ['Diaz', 'Roth'] })
  await runs.answer(last('question')?.id, undefined, 1)
  await page.wait(1000)
  expect(page.requests().map(({ said }) => said)).toEqual(['message Ana', 'Roth'])

  page.showCard({ effect: 'send', question: 'Send it?' })
  await page.wait(1000)
  await runs.answer(last('question')?.id, 'Yes', undefined)
  expect(page.verdicts()).toMatchObject([{ yes: true }])
  page.answer('It is sent.')
  await page.end({ mode: 'answer' })
  await page.wait(1000)
  expect(last('assistant.answer')).toMatchObject({ answer: { text: 'It is sent.' } })
  expect(last('run.end')).toMatchObject({ status: 'done' })

  await runs.startRun('write a long report')
  await page.wait(1000)
  await runs.cancel()
  expect(page.stops()).toHaveLength(1)
  await page.end({ status: 'stopped' })
  await page.wait(3000)
  expect(last('run.end')).toMatchObject({ status: 'cancelled' })
})
