/*
 * Checks that plain chat is answered by the voice, and that an ask the voice cannot answer reaches
 * the loop instead. Typed asks start on a line that is still connecting, so they are parked until
 * the test connects it, lets the time run out or drops them. Spoken questions start on a live
 * line, which heard them itself.
 */
import { expect, it, vi } from 'vitest'
import { SPEECH_MUTED_KEY } from '../../speaking/speech.ts'
import { openWindow } from '../../window/app.testing.ts'
import { DIRECT_CHAT_CONNECT_MS } from './direct-chat.ts'
import { openWithLine } from './line-window.testing.ts'
import { RT_ANSWERING_MAX_MS } from './turns/answering.ts'
import type { FakeLine } from './voice-service.testing.ts'

type Page = Awaited<ReturnType<typeof openWindow>>

/**
 * The pending connect keeps the ask parked. The caller decides with `line.connect()` when, or
 * whether, it is handed over.
 */
async function askOnColdLine() {
  const page = await openWindow()
  page.voice.outcome = null
  await page.ask('tell me a joke')
  return { page, line: page.voice.lines[0]! }
}

it('asks only the latest of two asks on one line, and shows its reply as the answer', async () => {
  const { page, line } = await askOnColdLine()
  await page.ask('tell me a story')
  expect(page.island()).toMatchObject({ thinking: true, transcript: 'tell me a story' })
  line.connect()
  line.on.onSpokenLine('Once')
  expect(page.island().realtime).toMatchObject({ ambient: false, spokenLine: 'Once' })
  line.say('Once upon a time.')
  // Twice the longest wait for an answer: a timer left running after the reply would send the ask
  // to the loop and fail the last check.
  await page.wait(RT_ANSWERING_MAX_MS * 2)

  expect(page.voice.lines).toHaveLength(1)
  // The second ask took the place of the parked one, so only that one was handed over at the
  // connect.
  expect(line.session.answerTurn.mock.calls).toEqual([['tell me a story']])
  expect(page.island()).toMatchObject({
    answer: 'Once upon a time.',
    answerVia: { source: 'typed' },
    thinking: false,
  })
  expect(page.requests()).toEqual([])
})

it('shows until when the line stays open only after the user has spoken on it', async () => {
  const { page, line } = await askOnColdLine()
  line.connect()
  line.on.onLinger(5000)
  expect(page.island().lingerEndsAt ?? null).toBeNull()
  line.say('Why did the sheep cross the road?')
  await line.hear('why')
  line.on.onLinger(6000)
  expect(page.island().lingerEndsAt).toBe(6000)
})

// The cases fail at different stages: before a line is live, at the handover, and after it. Each
// must start the ask exactly once, with its typed source.
it.each<[string, (line: FakeLine, page: Page) => unknown]>([
  ['the connect stalls', (_, page) => page.wait(DIRECT_CHAT_CONNECT_MS)],
  ['the line does not take it', (line) => [line.session.answerTurn.mockReturnValue(null), line.connect()]],
  ['the voice was muted meanwhile', (line, page) => [page.stored.set(SPEECH_MUTED_KEY, '1'), line.connect()]],
  ['the line drops before its reply', (line) => [line.connect(), line.drop()]],
  ['no reply comes', (line, page) => Promise.all([line.connect(), page.wait(RT_ANSWERING_MAX_MS)])],
])('runs the ask through the loop when %s', async (_, happen) => {
  const { page, line } = await askOnColdLine()
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  await happen(line, page)
  await page.wait()
  expect(page.requests()).toMatchObject([{ said: 'tell me a joke', via: 'typed' }])
  // Warnings are sent to analytics.
  expect(JSON.stringify(warn.mock.calls)).not.toContain('joke')
  warn.mockRestore()
})

// The loop gets a spoken question only if the voice has not begun to answer. One started word,
// here "Very", settles it, and ending the line drops the question.
it.each<[string, string[], (page: Awaited<ReturnType<typeof openWithLine>>) => unknown]>([
  ['the line drops', ['how are you'], ({ line }) => line.drop()],
  ['no reply comes', ['how are you'], ({ wait }) => wait(RT_ANSWERING_MAX_MS)],
  ['the line drops during the reply', [], ({ line }) => [line.on.onSpokenLine('Very'), line.drop()]],
  ['the user ends the line', [], ({ press }) => press('end')],
])('after a spoken question, when %s, the loop is asked %j', async (_, asked, happen) => {
  const page = await openWithLine()
  await page.hear('how are you')
  await happen(page)
  await page.wait()
  expect(page.said()).toEqual(asked)
})

it.each<[string, (page: Page) => unknown]>([
  ['a stop', (page) => page.stop()],
  ['an account change', (page) => page.signInAs('grace')],
])('drops the parked ask after %s', async (_, happen) => {
  const { page, line } = await askOnColdLine()
  await happen(page)
  line.connect()
  // Waits out the connect limit as well, since neither the late connect nor a leftover timer may
  // revive the dropped ask.
  await page.wait(DIRECT_CHAT_CONNECT_MS)
  expect(line.session.answerTurn).not.toHaveBeenCalled()
  expect(page.requests()).toEqual([])
  expect(page.island().thinking).toBe(false)
})
