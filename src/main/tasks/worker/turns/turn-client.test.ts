/*
 * Runs the turn client against a local practice service instead of a real model. The first test
 * drives a whole background worker, whose tools act on real files in a scratch folder, until a
 * failing script is mended. The others call single turns and check how queued model failures, a
 * dead port, a missing sign-in and an unfinished goal reach the caller. The tests share one
 * service and its reply queue, so the turns are awaited one after another.
 */
import { execFile } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, it } from 'vitest'
import { serviceForTests } from '../../../../../practice/service/service.testing.ts'
import { DEFAULT_SETTINGS } from '../../../../../practice/service/settings.ts'
import type { WorkerTool } from '../../contract/worker-tool.ts'
import { scratchFolder } from '../../runtime/runtime.testing.ts'
import { runBackgroundWorker } from '../run-worker.ts'
import { createWorkerTurn } from './turn-client.ts'

const service = serviceForTests()
const { signal } = new AbortController()

const turnOf = (port = service.port, getAccessToken = service.token) =>
  createWorkerTurn({
    supabaseUrl: `http://127.0.0.1:${port}`,
    supabaseAnonKey: DEFAULT_SETTINGS.publicKey,
    getAccessToken,
  })
const request = {
  taskId: 't',
  goal: 'g',
  messages: [{ role: 'user' as const, content: 'run ls' }],
  tools: ['run_command'],
}

it('mends a failing test through the service', async () => {
  const root = scratchFolder()
  const write = (name: string, text: string) => writeFileSync(join(root, name), text)
  write('package.json', '{"type":"module","scripts":{"test":"node total.test.js"}}')
  // As written, total(3, 4) gives 7 while the test script wants 12, so the script throws until the
  // sum becomes a product.
  write(
    'total.js',
    'export function total(price, count) {\n  // BUG: write `return price * count` in place of `return price + count`\n  return price + count\n}\n',
  )
  write(
    'total.test.js',
    "import { total } from './total.js'\nif (total(3, 4) !== 12) throw new Error('wrong total')\n",
  )
  const tool = (run: WorkerTool['run']): WorkerTool => ({ isReadOnly: () => false, run })
  const tools = {
    run_command: tool(async ({ command, args }) => {
      // The promisified execFile rejects on a non-zero exit, so a failing test run reaches the
      // worker as a thrown error and not as output.
      const { stdout } = await promisify(execFile)(String(command), args as string[], { cwd: root })
      return stdout
    }),
    search: tool(async () => `total.js:2:${readFileSync(join(root, 'total.js'), 'utf8').split('\n')[1]}`),
    write_file: tool(async ({ path, edits }) => {
      const [{ old, new: text }] = edits as [{ old: string; new: string }]
      const file = readFileSync(join(root, String(path)), 'utf8')
      // The added newline ties the match to the start of a line, so the old text must include its
      // indentation. The first match alone is replaced.
      write(String(path), file.replace(`\n${old}`, `\n${text}`))
      return 'Changed.'
    }),
  }
  const goal = 'Fix the failing test'
  const result = await runBackgroundWorker({
    taskId: 't',
    goal,
    opening: goal,
    signal,
    turn: turnOf(),
    tools,
  })
  expect(result).toMatchObject({ end: 'answered', answer: expect.stringContaining('Finished') })
  // The BUG comment already contains "return price * count", so without the newline and
  // indentation this check would pass on the unmended file.
  expect(readFileSync(join(root, 'total.js'), 'utf8')).toContain('\n  return price * count')
})

it('tells a busy service, a refused key, a missing connection and a missing sign-in apart', async () => {
  // Replies are used up in the order queued, one for each of the next three turns.
  service.model.queue(
    { kind: 'worker', status: 529 },
    { kind: 'worker', status: 429, retryAfterSeconds: 7 },
    { kind: 'worker', status: 401 },
  )
  // The model's 529 arrives here as the service's own 503, which failureOf counts as retryable
  // like other 5xx statuses.
  await expect(turnOf()(request, signal)).rejects.toMatchObject({ status: 503, retryable: true })
  await expect(turnOf()(request, signal)).rejects.toMatchObject({ status: 429, retryAfterMs: 7000 })
  // A key that the model refuses must not look like a missing sign-in: the message names the
  // setting to mend, and trying again would not help.
  await expect(turnOf()(request, signal)).rejects.toMatchObject({
    message: expect.stringContaining('JARN_MODEL_KEY'),
    retryable: false,
  })
  // Nothing is expected to listen on port 1, so the connection fails and no status exists.
  // withRetries takes that absence to mean offline.
  const offline = await turnOf(1)(request, signal).catch((error) => error)
  expect(offline).toMatchObject({ retryable: true, status: undefined })
  const signedOut = async () => ''
  await expect(turnOf(service.port, signedOut)(request, signal)).rejects.toMatchObject({
    message: 'Sign in to Jarn, then try again.',
    retryable: false,
  })
})

it('returns whether the worker says that it reached its goal', async () => {
  // The client never parses the marker in the text; it reads the success field that the service
  // sends with the reply.
  service.model.queue({ kind: 'worker', text: 'The shop does not answer.\n[not done]' })
  expect(await turnOf()(request, signal)).toMatchObject({ success: 'failed' })
})
