import { expect, it } from 'vitest'
import { serviceForTests } from '../../practice/service/service.testing.ts'
import type { WorkerTurnRequest, WorkerTurnResponse } from '../../src/shared/backend/protocol/worker-turn.ts'
import { parseCrewPlan } from '../../src/shared/crews/plan-tool.ts'
import { MEMORY_REFERENCE_HEAD } from '../../src/shared/tasks/memory-reference.ts'
import { CREW_ANSWER_PROMPT, CREW_PLAN_PROMPT } from '../prompts/crew-lead.ts'

const service = serviceForTests()
const GOAL = 'run npm test'
const TOOLS = ['run_command', 'write_file', 'ask_user']

async function turn(more: Partial<WorkerTurnRequest> = {}) {
  const messages = [{ role: 'user' as const, content: `${GOAL}\n\nProject root: /copy.` }]
  const response = await service.call('/functions/v1/desktop-worker-turn', {
    token: await service.token(),
    body: { taskId: 't', goal: GOAL, tools: TOOLS, messages, ...more } satisfies WorkerTurnRequest,
  })
  return { status: response.status, reply: (await response.json()) as WorkerTurnResponse }
}

it('offers the tools of the run and returns the calls with their cost', async () => {
  const { reply } = await turn()
  expect(reply).toMatchObject({
    stopReason: 'tool_use',
    content: [{ type: 'tool_use', name: 'run_command', input: { command: 'npm', args: ['test'] } }],
  })
  expect(reply.usage.costUsd).toBeGreaterThan(0)
  const [request] = service.model.requests('worker')
  expect(request!.body.tools.map(({ name }) => name)).toEqual(['write_file', 'run_command', 'ask_user'])
})

it('describes only what the run has', async () => {
  const promptOf = async (more: Partial<WorkerTurnRequest>) => {
    await turn(more)
    return service.model.requests('worker').at(-1)!.system
  }
  const search = { name: 'mail_search', input_schema: { type: 'object' as const } }
  const services = await promptOf({ tools: [], connectorTools: [search] })
  expect(services).toContain('# Connected services')
  expect(services).not.toContain('# The project')
  const project = await promptOf({ instructionBundle: { files: [{ path: 'AGENTS.md', text: 'Use tabs.' }] } })
  expect(project).toMatch(/# The project\n.*## AGENTS.md\nUse tabs\./s)
  expect(project).not.toContain('# Connected services')
})

it('lets the model server cache the conversation, but not the memories that only this turn has', async () => {
  const text = (value: string) => ({ type: 'text', text: value })
  await turn({
    messages: [{ role: 'user', content: [text(GOAL), text(`${MEMORY_REFERENCE_HEAD}\nlikes tabs`)] }],
  })
  const [message] = service.model.requests('worker')[0]!.body.messages
  expect(message!.content.map(({ cache_control: mark }) => mark !== undefined)).toEqual([true, false])
})

it('asks once more for a call that its tool could not read', async () => {
  service.model.queue(
    { kind: 'worker', calls: [{ name: 'run_command', input: { program: 'ls' } }] },
    { kind: 'worker', calls: [{ name: 'run_command', input: { command: 'ls' } }] },
  )
  const { reply } = await turn()
  expect(reply.content).toMatchObject([{ input: { command: 'ls' } }])
  const repair = service.model.requests('worker').at(-1)!
  expect(repair.text).toContain('command')
  expect(repair.text).toContain('Write your whole reply again')
})

it('passes on that the model is overloaded', async () => {
  service.model.queue({ kind: 'worker', status: 529 })
  expect((await turn()).status).toBe(503)
})

it('has the lead of a crew plan with one tool, and write its answer without any', async () => {
  const crewId = 'c'
  const messages = [{ role: 'user' as const, content: 'compare Larch and Elm, and build a prototype' }]
  const { reply } = await turn({
    ...{ tools: [], messages },
    crew: { role: 'lead_plan', crewId, surfaces: ['terminal'] },
  })
  expect(parseCrewPlan(reply.content)?.workers).toHaveLength(3)
  const [plan] = service.model.requests('crew_plan')
  expect(plan!.body.tools.map(({ name, description }) => [name, description])).toEqual([
    ['crew_plan', 'Starts the workers. Surfaces on this computer: terminal.'],
  ])
  await turn({ tools: [], messages, crew: { role: 'lead_synthesis', crewId } })
  const [answer] = service.model.requests('text')
  expect([plan!.system, answer!.system]).toEqual([CREW_PLAN_PROMPT, CREW_ANSWER_PROMPT])
})
