/*
 * Runs the installer on a fake desktop, with the preload members of both pages as the two ends, so
 * that an ask travels the whole way from the island to the character page. The other tests call
 * promptSession directly, for the end of its history and for its length.
 */
import { expect, it, vi } from 'vitest'
import type { AppWindow } from '../../../platform/windows.ts'
import { codingWorkMembers } from '../../../preload/coding-work.ts'
import { islandMembers } from '../../../preload/island.ts'
import { sampleSession } from '../../../shared/coding/session.testing.ts'
import { promptGuideBody } from '../../backend/prompt-guide/write-prompt.ts'
import { fakeDesktop } from '../../surfaces/desktop.testing.ts'
import { installNextPrompt } from './install.ts'
import { promptSession } from './prompt-session.ts'

const ASK = 'Write the next prompt for my Claude Code session in shop'

it('hands the ask and the session to the character page, for a signed-in user', async () => {
  const { platform, windows } = fakeDesktop()
  const open = (name: 'character' | 'island') => {
    platform.windows.create({ width: 1, height: 1, page: { name, bootArguments: [] } })
    // The window just created is the last in the list, so each call returns its own.
    return windows.at(-1)!
  }
  const [character, island] = [open('character'), open('island')]
  const getCharacterWindow = vi.fn((): AppWindow | null => character.window)
  const getCurrentSession = vi.fn(async () => null as never)
  // The fake lifecycle runs the start step at once, so the handler is there before the first ask.
  // The user is signed out until the mock gets another value.
  installNextPrompt({
    platform,
    lifecycle: { onStart: (_name, start) => void start() },
    account: { auth: { getCurrentSession } },
    surfaces: { getCharacterWindow, nudgeFocus() {} },
    coding: { getAgentSessions: async () => [sampleSession({ lastUserAsk: 'Add a cart' })] },
  })
  const onNextPrompt = vi.fn()
  islandMembers(character.client).onGuideNextPrompt(onNextPrompt)
  const { suggestPrompt } = codingWorkMembers(island.client)

  expect(await suggestPrompt(ASK, 'session-1')).toEqual({ ok: false })
  getCurrentSession.mockResolvedValue({} as never)
  await expect(suggestPrompt(ASK, 'session-2')).rejects.toThrow('has ended')
  // Neither the signed-out ask nor the one for an unknown session may have reached the page.
  expect(onNextPrompt).not.toHaveBeenCalled()
  expect(await suggestPrompt(ASK, 'session-1')).toEqual({ ok: true })
  const session = { subject: 'Claude Code in shop', history: expect.stringContaining('Add a cart') }
  // Comparing all calls also proves that the ask arrived exactly once.
  expect(onNextPrompt.mock.calls).toEqual([[ASK, { target: 'claude-code', session }]])
  getCharacterWindow.mockReturnValue(null)
  await expect(suggestPrompt(ASK, 'session-1')).rejects.toThrow('not there')
})

// Each pattern ends in $, so the report or question must be the last thing in the history.
it.each([
  [{ state: 'working' }, /It is still working\.$/],
  [{}, /It stopped without a report\.$/],
  [{ doneSummary: 'The cart is ready.' }, /It has finished, and reports:\nThe cart is ready\.$/],
  [
    {
      state: 'awaiting_input',
      question: { text: 'Which color?', options: [{ label: 'Red', description: '' }] },
    },
    /It waits for the answer to this question:\nWhich color\?\n- Red$/,
  ],
] as const)('tells how a session ended: %j', (fields, end) => {
  expect(promptSession(sampleSession(fields as object)).history).toMatch(end)
})

it('keeps the history within the length that the prompt writer takes', () => {
  // This is 5,000 characters. Used in two asks, the summary and 24 activity lines, it makes about
  // 135,000 in all.
  const long = 'word '.repeat(1000)
  const session = promptSession(
    sampleSession({
      firstUserAsk: `First ${long}`,
      lastUserAsk: long,
      doneSummary: long,
      recentActivity: Array.from({ length: 24 }, (_, at) => ({ at, line: long })),
    }),
  )
  const request = { ask: ASK, memory: '', skills: [], recentConversation: [] }
  // The request body must hold the session unchanged, so a session that the writer shortens would
  // fail here.
  expect(promptGuideBody({ ...request, session }).session).toEqual(session)
})
