import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import type { Point } from '../src/platform/screen.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

const BUG = `exports.total = (net) => {
  // BUG: write \`return net * 1.2\` in place of \`return net * 1.44\`
  return net * 1.44
}
`
const TEST = `const assert = require('node:assert')
assert.equal(require('./totals.js').total(100), 120)
console.log('1 test passed')
`
/** Never ends, except when it is run for a second time in the same folder. */
const HANGS_ONCE = `const { existsSync, writeFileSync } = require('node:fs')
if (!existsSync('ran')) setInterval(() => {}, 1000)
writeFileSync('ran', '')
`

/** Makes a git repository with these files and returns its folder. */
function repository(name: string, files: Record<string, string>): string {
  const folder = join(jarn.home, 'code', name)
  mkdirSync(folder, { recursive: true })
  for (const [path, text] of Object.entries(files)) writeFileSync(join(folder, path), text)
  const git = (...args: string[]) => execFileSync('git', args, { cwd: folder })
  git('init', '-q')
  git('add', '.')
  git('-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', 'commit', '-qm', 'Begin')
  return folder
}
const packageFile = (fields: object) => JSON.stringify({ name: 'shop', version: '1.0.0', ...fields })

const start = (projectPath: string, goal: string) =>
  jarn.run<BackgroundTask>(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify({ kind: 'agent-task', projectPath, goal })})`,
  )
const taskOf = async (goal: string) =>
  (await jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')).find(
    (task) => task.goal === goal,
  )
const statusOf = async (goal: string) => (await taskOf(goal))?.status

/** Presses the button of the island whose text contains these words. */
async function pressWith(words: string): Promise<void> {
  const names = `[...document.querySelectorAll('button:not([inert] *)')].map((each) => (each.ariaLabel || each.innerText).replace(/\\s+/g, ' ').trim())`
  const find = async () =>
    (await jarn.run<string[]>('island.html', names)).find((name) => name.includes(words))
  await soon(find).toBeDefined()
  await jarn.press((await find())!, 'island.html')
}

async function openTask(words: string): Promise<void> {
  await jarn.summon()
  await pressWith('Open tasks')
  await pressWith(words)
  await soon(jarn.island).toContain('Back to live projects')
}

beforeAll(() => jarn.signIn())

it('mends a test while the user types elsewhere, and changes the project only when told to', async () => {
  const goal = 'Fix the failing test'
  const shop = repository('shop', {
    'package.json': packageFile({ scripts: { test: 'node test.js' } }),
    'totals.js': BUG,
    'test.js': TEST,
  })
  const totals = () => readFileSync(join(shop, 'totals.js'), 'utf8')
  await jarn.press('Notes', '#dock')
  await start(shop, goal)
  const text = 'Tulips, bread and two stamps'
  const note = `document.querySelector('.window[data-app=Notes] textarea')`
  await soon(() => jarn.onScreen(`${note} !== null`)).toBe(true)
  const { x, y } = await jarn.onScreen<Point>(`${note}.getBoundingClientRect().toJSON()`)
  await jarn.person.call('click', { x: x + 20, y: y + 20 })
  await jarn.person.call('typeText', { text })
  await soon(() => statusOf(goal)).toBe('completed')
  expect(await jarn.onScreen(`${note}.value`)).toContain(text)
  expect(totals()).toBe(BUG)

  await openTask('Ready for review')
  await soon(jarn.island).toContain('1 test passed · Exit 0')
  await jarn.press('Review changes', 'island.html')
  await soon(jarn.island).toContain('return net * 1.2')
  await jarn.press('Apply changes', 'island.html')
  await soon(totals).toContain('return net * 1.2\n')
  expect(execFileSync('npm', ['test'], { cwd: shop, encoding: 'utf8' })).toContain('1 test passed')
  await jarn.press('Undo the changes', 'island.html')
  await soon(totals).toBe(BUG)
})

it('runs one task at a time in a folder, and goes on after a crash once the user has checked the result', async () => {
  const [first, second] = ['Run node hang.js', 'Read hang.js']
  const folder = repository('billing', { 'hang.js': HANGS_ONCE })
  await start(folder, first)
  await soon(async () => (await taskOf(first))?.activity).toBe('Running node hang.js')
  await start(folder, second)
  await start(repository('docs', { 'hang.js': '' }), 'Read hang.js, then run git status')
  await soon(() => statusOf('Read hang.js, then run git status')).toBe('completed')
  await jarn.summon()
  await pressWith('Open tasks')
  await soon(jarn.island).toContain('Waits for “Run node hang.js”, which works in billing')

  await jarn.kill('SIGKILL')
  await jarn.start()
  await openTask('Needs a result check')
  await soon(jarn.island).toContain('Running node hang.js')
  await jarn.press('Mark as checked', 'island.html')
  await jarn.press('Resume', 'island.html')
  await soon(() => statusOf(first)).toBe('completed')
})

it('asks before it publishes, also after a restart, and then publishes exactly once', async () => {
  const published: string[] = []
  const registry = createServer((request, response) => {
    if (request.method === 'PUT') published.push(request.url!)
    response.writeHead(request.method === 'PUT' ? 201 : 404, { 'content-type': 'application/json' }).end('{}')
  })
  await new Promise<void>((done) => registry.listen(0, '127.0.0.1', done))
  onTestFinished(() => void registry.close())
  const host = `127.0.0.1:${(registry.address() as AddressInfo).port}`
  const goal = 'Start npm publish'
  const folder = repository('library', {
    'package.json': packageFile({ publishConfig: { registry: `http://${host}/` } }),
    '.npmrc': `//${host}/:_authToken=practice\n`,
  })
  await start(folder, goal)
  await soon(() => statusOf(goal)).toBe('waiting_for_input')
  await jarn.quit()
  await jarn.start()
  expect(await statusOf(goal)).toBe('waiting_for_input')
  expect(published).toEqual([])

  await openTask('Needs your input')
  await jarn.press('Allow once', 'island.html')
  await soon(() => published).toEqual(['/shop'])
  await soon(() => statusOf(goal)).toBe('completed')
  expect(published).toHaveLength(1)
})
