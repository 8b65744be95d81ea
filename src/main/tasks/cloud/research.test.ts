/*
 * Checks the research function in two ways: over HTTP against the practice service, and against
 * replies scripted in the test. The scripted tests replace the session call with a fake, which
 * lets them compare the exact order of requests and the message of each failure. Console logging
 * is silenced before each test and restored after it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../../practice/service/service.testing.ts'
import { DEFAULT_SETTINGS } from '../../../../practice/service/settings.ts'
import type { WorkerSessionReply } from '../../../shared/backend/protocol/worker-session.ts'
import { createResearch } from './research.ts'
import { type CallSession, createSessionClient } from './session-client.ts'

const service = serviceForTests({ cloudAgents: true })
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

/**
 * The controller is not kept, so this signal never aborts.
 */
const { signal } = new AbortController()
const researchWith = (call: CallSession) => createResearch({ call, askIdOf: () => 'ask-1' })

it('answers a question from the web, within the sites that were named', async () => {
  const research = researchWith(
    createSessionClient({
      supabaseUrl: `http://127.0.0.1:${service.port}`,
      supabaseAnonKey: DEFAULT_SETTINGS.publicKey,
      getAccessToken: service.token,
    } as never),
  )
  const question = 'What does the Larkspur kettle cost?'
  expect(await research('task', question, [], signal)).toContain('https://larkspur-goods.com/')
  expect(await research('task', question, ['elsewhere.example'], signal)).toBe(
    'The researcher found nothing conclusive.',
  )
})

const managed = (reply: Partial<WorkerSessionReply>): WorkerSessionReply => ({
  provider: 'managed',
  ...reply,
})

it('refuses the calls of the researcher, and deletes its session at the end', async () => {
  const requests: object[] = []
  const replies = [
    managed({ status: 'running' }),
    managed({
      status: 'tool_use',
      calls: [
        { id: 'a', name: 'ask_user' },
        { id: 'b', name: 'read_file' },
      ],
    }),
    managed({ status: 'end_turn', text: ' 42 ' }),
  ]
  // Each request takes the next scripted reply: start, segment, then tool_result. The fourth
  // request is the delete, which finds the queue empty and gets a bare managed reply.
  const research = researchWith(async (request) => {
    requests.push(request)
    return replies.shift() ?? managed({})
  })
  expect(await research('task', 'Why?', [], signal)).toBe('42')
  const taskId = expect.stringMatching(/^task:research:\w{8}$/)
  // The research function does not wait for its delete, but the fake records a request as soon as
  // it is called, so the delete is already listed when the answer arrives.
  expect(requests).toEqual([
    { op: 'start', role: 'researcher', taskId, parentTaskId: 'task', goal: 'Why?', askId: 'ask-1' },
    { op: 'segment', taskId },
    {
      op: 'tool_result',
      taskId,
      results: [
        { id: 'a', isError: true, content: expect.stringContaining('No user is available') },
        { id: 'b', isError: true, content: 'The tool read_file is not available to the researcher.' },
      ],
    },
    { op: 'delete', taskId },
  ])
})

// The one reply of a row answers every request, the start included. The running row thus polls
// until the loop gives up, and 1234 cents must read as $12.34.
it.each([
  [{ provider: 'local' }, 'Research is not available right now'],
  [managed({ status: 'terminated', error: 'out of memory' }), 'Research stopped: out of memory'],
  [managed({ status: 'budget_reached', listCostCents: 1234 }), 'its $12.34 cost net'],
  [managed({ status: 'running' }), 'Research did not finish.'],
] as const)('fails with a reason after %j', async (reply, message) => {
  await expect(researchWith(async () => reply)('task', 'Why?', [], signal)).rejects.toThrow(message)
})
