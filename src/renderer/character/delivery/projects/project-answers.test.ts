/*
 * Tests the path of a project ask from the router's claim to the island and the voice, with a fake
 * bridge, router and background speech. The task state and the speech contract are real, so the
 * dropping of repeated speech is tested too. Each test reads the outcome from what reached
 * islandUpdate, islandPeek and say.
 */
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { SpeechContract } from '../../speaking/speech-contract.ts'
import { CurrentTask } from '../../task/current-task.ts'
import type { BackgroundSpeech } from '../background-speech.ts'
import { createProjectAnswers, type ProjectReply, type ProjectRouter } from './project-answers.ts'

function setUp({ inboxOn = true, islandClosed = false } = {}) {
  const conversation = { movedOn: false }
  const jarn = {
    islandShow: vi.fn(),
    islandUpdate: vi.fn(),
    islandPeek: vi.fn(async () => ({ closed: islandClosed })),
  }
  const router = {
    claimsBeforeRouter: (ask: string) => ask.includes('site'),
    canHandle: () => true,
    cancelPending: vi.fn(),
    handle: vi.fn<ProjectRouter['handle']>(async () => true),
  }
  const say = vi.fn()
  const answers = createProjectAnswers({
    jarn,
    router,
    task: new CurrentTask(),
    contract: new SpeechContract(() => true),
    seamOwnsProjectAsk: () => false,
    clearAnswering() {},
    background: {
      say,
      inboxOn: () => inboxOn,
      openLineAndFlush() {},
      clearBackgroundSpeech() {},
      // The returned check reads movedOn when it is called, so a test can move the conversation on
      // after the ask has begun.
      watchConversation: () => () => !conversation.movedOn,
      queued: { retireQuestions() {} } as unknown as BackgroundSpeech['queued'],
    },
  })
  const shown = () => jarn.islandUpdate.mock.calls.map(([{ answer }]) => answer)
  return { ...answers, jarn, router, say, conversation, shown }
}

const replyOf = (status: NonNullable<ProjectReply['task']>['status']): ProjectReply => ({
  text: `It is ${status}.`,
  task: { id: '7', status, projectName: 'Site' },
})

it('declines an ask that the router does not claim, and cancels its open choice', async () => {
  const { handleProjectAsk, router } = setUp()
  expect(await handleProjectAsk('open Notes', 'voice')).toBe(false)
  expect(router.cancelPending).toHaveBeenCalled()
})

it('reports only the end of a task once the conversation has moved on', async () => {
  const { handleProjectAsk, router, conversation, shown } = setUp()
  await handleProjectAsk('check my site', 'voice')
  // The second argument is the reply callback given to the router, which the test calls late, as a
  // slow check would.
  const reply = router.handle.mock.calls[0]![1]
  conversation.movedOn = true
  reply(replyOf('running'))
  reply(replyOf('completed'))
  await soon(shown).toEqual(['It is completed.'])
})

// The failure line carries no task. It is spoken because the ask came by voice and the
// conversation has not moved on.
it('shows and says that the check failed when the router throws', async () => {
  const { handleProjectAsk, router, say, shown } = setUp()
  router.handle.mockRejectedValue(new Error('gone'))
  expect(await handleProjectAsk('check my site', 'voice')).toBe(true)
  expect(shown()).toEqual([expect.stringContaining('I could not check that project.')])
  expect(say).toHaveBeenCalledWith({ kind: 'reply', text: shown()[0] })
})

it('only peeks on a closed island, and leaves the speaking of an ended task to the inbox', async () => {
  const { reportProjectAnswer, jarn, say, shown } = setUp({ islandClosed: true })
  reportProjectAnswer(replyOf('completed'), 'voice')
  // Lets showOrPeek continue past its own await; otherwise the empty list of shown answers would
  // prove nothing.
  await jarn.islandPeek.mock.results[0]!.value
  await Promise.resolve()
  expect([jarn.islandPeek.mock.calls, shown(), say.mock.calls]).toEqual([[['Site finished.']], [], []])
})

// The second report never reaches say: the first one committed its cue, so the contract returns
// null for the same tag. Both are typed, yet the first is spoken because it has a task.
it('parks the end of a task once under its key while the inbox is off', () => {
  const { reportProjectAnswer, say } = setUp({ inboxOn: false })
  reportProjectAnswer(replyOf('failed'), 'typed')
  reportProjectAnswer(replyOf('failed'), 'typed')
  expect(say.mock.calls).toEqual([
    [{ kind: 'outcome', text: 'It is failed.', key: 'bg:7', operationId: 'background:7' }],
  ])
})
