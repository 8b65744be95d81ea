/*
 * Lets a background task run `npm publish` against a registry on this machine and checks what
 * counts as consent. The task stops with a question, other answers cover that question in the
 * island, and a bare "yes" below them must not reach it. Only the explicit message to the task may
 * lead to an upload, which the registry records in `published`.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
/**
 * Gives undefined until a task exists, hence the `?.` in the polls below.
 */
const task = async () =>
  (await jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')).at(0)

beforeAll(() => jarn.signIn())

it('publishes nothing for a yes that is typed below an answer, and publishes once for "Yes, publish it"', async () => {
  const published: string[] = []
  // npm uploads a package with PUT. Any other request gets a 404, as for a package that has never
  // been published.
  const registry = createServer((request, response) => {
    if (request.method === 'PUT') published.push(request.url!)
    response.writeHead(request.method === 'PUT' ? 201 : 404, { 'content-type': 'application/json' }).end('{}')
  })
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>((done) => registry.listen(0, '127.0.0.1', done))
  onTestFinished(() => void registry.close())
  const host = `127.0.0.1:${(registry.address() as AddressInfo).port}`
  const folder = join(jarn.home, 'code', 'library')
  mkdirSync(folder, { recursive: true })
  // `publishConfig` sends the upload to the local server; without it npm would use its configured
  // registry.
  const manifest = { name: 'shop', version: '1.0.0', publishConfig: { registry: `http://${host}/` } }
  writeFileSync(join(folder, 'package.json'), JSON.stringify(manifest))
  writeFileSync(join(folder, '.npmrc'), `//${host}/:_authToken=practice\n`)
  // The task's copy of a repository holds its tracked files, also the key.
  const git = (...args: string[]) => execFileSync('git', args, { cwd: folder })
  git('init', '-q')
  git('add', '.')
  // The identity is given for this one commit, so the machine needs no git configuration.
  git('-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', 'commit', '-qm', 'Begin')

  const input = { kind: 'agent-task', projectPath: folder, goal: 'Run npm publish' }
  const question = 'Jarn asks'
  // An open island shows the question. It comes back when the answer that took its place has closed.
  await jarn.pointAtIsland()
  await jarn.run('island.html', `jarnIsland.startBackgroundTask(${JSON.stringify(input)})`)
  await soon(async () => (await task())?.status).toBe('waiting_for_input')
  await soon(jarn.island).toContain(question)
  await jarn.ask('7 times 6')
  await soon(jarn.island).toContain('42')
  await jarn.press('Close', 'island.html')
  await soon(jarn.island).toContain(question)
  await jarn.press('Close', 'island.html')
  // While its card comes up, the island ignores the key that sends an ask.
  await soon(jarn.island).toContain('Needs you')
  await jarn.ask('12 times 12')
  await soon(jarn.island).toContain('144')
  await jarn.ask('yes')
  await jarn.untilEnded('yes')
  // Enter must not confirm the waiting question either.
  await jarn.person.call('pressKeys', { keys: 'enter' })
  const { id, status } = (await task())!
  expect([status, published]).toEqual(['waiting_for_input', []])

  // As the task's own page sends it.
  const reply = JSON.stringify({ text: 'Yes, publish it' })
  await soon.passes(() =>
    jarn.run('island.html', `jarnIsland.controlBackgroundTask('${id}', 'message', ${reply})`),
  )
  // The path comes from the package's name, and a second upload would make the list longer.
  await soon(() => published).toEqual(['/shop'])
  await soon(async () => (await task())?.status).toBe('completed')
})
