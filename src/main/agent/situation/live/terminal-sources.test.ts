import { expect, it } from 'vitest'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import { createTerminalSources } from './terminal-sources.ts'

it('names the repository of the newest session that has a branch', async () => {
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
