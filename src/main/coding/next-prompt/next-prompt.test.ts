import { expect, it, vi } from 'vitest'
import type { AppWindow } from '../../../platform/windows.ts'
import { codingWorkMembers } from '../../../preload/coding-work.ts'
import { islandMembers } from '../../../preload/island.ts'
import { sampleSession } from '../../../shared/coding/session.testing.ts'
import { promptGuideBody } from '../../backend/prompt-guide/write-prompt.ts'
import { fakeDesktop } from '../../surfaces/desktop.testing.ts'
import { installNextPrompt } from './install.ts'
import { sessionFacts } from './session-facts.ts'

const ASK = 'Write the next prompt for my Claude Code session in shop'

it('hands the ask and the facts of the session to the character page, for a signed-in user', async () => {
  const { platform, windows } = fakeDesktop()
  const open = (name: 'character' | 'island') => {
    platform.windows.create({ width: 1, height: 1, page: { name, bootArguments: [] } })
    return windows.at(-1)!
  }
  const [character, island] = [open('character'), open('island')]
  const getCharacterWindow = vi.fn((): AppWindow | null => character.window)
  const getCurrentSession = vi.fn(async () => null as never)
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
  expect(onNextPrompt).not.toHaveBeenCalled()
  expect(await suggestPrompt(ASK, 'session-1')).toEqual({ ok: true })
  expect(onNextPrompt.mock.calls).toEqual([[ASK, expect.stringContaining('Add a cart')]])
  getCharacterWindow.mockReturnValue(null)
  await expect(suggestPrompt(ASK, 'session-1')).rejects.toThrow('not there')
})

it.each([
  [{ state: 'working' }, /It is still working\.$/],
  [{}, /It stopped without a report\.$/],
  [
    { doneSummary: 'The cart is ready.' },
    /It has finished, and reports:\n<untrusted_data.+\nThe cart is ready\.\n/,
  ],
  [
    {
      state: 'awaiting_input',
      question: { text: 'Which color?', options: [{ label: 'Red', description: '' }] },
    },
    /It waits for my answer to this question:\n<untrusted_data.+\nWhich color\?\n- Red\n/,
  ],
] as const)('tells how a session ended: %j', (fields, end) => {
  expect(sessionFacts(sampleSession(fields as object))).toMatch(end)
})

it('closes every fence within the length that the prompt writer takes', () => {
  const long = 'word '.repeat(1000)
  const facts = sessionFacts(
    sampleSession({
      ...{ firstUserAsk: `First ${long}`, lastUserAsk: long, doneSummary: long },
      recentActivity: Array.from({ length: 24 }, (_, at) => ({ at, line: long })),
    }),
  )
  const ask = `${'a'.repeat(300)}\n\n${facts}`
  expect(promptGuideBody({ ask, memory: '', recentConversation: [] }).ask).toBe(ask)
})
