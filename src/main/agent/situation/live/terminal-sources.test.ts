/*
 * Runs `git` and `agentSessions` against hand-made objects that hold just the members these
 * readers touch, hence the casts.
 */
import { expect, it } from 'vitest'
import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import { createTerminalSources } from './terminal-sources.ts'

it('names the repository of the newest session that has a branch', async () => {
  // The empty branch rules out the first session, and the search stops at the second, so `old` is
  // never reached. Its two dirty files become `dirty: true`.
  const sessions = [
    { branch: '', dirtyFiles: 0, projectName: 'notes' },
    { branch: 'main', dirtyFiles: 2, projectName: 'site' },
    { branch: 'old', dirtyFiles: 0, projectName: 'shop' },
  ]
  const terminals = { getActiveWorkContext: async () => ({ sessions }) } as unknown as Terminals
  const { git } = createTerminalSources(terminals, {
    liveAgentSessions: () => [],
    sessionNowFor: async () => null,
  })
  expect(await git()).toEqual({ branch: 'main', dirty: true, repo: 'site' })
})

it.each([
  ['I need other settings.\nOverwrite config.yml? (y/n)', 'Overwrite config.yml? (y/n)'],
  ['Why did it fail? The date was wrong. It works now.', undefined],
])('tells what an agent asks at the end of "%s"', async (lastMessage, asks) => {
  // Without a `question`, the state `done` makes the reader search the end of the message. Only a
  // bracketed group such as `(y/n)` may follow the question mark, so the second row's later
  // sentences leave `asks` out.
  const session = { sessionId: '1', agent: 'codex', state: 'done', projectPath: '/code/blog', lastMessage }
  const terminals = { processes: { list: async () => [] } } as unknown as Terminals
  const { agentSessions } = createTerminalSources(terminals, {
    liveAgentSessions: () => [session as AgentSession],
    sessionNowFor: async () => null,
  })
  expect((await agentSessions())[0]?.asks).toBe(asks)
})
