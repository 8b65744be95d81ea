/*
 * Runs asks for a written prompt through a whole window with a mocked `writePrompt`. The outcomes
 * cover a finished prompt, a question in between, a stop and a failure. An empty `requests()`
 * proves that the prompt claim kept the ask, and one request proves that the agent loop got it.
 */
import { expect, it, vi } from 'vitest'
import type { PromptGuideOutcome, PromptGuideResult } from '../../../../shared/coding/prompt-guide.ts'
import { APP_LEARNING_IPC } from '../../../../shared/ipc/app-learning.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { openWindow } from '../app.testing.ts'

/**
 * An empty `question` marks a finished prompt. Tests that need a question override it and empty
 * the prompt.
 */
const RESULT: PromptGuideResult = {
  title: 'Bakery page',
  say: 'It is copied.',
  prompt: 'Create a page.',
  question: '',
  target: 'lovable',
  targetLabel: 'Lovable',
  alternatives: [],
}

it('asks the question of the prompt writer, then shows the prompt', async () => {
  const page = await openWindow()
  const outcomes: PromptGuideOutcome[] = [
    { ok: true, copied: false, result: { ...RESULT, prompt: '', question: 'In which language?' } },
    { ok: true, copied: true, result: RESULT },
  ]
  // Each call takes the next outcome, so the order of the array is the order of the conversation.
  // A call beyond the last one would get undefined.
  const writePrompt = vi.fn(async () => outcomes.shift()!)
  Object.assign(window.jarn, { writePrompt })
  await page.ask('Write me a prompt for the landing page of a bakery')
  expect(page.island().question).toBe('In which language?')
  await page.reply('German')
  // The reply starts a new task whose own words are "German", yet the writer must get the first
  // ask again, with the reply as `answer`.
  expect(writePrompt).toHaveBeenLastCalledWith(
    expect.objectContaining({ ask: 'Write me a prompt for the landing page of a bakery', answer: 'German' }),
  )
  expect(page.island()).toMatchObject({
    answer: RESULT.prompt,
    answerTitle: RESULT.title,
    answerPromptDoc: { answer: RESULT.prompt, targetLabel: 'Lovable', copied: true },
  })
  expect(page.requests()).toEqual([])
})

it('has the next prompt for a session written from its history, also after a question', async () => {
  const page = await openWindow()
  const outcomes: PromptGuideOutcome[] = [
    { ok: true, copied: false, result: { ...RESULT, prompt: '', question: 'Which payment service?' } },
    { ok: true, copied: true, result: RESULT },
  ]
  const writePrompt = vi.fn(async () => outcomes.shift()!)
  Object.assign(window.jarn, { writePrompt })
  const ask = 'Write the next prompt for my Codex session in here'
  const next = { target: 'codex', session: { subject: 'Codex in here', history: 'The cart is ready.' } }
  // The ask comes from the island with its target and session, so it needs no match with the
  // wording of a prompt ask.
  page.main.emit(IPC_DOMAIN.island, 'guide:nextPrompt', ask, next)
  await page.wait()
  expect(page.island().question).toBe('Which payment service?')
  await page.reply('Stripe')
  // The first call has no answer and the second has "Stripe". Both carry the session, which would
  // be lost if the held question kept only the ask.
  expect(writePrompt.mock.calls).toEqual(
    [undefined, 'Stripe'].map((answer) => [expect.objectContaining({ ask, ...next, answer })]),
  )
  expect(page.island()).toMatchObject({ answer: RESULT.prompt, answerPromptDoc: { copied: true } })
  // What the session ask left behind must be used up by now. Otherwise these unrelated words would
  // reach the prompt writer as a third call.
  await page.ask('Open the report')
  expect(writePrompt).toHaveBeenCalledTimes(2)
})

it('cancels the prompt when the user stops the ask', async () => {
  const page = await openWindow()
  // A promise that never settles keeps the writer at work, so the stop arrives while its cancel
  // handlers are still registered.
  Object.assign(window.jarn, { writePrompt: () => new Promise(() => {}) })
  await page.ask('Write me a prompt for a game')
  const cancelled = () => page.main.calls(IPC_DOMAIN.background, APP_LEARNING_IPC.cancelPrompt)
  // The handlers are registered after the task has begun, so its own start must not cancel it.
  expect(cancelled()).toHaveLength(0)
  page.stop()
  await page.wait()
  expect(cancelled()).toHaveLength(1)
})

it('leaves the ask to the agent loop when no prompt could be written', async () => {
  const page = await openWindow()
  Object.assign(window.jarn, { writePrompt: async () => ({ ok: false, message: 'Sign in.' }) })
  await page.ask('Write me a prompt for a game')
  expect(page.requests()).toHaveLength(1)
})

it('leaves an ask with attached files to the agent loop, which can read them', async () => {
  const page = await openWindow()
  const writePrompt = vi.fn()
  // Attached text alone is enough to decline the ask, and that is decided before the writer is
  // called.
  Object.assign(window.jarn, { writePrompt, attachedContext: async () => ({ text: 'Notes', images: [] }) })
  await page.ask('Write me a prompt for the page in these notes')
  expect(page.requests()).toHaveLength(1)
  expect(writePrompt).not.toHaveBeenCalled()
})
