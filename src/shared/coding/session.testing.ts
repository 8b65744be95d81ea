/*
 * Supplies a complete, finished session for tests, which pass just the fields that matter to them.
 */
import type { AgentSession } from './live-work.ts'

/**
 * `fields` is spread last, so it wins over the defaults, even with an explicit undefined;
 * `subagents` is replaced whole, not merged.
 */
export const sampleSession = (fields: Partial<AgentSession> = {}): AgentSession => ({
  sessionId: 'session-1',
  agent: 'claude-code',
  projectPath: '/code/shop',
  projectName: 'shop',
  model: '',
  hostApp: '',
  state: 'done',
  question: null,
  currentTool: '',
  firstUserAsk: '',
  lastUserAsk: '',
  lastMessage: '',
  doneSummary: '',
  turnEnded: true,
  subagents: [],
  recentActivity: [],
  startedAt: 1,
  updatedAt: 1,
  ...fields,
})
