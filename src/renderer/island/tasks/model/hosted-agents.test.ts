/*
 * Checks that a running task turns to waiting only while a matching hosted agent asks something.
 */
import { expect, it } from 'vitest'
import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { sampleTask } from '../task.testing.ts'
import { withAgentQuestions } from './hosted-agents.ts'

const session = {
  agent: 'claude-code',
  projectPath: '/code/shop',
  hostedByJarn: true,
  state: 'awaiting_input',
  question: { text: 'May Claude Code run "npm publish"?', options: [] },
} as unknown as AgentSession
const task = sampleTask({ provider: 'claude', projectPath: '/code/shop' })

// Each row lays its fields over the asking session. The empty row leaves the match whole; each
// other row changes one field, which alone must keep the task running.
it.each<[string, Partial<AgentSession>, string]>([
  ['asks', {}, 'waiting_for_input'],
  ['works', { state: 'working' }, 'running'],
  ['runs in another project', { projectPath: '/code/blog' }, 'running'],
  ["runs in the user's own terminal", { hostedByJarn: undefined }, 'running'],
])('shows the task of an agent that %s', (_what, fields, status) => {
  const [shown] = withAgentQuestions([task], [{ ...session, ...fields }])
  expect(shown!.status).toBe(status)
})
