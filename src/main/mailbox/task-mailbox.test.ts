/*
 * Tests the mailbox without IPC: posting rules, delivery of answers, waiting, storage, limits and
 * accounts. Many tests share one path: a question is posted, a route or a result acts on it, and
 * the open questions show what is left. Clocks, limits and accounts are passed in where a test
 * depends on them, and the storage tests reopen the same path to stand for a restart.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import type { MailboxPost } from '../../shared/mailbox/messages.ts'
import { MAILBOX_DATA_BYTES } from './message-rows.ts'
import { createEngineRoute } from './routes.ts'
import { TaskMailbox } from './task-mailbox.ts'

/**
 * Each path gets a directory of its own, which lets a test list the directory and expect nothing
 * but its own file.
 */
const newPath = () => join(mkdtempSync(join(tmpdir(), 'mailbox-')), 'mailbox.json')

/**
 * The source is the prefix of the task id, so 'connector:a' gives 'connector'. A post needs this
 * match, as only a task's owner may ask its question.
 */
const question = (taskId = 'background:1', text = 'Which branch?'): MailboxPost => ({
  taskId,
  source: taskId.split(':')[0] as MailboxPost['source'],
  kind: 'question',
  text,
})

function reopened(path: string) {
  const mailbox = new TaskMailbox({ storagePath: path })
  mailbox.load()
  return mailbox
}

const taken = { delivered: true, detail: 'Taken.' }

// The cases follow the order of the checks. The blank text fails while the message is shaped, the
// unknown owner fails before the source is compared with it, and a user's answer is refused
// because only engine tasks take one through a post.
it.each<[Partial<MailboxPost>, string]>([
  [{ source: 'engine' }, 'Only the background side may post a question for a background task.'],
  [{ taskId: 'somebody:1' }, 'A mailbox task id names its owner'],
  [{ source: 'user', kind: 'answer' }, 'Answer a task through answer(), which delivers it.'],
  [{ text: '  ' }, 'needs a task id, a source, a kind and a text'],
])('refuses the post %j and stores nothing', (changes, message) => {
  const mailbox = new TaskMailbox()
  expect(() => mailbox.post({ ...question(), ...changes })).toThrow(message)
  expect(mailbox.list('background:1')).toEqual([])
})

it('delivers an answer once, and opens the question again when nobody took it', async () => {
  const mailbox = new TaskMailbox()
  const { id } = mailbox.post(question())
  const route = vi.fn().mockRejectedValueOnce(new Error('It is still pausing.')).mockResolvedValue(taken)
  mailbox.route('background', route)

  // The call runs up to its route before it returns a promise, and by then the question is marked
  // as answered. The second answer therefore finds no open question, although the first is still
  // under way.
  const first = mailbox.answer('background:1', ' main ')
  expect(await mailbox.answer('background:1', 'dev')).toMatchObject({
    detail: 'That task has no open question.',
    message: null,
  })
  // The rejection becomes the detail. The mark on the question is removed again, so the third
  // answer can be delivered.
  expect(await first).toMatchObject({
    delivered: false,
    detail: 'It is still pausing. The question is still open.',
    message: { text: 'main', data: { questionId: id, delivered: false } },
  })
  expect(await mailbox.answer('background:1', 'main')).toMatchObject(taken)
  expect(mailbox.openQuestions()).toEqual([])
})

it('tells a late answer what the result says, and closes only the questions before the result', async () => {
  // With a fixed clock all messages have the same time, so only their numbers can tell which came
  // first: the question is 1, the result 2 and the later question 3.
  const mailbox = new TaskMailbox({ now: () => 1000 })
  mailbox.post(question('connector:a'))
  mailbox.closeTask('connector:a', 'Changed.', { data: { lateAnswer: 'Answer the new one.' } })
  expect((await mailbox.answer('connector:a', 'yes')).detail).toBe('Answer the new one.')
  const later = mailbox.post(question('connector:a'))
  expect(mailbox.openQuestions('connector:a')).toEqual([later])
  expect((await mailbox.answer('connector:a', ' ')).detail).toBe('Enter an answer.')
})

it('keeps a question closed when its task ended during the delivery', async () => {
  const mailbox = new TaskMailbox()
  mailbox.post(question('connector:a'))
  mailbox.route('connector', () => {
    mailbox.closeTask('connector:a', 'No answer in time.')
    return { delivered: false, detail: 'Too late.' }
  })
  // The result has a higher number than the question, so the failed delivery does not reopen it
  // and the detail gets no note that it is still open.
  expect((await mailbox.answer('connector:a', 'yes')).detail).toBe('Too late.')
  expect(mailbox.openQuestions()).toEqual([])
})

