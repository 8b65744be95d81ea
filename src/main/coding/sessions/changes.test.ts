import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { sampleSession } from '../../../shared/coding/session.testing.ts'
import { TaskMailbox } from '../../mailbox/task-mailbox.ts'
import { sessionAttentionTransitions } from './attention.ts'
import { createLateSummons } from './late-summons.ts'
import { syncSessionMailbox } from './mailbox-mirror.ts'
import { cleanSessionName, sessionNameBody } from './names/fetch-name.ts'
import { createSessionNamer } from './names/namer.ts'
import { createSessionWatch } from './watch.ts'

const waiting = sampleSession({ state: 'awaiting_input', question: { text: 'Red or blue?', options: [] } })
const working = sampleSession({ state: 'working', turnEnded: false })
const done = sampleSession({ doneSummary: 'The cart is ready.' })

it.each<[string, AgentSession[], string[][]]>([
  ['asks after it worked', [working, waiting, waiting], [[], ['session-1'], []]],
  ['already asks when it is found', [waiting], [[]]],
  ['pauses before its turn ends', [working, { ...done, turnEnded: false }, done], [[], [], ['session-1']]],
  ['was prompted by another agent', [working, { ...done, turnPrompt: 'agent' }], [[], []]],
])('tells once that the user is needed by a session that %s', (_what, lists, expected) => {
  let states: ReadonlyMap<string, AgentSession['state']> = new Map()
  const ids = lists.map((session) => {
    const transitions = sessionAttentionTransitions(states, [session])
    states = transitions.next
    return transitions.ids
  })
  expect(ids).toEqual(expected)
})

it('calls the user to a question once they have left the terminal without an answer', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const summon = vi.fn()
  let [sessions, inTerminal] = [[waiting], true]
  const late = createLateSummons({ sessions: () => sessions, isInTerminal: async () => inTerminal, summon })
  late.hold([waiting])
  await vi.advanceTimersByTimeAsync(20_000)
  expect(summon).not.toHaveBeenCalled()
  inTerminal = false
  await vi.advanceTimersByTimeAsync(20_000)
  expect(summon.mock.calls).toEqual([[[waiting]]])

  late.hold([waiting])
  sessions = [working]
  await vi.advanceTimersByTimeAsync(20_000)
  expect([summon.mock.calls.length, vi.getTimerCount()]).toEqual([1, 0])
})

it('reports a session that pauses before its turn ends as a working one', () => {
  const paused = { ...done, turnEnded: false }
  const { next } = sessionAttentionTransitions(new Map(), [working])
  expect(sessionAttentionTransitions(next, [paused]).current).toEqual([{ ...paused, state: 'working' }])
  expect(sessionAttentionTransitions(next, [done]).current).toEqual([done])
})

it('posts each question and result once, and closes a question that was answered in the terminal', () => {
  const mailbox = new TaskMailbox()
  for (const session of [waiting, waiting, working, waiting, done, done])
    syncSessionMailbox(mailbox, [session])
  expect(mailbox.list('delegated:session-1').map(({ kind, text }) => `${kind}: ${text}`)).toEqual([
    'question: Red or blue?',
    'answer: Resolved in the terminal.',
    'question: Red or blue?',
    'answer: Resolved in the terminal.',
    'result: The cart is ready.',
  ])
})

it('closes the question of an agent that has ended, and no other', () => {
  const mailbox = new TaskMailbox()
  const other = {
    taskId: 'background:1',
    source: 'background',
    kind: 'question',
    text: 'Which file?',
  } as const
  mailbox.post(other)
  syncSessionMailbox(mailbox, [waiting])
  expect(mailbox.openQuestions()).toHaveLength(2)
  syncSessionMailbox(mailbox, [])
  expect(mailbox.openQuestions()).toMatchObject([other])
})

it('posts a result once that holds marks for the direction of its text', () => {
  const mailbox = new TaskMailbox()
  const called = { ...done, doneSummary: 'I noted \u202a+47 900 00 000\u202c.' }
  for (const session of [called, called]) syncSessionMailbox(mailbox, [session])
  expect(mailbox.list('delegated:session-1')).toHaveLength(1)
})

it('rescans when an agent writes, keeps the list when a scan fails, and emits only what changed', async () => {
  const root = tempFolder()
  const scan = vi.fn(async () => [working])
  const onChange = vi.fn()
  const watch = createSessionWatch({
    power: { idleSeconds: () => 0 },
    roots: [root, join(root, 'none')],
    scan,
    onChange,
  })
  onTestFinished(watch.stop)
  watch.start()
  await soon.passes(() => expect(onChange).toHaveBeenCalledOnce())

  scan.mockRejectedValueOnce(new Error('no disk'))
  expect(await watch.refresh()).toEqual([working])
  scan.mockResolvedValue([waiting])
  mkdirSync(join(root, 'project'))
  writeFileSync(join(root, 'project', 'a.jsonl'), '{}')
  await soon.passes(() => expect(onChange).toHaveBeenCalledTimes(2))
  await watch.refresh()
  expect(onChange.mock.calls).toEqual([[[working]], [[waiting]]])
})

it('asks for one name for each summary, and keeps the names across restarts', async () => {
  const cachePath = join(tempFolder(), 'names.json')
  const fetchName = vi.fn(async ({ doneSummary }: AgentSession) => (doneSummary ? 'Add a cart' : ''))
  const onNamed = vi.fn()
  const namer = createSessionNamer({ cachePath, fetchName, onNamed })
  for (const session of [working, done, done]) namer.observe([session])
  await soon.passes(() => expect(onNamed).toHaveBeenCalledOnce())
  namer.observe([done])
  expect(fetchName).toHaveBeenCalledOnce()

  const restarted = createSessionNamer({ cachePath, fetchName, onNamed })
  expect(restarted.withTitles([done])).toMatchObject([{ title: 'Add a cart' }])
  expect(existsSync(cachePath) && readFileSync(cachePath, 'utf8')).not.toContain('ready')
})

it('drops a name that arrives after a newer summary', async () => {
  const replies = new Map<string, (name: string) => void>()
  const namer = createSessionNamer({
    cachePath: join(tempFolder(), 'names.json'),
    fetchName: ({ doneSummary }) => new Promise((resolve) => replies.set(doneSummary, resolve)),
    onNamed() {},
  })
  namer.observe([done])
  namer.observe([{ ...done, doneSummary: 'The totals are right.' }])
  replies.get('The totals are right.')!('Fix the totals')
  replies.get('The cart is ready.')!('Add a cart')
  await soon.passes(() => expect(namer.withTitles([done])).toMatchObject([{ title: 'Fix the totals' }]))
})

it.each([
  ['Title: “Fix login redirect”.', 'Fix login redirect'],
  ['fix the login — again', 'Fix the login again'],
  ['Two\nlines here', ''],
  ['A name that goes on for much longer than any row of the list', ''],
])('cleans the name %j', (raw, name) => {
  expect(cleanSessionName(raw)).toBe(name)
})

it('sends no secrets and home folders to have a session named', () => {
  const secret = 'sk-ant-api03-AbCdEfGhIjKlMnOpQrStUvWxYz0123456789'
  const body = sessionNameBody({
    ...done,
    lastUserAsk: `Use the key ${secret}`,
    recentActivity: [{ at: 1, line: 'Bash cat /Users/ada/.env' }],
  })
  expect(JSON.stringify(body)).not.toMatch(/sk-ant|ada/)
  expect(body.doneSummary).toBe('The cart is ready.')
})
