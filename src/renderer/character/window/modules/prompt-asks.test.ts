import { expect, it, vi } from 'vitest'
import type { PromptGuideOutcome, PromptGuideResult } from '../../../../shared/coding/prompt-guide.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { openWindow } from '../app.testing.ts'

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
  const writePrompt = vi.fn(async () => outcomes.shift()!)
  Object.assign(window.jarn, { writePrompt })
  await page.ask('Write me a prompt for the landing page of a bakery')
  expect(page.island().question).toBe('In which language?')
  await page.reply('German')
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

it('has the next prompt for a session written from its facts, also after a question', async () => {
  const page = await openWindow()
  const outcomes: PromptGuideOutcome[] = [
    { ok: true, copied: false, result: { ...RESULT, prompt: '', question: 'Which payment service?' } },
    { ok: true, copied: true, result: RESULT },
  ]
  const writePrompt = vi.fn(async () => outcomes.shift()!)
  Object.assign(window.jarn, { writePrompt })
  const ask = 'Write the next prompt for my Codex session in here'
  page.main.emit(IPC_DOMAIN.island, 'guide:nextPrompt', ask, 'The cart is ready.')
  await page.wait()
  expect(page.island().question).toBe('Which payment service?')
  await page.reply('Stripe')
  expect(writePrompt.mock.calls).toEqual(
    [undefined, 'Stripe'].map((answer) => [
      expect.objectContaining({ ask: `${ask}\n\nThe cart is ready.`, answer }),
    ]),
  )
  expect(page.island()).toMatchObject({ answer: RESULT.prompt, answerPromptDoc: { copied: true } })
  await page.ask('Open the report')
  expect(writePrompt).toHaveBeenCalledTimes(2)
})

it('leaves the ask to the agent loop when no prompt could be written', async () => {
  const page = await openWindow()
  Object.assign(window.jarn, { writePrompt: async () => ({ ok: false, message: 'Sign in.' }) })
  await page.ask('Write me a prompt for a game')
  expect(page.requests()).toHaveLength(1)
})