it('records an answer to a coding agent without a route, and keeps the question answered', async () => {
  const mailbox = new TaskMailbox()
  mailbox.post(question('delegated:7'))
  expect(await mailbox.answer('delegated:7', 'yes')).toMatchObject({
    delivered: false,
    detail: expect.stringContaining('Answer it in its terminal.'),
    message: { text: 'yes' },
  })
  // Without a route the answer returns before the step that reopens a question, so the question
  // stays marked as answered.
  expect(mailbox.openQuestions()).toEqual([])
})

it('hands out copies', () => {
  const mailbox = new TaskMailbox()
  const heard = vi.fn((message) => Object.assign(message, { text: 'changed' }))
  mailbox.subscribe(heard)
  const data = { card: { title: 'One' } }
  const posted = mailbox.post({ ...question(), data })
  data.card.title = 'Two'
  // The listener has changed its copy, the caller's data has changed, and now the returned message
  // changes too. None of this may reach the stored row.
  Object.assign(posted, { text: 'changed' })
  expect(heard).toHaveBeenCalledOnce()
  expect(mailbox.list('background:1')).toMatchObject([
    { text: 'Which branch?', data: { card: { title: 'One' } } },
  ])
})

it('drops data that is too large or circular, and stores the message', () => {
  const mailbox = new TaskMailbox()
  const circular: Record<string, unknown> = {}
  circular.self = circular
  // The text alone fills the limit of 65,536 bytes, and the key, quotes and braces add 11 more.
  // The circular object fails in JSON.stringify, which is caught.
  for (const data of [{ text: 'x'.repeat(MAILBOX_DATA_BYTES) }, circular])
    expect(mailbox.post({ ...question(), data })).not.toHaveProperty('data')
})

it('ends a wait with the first reply after the given message, with the abort, or with the time-out', async () => {
  const mailbox = new TaskMailbox()
  const { seq } = mailbox.post(question('engine:1'))
  // Without afterSeq a wait looks only at messages that come later, so it needs to start before
  // the reply is posted.
  const waiting = mailbox.waitFor('engine:1', ['answer'], { timeoutMs: 60_000 })
  const stopped = new AbortController()
  const aborted = mailbox.waitFor('engine:1', ['result'], { timeoutMs: 60_000, signal: stopped.signal })
  const reply = mailbox.post({ ...question('engine:1', 'main'), kind: 'answer', source: 'user' })
  expect(await waiting).toEqual(reply)
  expect(await mailbox.waitFor('engine:1', ['answer'], { afterSeq: seq })).toEqual(reply)
  // The reply itself is not after its own number. No time-out is given, so the wait ends with null
  // at the next timer turn.
  expect(await mailbox.waitFor('engine:1', ['answer'], { afterSeq: reply.seq })).toBeNull()
  stopped.abort()
  expect(await aborted).toBeNull()
})

it('keeps the questions of tasks over a restart, but neither those of asks nor the texts of writes', () => {
  const path = newPath()
  const first = reopened(path)
  const asked = first.post(question('engine:1'))
  const kept = first.post(question('background:1'))
  first.post(question('connector:a', 'Send the letter?'))
  // Connector messages are filtered out before each save, so the text stays in memory only.
  expect(readFileSync(path, 'utf8')).not.toContain('letter')

  const second = reopened(path)
  expect(second.openQuestions()).toEqual([kept])
  // Loading adds this result for the ask's open question, because no paused run is left to take an
  // answer.
  expect(second.list('engine:1').at(-1)).toMatchObject({
    kind: 'result',
    source: 'system',
    text: 'Jarn restarted before this question was answered.',
    data: { questionId: asked.id },
  })
  expect(second.post(question('background:2')).seq).toBeGreaterThan(kept.seq)
})

it('moves a damaged file aside and drops malformed rows', () => {
  const path = newPath()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeFileSync(path, '{"messages":{}}')
  expect(reopened(path).openQuestions()).toEqual([])
  // The fresh mailbox is empty and loading saves nothing then, so only the file that was moved
  // aside is left.
  expect(readdirSync(join(path, '..'))).toEqual([expect.stringMatching(/^mailbox\.json\.invalid-\d+$/)])

  const row = { ...question(), id: 'a', at: Date.now() }
  // The rows have no number and are numbered 1 and 2 in file order. The third has an unknown kind
  // and is dropped.
  writeFileSync(path, JSON.stringify({ messages: [row, { ...row, id: 'b' }, { ...row, kind: 'order' }] }))
  expect(reopened(path).openQuestions()).toMatchObject([
    { id: 'a', seq: 1 },
    { id: 'b', seq: 2 },
  ])
})

