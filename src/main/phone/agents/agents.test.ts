import { expect, onTestFinished, test, vi } from 'vitest'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import type { PhoneEvent } from '../phone-event.ts'
import { agentCard } from './agent-card.ts'
import { createPhoneAgents } from './agents.ts'

const session = (fields: Partial<AgentSession> = {}): AgentSession => ({
  sessionId: 's1',
  agent: 'codex',
  projectPath: '/shop',
  projectName: 'shop',
  model: '',
  hostApp: 'Terminal',
  state: 'done',
  question: null,
  currentTool: 'Bash npm test',
  firstUserAsk: 'add a cart',
  lastUserAsk: 'fix the test',
  lastMessage: '',
  doneSummary: '',
  turnEnded: true,
  subagents: [],
  recentActivity: [],
  startedAt: 0,
  updatedAt: 5,
  ...fields,
})
const asked = {
  text: 'Run it?',
  options: ['a', 'b', 'c', 'd', 'e'].map((label) => ({ label, description: '' })),
}

test.each([
  [{ doneSummary: 'All tests pass.' }, { state: 'idle', question: undefined, doing: undefined }],
  [{ state: 'working' }, { state: 'working', doing: 'Bash npm test' }],
  [
    { doneSummary: 'Version 2.1 is built. Shall I publish it? ' },
    { state: 'needs_you', question: { prompt: 'Shall I publish it?', options: [] } },
  ],
  [
    { state: 'awaiting_input', question: asked },
    { state: 'needs_you', question: { prompt: 'Run it?', options: ['a', 'b', 'c', 'd'] } },
  ],
] as const)('shows a session with %j', (fields, card) => {
  expect(agentCard(session(fields as Partial<AgentSession>))).toMatchObject(card)
})

test('sends the list when it has changed or is old, without the agents of background tasks', async () => {
  vi.useFakeTimers({ now: new Date('2026-01-01T12:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  const events: PhoneEvent[] = []
  let sessions = [session(), session({ sessionId: 'own', hostedByJarn: true })]
  const agents = createPhoneAgents({
    getAgentSessions: async () => sessions,
    sendFollowUp: async () => {},
    emit: (event) => events.push(event),
    connectedName: () => 'Phone',
  })
  agents.watchAgents()
  await vi.advanceTimersByTimeAsync(5000)
  expect(events).toMatchObject([{ type: 'agents.list', sessions: [{ id: 's1' }] }])
  sessions = [session({ state: 'working' })]
  await vi.advanceTimersByTimeAsync(4000)
  expect(events).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(events).toHaveLength(2)
})

test('passes a reply on, and reports why one was not sent', async () => {
  const events: PhoneEvent[] = []
  const sent: string[] = []
  const agents = createPhoneAgents({
    getAgentSessions: async () => [session(), session({ sessionId: 'stuck' })],
    async sendFollowUp({ sessionId }, text) {
      if (sessionId === 'stuck') throw new Error('It waits for an answer.')
      sent.push(text)
    },
    emit: (event) => events.push(event),
    connectedName: () => 'Phone',
  })
  for (const id of ['s1', 'gone', 'stuck']) await agents.replyToAgent(id, 'go on')
  expect(sent).toEqual(['go on'])
  expect(events).toEqual([
    { type: 'agents.sent', sessionId: 's1', ok: true, error: undefined },
    { type: 'agents.sent', sessionId: 'gone', ok: false, error: 'That session is no longer running.' },
    { type: 'agents.sent', sessionId: 'stuck', ok: false, error: 'It waits for an answer.' },
  ])
})
