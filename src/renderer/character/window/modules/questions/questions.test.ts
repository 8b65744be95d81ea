import { describe, expect, it, vi } from 'vitest'
import { openWindow } from '../../app.testing.ts'
import { mountSetupQuestions, type SetupStepsService } from './setup-questions.ts'
import { mountVocabQuestion } from './vocab-question.ts'

describe('a setup question', () => {
  const question = {
    id: 'ss1',
    question: 'Run the steps?',
    choices: ['Do them', 'Not now'],
    holdMs: 2000,
    speak: true,
  }
  // The default result is a claimed answer. Tests of a closed offer pass `claimed: false`.
  async function withService(
    result: Awaited<ReturnType<SetupStepsService['setupStepsAnswer']>> = { claimed: true },
  ) {
    const page = await openWindow()
    const service = {
      setupStepsPresented: vi.fn(),
      setupStepsDismissed: vi.fn(),
      setupStepsAnswer: async () => result,
      onSetupQuestion: () => () => {},
    }
    const mounted = mountSetupQuestions({
      controller: page.app.controller,
      service,
      isVoiceLive: () => false,
    })
    return { ...page, service, ...mounted }
  }

  // The age of a waiting question counts from its offer. After one minute it is still asked, while
  // after 200 seconds it is beyond the queue limit and is dropped without being shown.
  it.each([
    [60_000, 'Run the steps?'],
    [200_000, ''],
  ])('waits for a task of %i ms, and then the island asks "%s"', async (taskMs, shown) => {
    const page = await withService()
    await page.ask('tidy my desktop')
    // False means that it was not shown at once. It is still queued.
    expect(page.offerSetupQuestion(question)).toBe(false)
    await page.wait(taskMs)
    expect(page.island().question).toBe('')
    await page.end()
    // Long enough for the recheck, which runs every 2000 ms, to find the island free.
    await page.wait(2000)
    expect(page.island().question).toBe(shown)
  })

  it('tells the service when it was shown and when it expired', async () => {
    const page = await withService()
    page.offerSetupQuestion(question)
    // The hold of 2000 ms is raised to the minimum of 5000 ms, so the question has not expired
    // yet. It does within the next second.
    await page.wait(5000)
    expect([
      page.service.setupStepsPresented.mock.calls,
      page.service.setupStepsDismissed.mock.calls,
    ]).toEqual([[['ss1']], []])
    await page.wait(1000)
    expect(page.service.setupStepsDismissed).toHaveBeenCalledWith('ss1')
  })

  // Neither reply is claimed. One that matches a setup choice, whatever its case, only gets the
  // line about the closed offer, because as an ask it would make no sense. Other words start as a
  // new ask.
  it.each([
    ['do them', /^That offer had already closed/, 0],
    ['open the mail app', /^$/, 1],
  ])('that has closed answers the reply "%s" with %s and %i asks', async (reply, line, asks) => {
    const page = await withService({ claimed: false })
    page.offerSetupQuestion(question)
    await page.reply(reply)
    expect(page.island().intent).toMatch(line)
    expect(page.requests()).toHaveLength(asks)
  })

  it('that gets a new ask starts it, also when the next question is up already', async () => {
    const page = await withService()
    // The next question goes up before this result arrives. The new ask must start all the same,
    // so it has to be handled before the check for a question that is up.
    const answer = async () => {
      page.offerSetupQuestion({ ...question, id: 'ss2' })
      return { claimed: false }
    }
    page.offerSetupQuestion(question, { answer })
    await page.reply('open the mail app')
    expect(page.requests()).toHaveLength(1)
  })
})

it('asks about a misheard word after the task, and says so when it could not be saved', async () => {
  const page = await openWindow()
  const vocab = mountVocabQuestion({
    controller: page.app.controller,
    isVoiceLive: () => false,
    vocabulary: {
      learnFrom: () => ({ heard: 'sigma', meant: 'Figma', source: 'review-edit' }),
      // Null stands for a failed save, which must lead to the apology and not to a confirmation.
      commitVocabDraft: async () => null,
    },
  })
  await page.ask('open Figma')
  // Learned while the task still runs, so the question has to wait for its end.
  vocab.learnVocabFrom('open Figma', { spoken: true, heard: 'open sigma' })
  await page.end({ done_basis: 'verified' })
  await page.wait(10_000)
  expect(page.island().question).toBe("Should I remember that 'sigma' means Figma?")
  await page.reply('Yes')
  expect(page.island().intent).toBe('I could not save that one.')
})
