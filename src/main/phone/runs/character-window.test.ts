import { expect, onTestFinished, test, vi } from 'vitest'
import { openWindow } from '../../../renderer/character/window/app.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { onDiagAsk, scrubDiagLine } from '../../telemetry/diag/events.ts'
import type { PhoneEvent } from '../phone-event.ts'
import { createLastAnswer } from './answer-card.ts'
import { createDesk } from './desk.ts'
import { createPhoneRuns } from './runs.ts'

const { island } = IPC_DOMAIN

/** A phone's runs in the real character window. */
async function start() {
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
  return { page, runs, last: (type: string) => events.findLast((event) => event.type === type) }
}

test('follows an ask of the real character window through a question, a confirm card and a stop', async () => {
  const { page, runs, last } = await start()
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

test('follows an ask on which the phone asks back, which it changes and lets wait, until it is approved', async () => {
  const { page, runs, last } = await start()
  const replies = async (words: string) => {
    await runs.answer(last('question')?.id, words, undefined)
    await page.wait(1000)
  }
  await runs.startRun('send nine to Mara')
  await page.wait(1000)
  page.showCard({ effect: 'send', question: 'Send nine?' })
  await page.wait(1000)
  const first = last('question')
  await replies('who is Mara?')
  page.answer('Mara is in Chat.')
  await page.end({ mode: 'answer' })
  await page.wait(1000)
  expect(last('question')).toMatchObject({ runId: first?.runId, text: 'Mara is in Chat. Send nine?' })

  await replies('make it ten')
  page.showCard({ effect: 'send', question: 'Send ten?' })
  await page.wait(1000)
  const changed = last('question')
  expect(changed).toMatchObject({ runId: first?.runId, text: 'Send ten?' })
  await replies('wait')
  await page.wait(6000)
  expect(last('question')).toEqual({ ...changed, id: expect.not.stringMatching(String(changed?.id)) })
  await replies('Yes')
  expect(page.verdicts()).toMatchObject([{ yes: true }])
  await page.end({ done_basis: 'verified' })
  await page.wait(3000)
  expect(last('run.end')).toMatchObject({ runId: first?.runId, status: 'done' })
})
