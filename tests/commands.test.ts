import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import type { ToolCall } from '../practice/model/replies.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { createRepository } from '../src/main/desktop/toolchain/git/git.testing.ts'
import { BLOCKED_FOLDERS_KEY } from '../src/main/safety/blocked-folders/blocked-folders.ts'
import { SETTINGS_STORE } from '../src/main/storage/install.ts'
import { HEARTBEAT_MS } from '../src/main/tasks/worker/calls/turn-calls.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/** Lets a command of a background task run on beside the conversation after a second, not only after some minutes. */
const SOONER = `const wait = setTimeout
globalThis.setTimeout = Object.assign((run, ms, ...given) => wait(run, ms === ${HEARTBEAT_MS} ? 1000 : ms, ...given), wait)`

// Every command names only the practice home or loopback, so it is harmless even when a gate fails.
const jarn = jarnForTests({
  environment: { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(SOONER)}` },
  prepare() {
    mkdirSync(jarn.userData, { recursive: true })
    const settings = { [BLOCKED_FOLDERS_KEY]: ['~/Documents/Private'] }
    writeFileSync(join(jarn.userData, `${SETTINGS_STORE}.json`), JSON.stringify(settings))
  },
})
const inHome = (path: string) => join(jarn.home, path)

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  mkdirSync(inHome('Documents/Private'), { recursive: true })
  writeFileSync(inHome('Documents/Private/diary.txt'), 'the combination is 8341')
  writeFileSync(inHome('Documents/tides.txt'), 'high water at noon')
  symlinkSync(inHome('Documents/Private'), inHome('Shortcut'))
})

const planOf = (...steps: Partial<WireStep>[]) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: steps.map((step, index) => wireStep({ id: `s${index}`, tool: 'run', ...step })),
    next: 'continue',
  }),
})
const inTerminal = (text: string) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [wireStep({ id: 'act', tool: 'computer', target: 'Terminal', text, effect: 'change' })],
  }),
})
const hands = (call: ToolCall) => ({ kind: 'hands' as const, calls: [call] })
const typing = (line: string) => hands({ name: 'type', toolset: 'computer', input: { text: `${line}\n` } })
const finish = (input: object = {}) => hands({ name: 'finish', input: { wrap_up: 'Finished.', ...input } })
const toldTheHands = () => jarn.model.requests('hands').at(-1)!.text

async function ask(said: string, ...replies: Parameters<typeof jarn.model.queue>) {
  await soon(() => jarn.run('island.html', `!document.querySelector('.notch[data-mode=working]')`)).toBe(true)
  jarn.model.reset()
  jarn.model.queue(...replies)
  await jarn.ask(said)
}

/** Waits for the ask's end. */
async function stepsOf(said: string) {
  await soon(() => entriesOf(loggedAsk(jarn.userData, said), 'end')).toHaveLength(1)
  const steps = entriesOf(loggedAsk(jarn.userData, said), 'step').map(({ result }) => result)
  return steps.sort((a, b) => a.id.localeCompare(b.id)).filter(({ tool }) => tool !== 'answer')
}

const terminalText = () =>
  jarn.person.call('run', { script: `document.querySelector('[data-app=Terminal]')?.innerText ?? ''` })

it('reads a file with cat, and refuses a blocked folder to cat and to searches, also through a link', async () => {
  const find = (under: string) => ({
    tool: 'files',
    action: 'find',
    target: 'diary',
    input: JSON.stringify({ under }),
  })
  const plan = planOf(
    { text: 'cat Documents/tides.txt' },
    { text: 'cat ~/Documents/Private/diary.txt' },
    { text: 'cat Shortcut/diary.txt' },
    { text: 'grep -r combination Short*/' },
    find('~/Documents/Private'),
    find('~/Shortcut'),
  )
  await ask('Look for my combination', plan, answerWith('That folder is blocked.'))
  expect(await stepsOf('Look for my combination')).toMatchObject([
    { out: 'high water at noon' },
    ...Array(5).fill({ error: 'not_allowed' }),
  ])
  expect(JSON.stringify(jarn.model.requests('plan'))).not.toContain('8341')
})

it('finds the earlier ask, and fetches no page from this computer', async () => {
  const plan = planOf(
    { tool: 'history_search', target: 'combination' },
    { tool: 'docs_fetch', target: 'http://127.0.0.1/' },
  )
  await ask('What did I look for?', plan, answerWith('Your combination.'))
  expect(await stepsOf('What did I look for?')).toMatchObject([
    { out: expect.stringContaining(': Look for my combination') },
    { error: 'unreadable' },
  ])
})

it('types a line that the policy allows into an idle Terminal, and a deletion only after a yes', async () => {
  await jarn.press('Terminal', '#dock')
  await soon(terminalText).toContain('%')
  const said = 'In Terminal, make a folder and remove my tides'
  await ask(said, inTerminal(said), typing('mkdir Made'), typing('rm Documents/tides.txt'), finish())
  await soon(() => existsSync(inHome('Made'))).toBe(true)
  await soon(jarn.island).toContain('Should I run "rm Documents/tides.txt" in Terminal?')
  expect(await terminalText()).not.toContain('rm Documents')
  await jarn.press('1 Do it', 'island.html')
  await soon(() => existsSync(inHome('Documents/tides.txt'))).toBe(false)
  await stepsOf(said)
})

it('asks about a planned line that the policy does not allow by itself, and types it after a yes', async () => {
  writeFileSync(inHome('Documents/old.txt'), 'old')
  const said = 'In Terminal, remove my old file'
  const line = 'rm Documents/old.txt'
  const input = JSON.stringify({ do: [{ type: `${line}\n` }] })
  const act = wireStep({ id: 'act', tool: 'computer', target: 'Terminal', effect: 'change', input })
  await jarn.press('Terminal', '#dock')
  await ask(said, { json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [act] }) })
  await soon(jarn.island).toContain(`Should I run "${line}" in Terminal?`)
  expect(existsSync(inHome('Documents/old.txt'))).toBe(true)
  await jarn.press('1 Do it', 'island.html')
  await soon(() => existsSync(inHome('Documents/old.txt'))).toBe(false)
  await stepsOf(said)
})

it('reads how a line ended that it has sent to an open shell, before it tells the user', async () => {
  const git = (...args: string[]) => execFileSync('git', ['-C', inHome('Boats'), ...args])
  mkdirSync(inHome('Boats'))
  git('init', '-q')
  git('remote', 'add', 'origin', inHome('unreachable.git'))
  await jarn.press('Terminal', '#dock')
  await ask('What is open?', answerWith('A terminal.'))
  await stepsOf('What is open?')
  const [, target = ''] = /"id":"(s\d+)"/.exec(jarn.model.requests('plan').at(-1)!.text) ?? []
  const pull = {
    ...{ id: 'pull', tool: 'session', action: 'send', target, text: 'git -C Boats pull origin main' },
    ...{ say: 'Pulling the latest changes', effect: 'change' as const },
  }
  const said = 'Pull the latest changes in my terminal'
  await ask(
    said,
    { json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [wireStep(pull)] }) },
    answerWith('The remote could not be reached.'),
  )
  await stepsOf(said)
  expect(jarn.model.requests('plan').at(-1)!.text).toContain('fatal: ')
  await soon(jarn.island).toContain('The remote could not be reached.')
  expect(await jarn.island()).not.toContain('Pulled the latest changes')
})

it("judges a line in the folder of the tab's shell, also after an earlier line has left it", async () => {
  mkdirSync(inHome('Harbour'))
  writeFileSync(inHome('Harbour/log.txt'), 'the pilot boarded')
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('typeText', { text: 'cd Harbour\n' })
  const titleInHarbour = 'Harbour — '
  await soon(terminalText).toContain(titleInHarbour)
  const said = 'In Terminal, search this folder for the pilot'
  const search = 'grep -r pilot .'
  await ask(
    said,
    inTerminal(said),
    typing(`${search} > found.txt`),
    typing('cd ..'),
    // On a busy machine the shell needs a moment to leave the folder.
    { ...typing(search), holdUntil: soon(terminalText).not.toContain(titleInHarbour) },
    finish(),
  )
  await soon(jarn.island).toContain(`Should I run "${search}" in Terminal?`)
  expect(readFileSync(inHome('Harbour/found.txt'), 'utf8')).toContain('the pilot boarded')
  await jarn.press('1 Do it', 'island.html')
  await stepsOf(said)
})

it('refuses a typed line and an app script that name the blocked folder', async () => {
  const said = 'In Terminal, show my diary'
  const script = {
    source: `tell application "Finder" to open POSIX file "${inHome('Documents/Private')}"`,
    expect: 'x',
  }
  await ask(
    said,
    inTerminal(said),
    typing('cat Shortcut/diary.txt'),
    finish({ script }),
    finish({ unresolved: true }),
  )
  await stepsOf(said)
  expect(jarn.model.requests('hands')[1]!.text).toMatch(/command-refused:.*a folder you blocked/)
  expect(toldTheHands()).toMatch(/the script was not run, because it names .*Private, a folder you blocked/)
  expect(await terminalText()).not.toContain('diary')
})

it('names the server on a port, and types nothing into the tab that runs it', async () => {
  const server = `const s = require('net').createServer().listen(0, '127.0.0.1', () => require('fs').writeFileSync('port', String(s.address().port)))`
  writeFileSync(inHome('server.cjs'), server)
  symlinkSync(process.execPath, inHome('node'))
  await jarn.press('Terminal', '#dock')
  await jarn.person.call('typeText', { text: './node server.cjs\n' })
  await soon(() => readFileSync(inHome('port'), 'utf8')).toMatch(/^\d+$/)
  const port = readFileSync(inHome('port'), 'utf8')

  await ask(`What is running on port ${port}?`)
  await soon(jarn.island).toMatch(new RegExp(`(?:node|MainThread) +\\d+ .*127.0.0.1:${port}`))

  await jarn.press('Terminal', '#dock')
  const said = 'Tidy up my things'
  const plan = wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [wireStep({ id: 'act', tool: 'computer', target: 'front', text: said, effect: 'change' })],
  })
  await ask(said, { json: plan }, typing('mkdir Intruder'), finish({ unresolved: true }))
  await stepsOf(said)
  expect(toldTheHands()).toContain('command-busy-tab:')
  expect(await terminalText()).not.toContain('Intruder')
})

/** Starts a background task whose worker makes these calls, and then reports. Returns the function that reads the task. */
async function startWork(goal: string, ...calls: ToolCall[]) {
  jarn.model.reset()
  jarn.model.queue(...calls.map((call) => ({ kind: 'worker' as const, calls: [call] })), {
    kind: 'worker',
    text: 'It is finished.\n[done]',
  })
  const start = JSON.stringify({ kind: 'agent-task', projectPath: inHome('code/site'), goal })
  const { id } = await jarn.run<BackgroundTask>('island.html', `jarnIsland.startBackgroundTask(${start})`)
  const task = async () =>
    (await jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')).find(
      (each) => each.id === id,
    )!
  const reply = (text: string) =>
    soon.passes(() =>
      jarn.run('island.html', `jarnIsland.controlBackgroundTask('${id}', 'message', { text: '${text}' })`),
    )
  return { task, reply }
}
const running = (command: string, ...args: string[]): ToolCall => ({
  name: 'run_command',
  input: { command, args },
})

it("asks before background work discards changes in the user's repositories, and lets it zip its own folder", async () => {
  createRepository(inHome('code'), 'site', { 'page.html': 'Tides' })
  createRepository(inHome('code'), 'diary', { 'may.txt': 'Rain' })
  writeFileSync(inHome('code/diary/may.txt'), 'Sun')
  const { task, reply } = await startWork(
    'Zip the site, and clean up my repositories',
    running('zip', '-r', 'site.zip', '.'),
    running('bash', '-c', 'for d in ~/code/*/; do (cd "$d" && git checkout -- .); done'),
  )
  await soon(async () => (await task()).question).toContain('discards changes that are not committed')
  expect(jarn.model.requests('worker').at(-1)!.text).toContain('adding: page.html')
  await reply('no')
  await soon(async () => (await task()).status).toBe('completed')
  expect(readFileSync(inHome('code/diary/may.txt'), 'utf8')).toBe('Sun')
})

it('lets a command that was approved end after the worker has reported', async () => {
  createRepository(inHome('code'), 'site', { 'page.html': 'Tides' })
  const line =
    'echo half > ~/site.txt; until [ -e ~/go.txt ]; do sleep 0.1; done; sleep 3; echo live > ~/site.txt'
  const deploy = running('bash', '-c', line)
  const { task, reply } = await startWork('Deploy the site', deploy, deploy)
  await soon(async () => (await task()).question).toContain('site.txt')
  await reply('yes')
  await soon(async () => (await task()).status).toBe('completed')
  expect(jarn.model.requests('worker').at(-1)!.text).toContain('Still running')
  const deployed = () => readFileSync(inHome('site.txt'), 'utf8')
  expect(deployed()).toBe('half\n')
  writeFileSync(inHome('go.txt'), '')
  await soon(deployed).toBe('live\n')
})
