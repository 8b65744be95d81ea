/*
 * Checks the three session readers against a fixed list of three Codex sessions, one fixed tab
 * output and one fixed front window. The expected strings pin the exact wording and order of the
 * context, so a change to a label or separator shows up here.
 */
import { expect, it } from 'vitest'
import { sampleSession } from '../../../../shared/coding/session.testing.ts'
import { createSessionReaders, type ReadAgentSession } from './session-readers.ts'

/**
 * With equal lastMessage and doneSummary the context has no summary line, and the empty
 * projectName makes it fall back to the folder's last segment, "harbor".
 */
const session = (sessionId: string, given: Partial<ReadAgentSession>): ReadAgentSession => ({
  ...sampleSession({ sessionId, agent: 'codex', projectPath: '/Users/ada/harbor', projectName: '' }),
  hostApp: 'Terminal',
  state: 'working',
  lastUserAsk: `ask of ${sessionId}`,
  pid: 9,
  lastMessage: 'Done.',
  doneSummary: 'Done.',
  ...given,
})

const { sessionText, sessionTail, sessionTailByTarget } = createSessionReaders({
  agentSessions: () => [
    session('old', { tty: '/dev/ttys001', recentActivity: [{ at: 1, line: 'read a.ts' }] }),
    session('new', { updatedAt: 2, projectPath: '/Users/ada/lantern' }),
    session('ended', { updatedAt: 3, pid: undefined }),
  ],
  terminalText: async () => '$ npm test',
  userFront: async () => ({ app: 'Terminal', title: 'harbor — claude fix the tests' }),
})

it("joins an agent's context with its own tab's output, and never with the front tab's", async () => {
  const handle = { kind: 'session', app: 'Terminal', sessionId: 'old' } as const
  const context =
    'session: harbor · (/Users/ada/harbor) · state=working\nlatest user ask: ask of old\nrecent activity:\n- read a.ts\nagent: Done.'
  expect(await sessionText({ ...handle, tty: 'ttys001' })).toBe(
    `[Session context]\n${context}\n\n[Live terminal output]\n$ npm test`,
  )
  expect(await sessionText(handle)).toBe(context)
})

it('finds the last prompt of the agent on a tty', async () => {
  expect(await sessionTail({ kind: 'session', app: 'Terminal', tty: 'ttys001' })).toMatchObject({
    last_human: 'ask of old',
    live: true,
  })
})

// Codex matches old and new, and new wins by updatedAt; ended has no pid. No Claude session
// exists, so claude-code falls through to the window title. A bare "harbor" is neither an agent
// nor a path.
it.each([
  ['Codex', 'ask of new'],
  ['~/harbor/', 'ask of old'],
  ['claude-code', 'fix the tests'],
  ['harbor', undefined],
])('finds for the target %s the prompt %j', async (target, prompt) => {
  expect((await sessionTailByTarget(target))?.last_human).toBe(prompt)
})