it('drops the least active tasks, progress notes before questions, and expired tasks', () => {
  let now = 0
  const mailbox = new TaskMailbox({ cap: 2, taskLimit: 2, ttlMs: 1000, now: () => now })
  const note = (text: string) => ({ ...question('background:1', text), kind: 'progress' as const })
  const asked = mailbox.post(question('background:1'))
  mailbox.post(note('one'))
  const last = mailbox.post(note('two'))
  // Three messages exceed the cap of 2. The older note goes first, although the question is older
  // still.
  expect(mailbox.list('background:1')).toEqual([asked, last])
  mailbox.post(question('background:2'))
  mailbox.post(question('background:3'))
  expect(mailbox.openQuestions().map(({ taskId }) => taskId)).toEqual(['background:2', 'background:3'])
  // The limit is now 1001 - 1000 = 1, so tasks last active at 0 have expired. At 1000 they would
  // still be kept.
  now = 1001
  const fresh = mailbox.post(question('background:4'))
  expect(mailbox.openQuestions()).toEqual([fresh])
})

it.each([
  [
    (ack: (woke: boolean) => void) => ack(true),
    taken.delivered,
    'The paused task is picking up your answer.',
  ],
  [(ack: (woke: boolean) => void) => ack(false), false, 'No task is paused under that id any more.'],
  [() => {}, false, 'Jarn did not confirm the answer in time.'],
  [() => false, false, 'Jarn is not open to take the answer.'],
])('reports what the character page did with an answer, case %#', async (page, delivered, detail) => {
  const mailbox = new TaskMailbox()
  const engine = createEngineRoute({
    timeoutMs: 20,
    // A page that returns nothing counts as reached, and only false means that it is not there.
    // The acknowledgement comes in a microtask, after the send has returned.
    send: ({ ackId }) => page((woke) => queueMicrotask(() => engine.ack(ackId, woke))) ?? true,
  })
  mailbox.route('engine', engine.route)
  mailbox.post(question('engine:5'))
  const outcome = await mailbox.answer('engine:5', 'main')
  expect(outcome).toMatchObject({ delivered, detail: expect.stringContaining(detail) })
  expect(mailbox.openQuestions()).toHaveLength(delivered ? 0 : 1)
  expect(engine.ack('unknown', true)).toBe(false)
})

it("shows and erases an account's own messages only, and keeps the way of the answers to the others", async () => {
  const account = { id: 'ada' }
  const mailbox = new TaskMailbox({ account: () => account.id })
  mailbox.route('background', () => ({ delivered: true, detail: '' }))
  mailbox.post({ ...question('background:a'), account: 'ada' })
  account.id = 'bob'
  // The account given with a post wins over the one signed in, so this question belongs to ada
  // although bob is signed in.
  mailbox.post({ ...question('background:b'), account: 'ada' })
  mailbox.closeTask('background:c')
  expect(mailbox.openQuestions()).toEqual([])
  // This removes only the result that bob's account got from closeTask. The two questions belong
  // to ada and are open as well.
  mailbox.erase()
  expect(mailbox.list('background:c')).toEqual([])
  account.id = 'ada'
  expect(mailbox.openQuestions().map(({ taskId }) => taskId)).toEqual(['background:a', 'background:b'])
})

it('deletes what the given tasks have posted, or all, except for open questions', () => {
  const mailbox = new TaskMailbox()
  for (const taskId of ['engine:a', 'engine:b', 'background:c']) {
    mailbox.post(question(taskId))
    mailbox.closeTask(taskId)
  }
  mailbox.post(question('engine:open'))
  const left = () =>
    ['engine:a', 'engine:b', 'background:c', 'engine:open'].filter((id) => mailbox.list(id).length > 0)
  // The open question survives even though its task is named, so its answer can still find the way
  // back.
  mailbox.erase(['engine:a', 'background:c', 'engine:open'])
  expect(left()).toEqual(['engine:b', 'engine:open'])
  mailbox.erase()
  expect(left()).toEqual(['engine:open'])
})
