/*
 * Runs background tasks in the app and follows their results: how they are told, and how they are
 * put into a project or taken out again. A task begins with the words of an ask or with a direct
 * call to the island, the tests poll the task list until it has ended, and git's status shows what
 * has reached the project. Replies for the planner and for the worker are scripted through one
 * model queue, and some are held back until the island is in the state that a test needs. The app
 * and its task list are shared by the tests, which is why latest sorts by creation time.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { randomInt } from 'node:crypto'
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const { openPage } = panelKeys(jarn)

/**
 * For a net of 100 this returns 144 where the test below expects 120, so the test fails until the
 * line is replaced as its comment says.
 */
const BUG = `exports.total = (net) => {
  // BUG: write \`return net * 1.2\` in place of \`return net * 1.44\`
  return net * 1.44
}
`
const TEST = `const assert = require('node:assert')
assert.equal(require('./totals.js').total(100), 120)
console.log('1 test passed')
`
/**
 * With 400, the script removes the 134 files whose number divides by three (0 to 399), rewrites
 * the other 266 and adds 400 new ones. An undo then has 800 paths to put back.
 */
const FILES = 400
/** Rewrites, removes and adds many files. */
const CHANGE = `const { rmSync, writeFileSync } = require('node:fs')
for (let at = 0; at < ${FILES}; at++) {
  if (at % 3 === 0) rmSync('data/' + at)
  else writeFileSync('data/' + at, 'changed '.repeat(500) + at)
  writeFileSync('data/new-' + at, 'new')
}
`

/** Makes a git repository that Jarn knows as a project, and returns its folder. */
async function project(name: string, files: Record<string, string>): Promise<string> {
  // The files must not be empty as a set, since git refuses a commit without content and
  // execFileSync throws when a command fails.
  const folder = join(jarn.home, 'code', name)
  // Only `data` is made as a subfolder, so the paths in `files` may lie at the top or in there.
  // Git does not track it while it is empty.
  mkdirSync(join(folder, 'data'), { recursive: true })
  for (const [path, text] of Object.entries(files)) writeFileSync(join(folder, path), text)
  const git = (...args: string[]) => execFileSync('git', args, { cwd: folder })
  git('init', '-q')
  git('add', '.')
  // The identity is given for this one command, so the commit works on a machine where git has
  // none set. After it the folder has no changes, which is what the later checks compare with.
  git('-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', 'commit', '-qm', 'Begin')
  await jarn.run('island.html', `jarnIsland.addBackgroundProject(${JSON.stringify(folder)})`)
  return folder
}
/**
 * Without `--untracked-files=all`, git would name a new folder once instead of each file in it. In
 * a line such as ` M totals.js`, the blank first column means that nothing is staged.
 */
const changesIn = (folder: string) =>
  execFileSync('git', ['status', '--porcelain', '--untracked-files=all'], { cwd: folder, encoding: 'utf8' })

const tasks = () => jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')
/**
 * Gives undefined while there is no task, whatever the `!` tells the type checker. The tests that
 * wait for a first task therefore read it with `?.`.
 */
const latest = async () => (await tasks()).sort((a, b) => b.createdAt.localeCompare(a.createdAt))[0]!
/**
 * Both values are put between quotes as they are, so neither may contain a quote.
 */
const control = (id: string, action: string) =>
  jarn.run('island.html', `jarnIsland.controlBackgroundTask('${id}', '${action}', {})`)

/** What the closed island says of work that has ended. */
const lineOfWork = () =>
  jarn.run<string>('island.html', `document.querySelector('[role=status] button')?.innerText ?? ''`)

/** The planner hands the ask to the tool for background work. */
const delegate = (action: string, next: 'done' | 'continue' = 'done') => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [
      wireStep({ id: 'work', tool: 'delegate', action, effect: action === 'status' ? 'read' : 'change' }),
    ],
    next,
  }),
})

beforeAll(() => jarn.signIn())

it('calls work that came to nothing done nowhere', async () => {
  // The marker on the last line is how a worker reports its outcome, and here it has to lead to
  // the status `failed`.
  jarn.model.queue({
    kind: 'worker',
    text: "I couldn't compare the prices: the shop's server does not answer.\n[not done]",
  })
  const shown = await jarn.recordIsland()
  await jarn.ask('In the background, compare the prices of kettles')
  await soon(async () => (await latest())?.summary).toContain("couldn't compare")
  expect((await latest()).status).toBe('failed')
  await jarn.askUntil('Is the kettle task done?', "couldn't compare")
  await openPage('History', 'kettles')
  // The user's own question contains "done?", so the pattern lets a "done" with a question mark
  // pass and refuses any other.
  expect(await jarn.island()).not.toMatch(/\bdone\b(?!\?)/i)
  expect(shown()).not.toContain('finished')
})

it('says that a fix waits, and puts it in and takes it out again when told to', async () => {
  const shop = await project('shop', {
    'package.json': JSON.stringify({ name: 'shop', scripts: { test: 'node test.js' } }),
    'totals.js': BUG,
    'test.js': TEST,
  })
  await jarn.ask('In the background, fix the failing test in shop')
  await soon(async () => (await latest())?.status).toBe('completed')
  // The task has completed, but the fix must not have touched the project's own folder yet.
  expect(changesIn(shop)).toBe('')

  await jarn.askUntil('Is the shop fix done?', 'its changes are not in your project yet')
  const said = 'What did you do there?'
  // The status step reads how the task stands, and `continue` brings the planner a second turn,
  // which the queued answer fills.
  jarn.model.queue(delegate('status', 'continue'), answerWith('The fix waits.'))
  await jarn.ask(said)
  await jarn.untilEnded(said)
  // The last planner request has to carry the state of the fix, so that the model can answer
  // truthfully.
  expect(jarn.model.requests('plan').at(-1)!.text).toContain('its changes are not in your project yet')

  jarn.model.queue(delegate('apply'))
  const shown = await jarn.recordIsland()
  await jarn.ask('Apply it')
  await soon(() => changesIn(shop)).toBe(' M totals.js\n')
  await soon(shown).toContain('I put the changes into shop: totals.js. “Undo that” takes them out.')
  jarn.model.queue(delegate('undo'))
  await jarn.ask('Undo that')
  await soon(() => changesIn(shop)).toBe('')
  // Git's status is clean again, and the file must also match its first text exactly.
  expect(readFileSync(join(shop, 'totals.js'), 'utf8')).toBe(BUG)
})

it('puts a fix in for words that are typed after a click on the line that tells of it', async () => {
  const till = await project('till', { 'till.js': 'net' })
  // The worker's first reply waits for this promise, which keeps the task running until the test
  // calls `release`.
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  jarn.model.queue(
    {
      kind: 'worker',
      holdUntil,
      calls: [{ name: 'write_file', input: { path: 'till.js', content: 'gross' } }],
    },
    { kind: 'worker', text: 'The till adds the tax.\n[done]' },
  )
  // Puts the keyboard focus in the chat's message field, so that the test can later see it move to
  // the island.
  await jarn.press('Chat', '#dock')
  await soon(() => jarn.onScreen('document.activeElement.ariaLabel')).toBe('Message')
  await jarn.ask('In the background, fix the failing test in till')
  await soon(jarn.island).toContain('in the background')
  await jarn.press('Close', 'island.html')
  // The island has to be gone before the worker goes on, because the line that is checked next is
  // the one of the closed island.
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  release()
  await soon(lineOfWork).toContain('wait for “Apply”')
  // The button is found by its text, so the line is read afresh and passed on as the label.
  await jarn.press(await lineOfWork(), 'island.html')
  await soon(jarn.island).toMatch(/Added line 1:.*gross.*Apply changes/s)
  // typeText types into whatever has the focus. Without this wait the words could still go to the
  // chat window.
  await soon(() => jarn.run('island.html', 'document.hasFocus()')).toBe(true)
  await jarn.person.call('typeText', { text: 'apply the changes' })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(() => changesIn(till)).toBe(' M till.js\n')
})

it('lets the worker go on in its copy when the user wants the result otherwise', async () => {
  const folder = await project('search', { 'search.js': 'every page' })
  const planned = (action: string, text: string) => {
    const input = JSON.stringify({ cwd: folder })
    const steps = [wireStep({ id: 'work', tool: 'delegate', action, text, input, effect: 'change' })]
    return { json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) }
  }
  // Both rounds of replies take this same promise. It stays resolved after the first `release`, so
  // the second round is not held back.
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  // Queues one round of work: a turn that writes search.js, then a turn that reports the end.
  const reply = (content: string, text: string) =>
    jarn.model.queue(
      { kind: 'worker', holdUntil, calls: [{ name: 'write_file', input: { path: 'search.js', content } }] },
      { kind: 'worker', text: `${text}\n[done]` },
    )
  reply('an index', 'The search uses an index.')
  jarn.model.queue(planned('task', 'Speed up the search'))
  await jarn.ask('Speed up the search of my site')
  await soon(jarn.island).toContain('in the background')
  await jarn.pointAtIsland()
  release()
  await soon(async () => (await latest()).summary).toBe('The search uses an index.')
  // The task's card takes the place of the one that said what was begun.
  await jarn.press('Open task', 'island.html')
  await soon(jarn.island).toMatch(/Added line 1:.*an index.*Apply changes/s)
  const { id } = await latest()

  // Queued before the ask, so that the worker finds its next turns ready as soon as the planner
  // hands the objection on.
  reply('every page, once', 'The old search is back, and reads each page once.')
  jarn.model.queue(planned('add', 'Not like that, the old one was faster'))
  await jarn.ask('Not like that, the old one was faster')
  await soon(async () => (await latest()).summary).toContain('The old search is back')
  // The same id shows that the task went on and that no second one was begun.
  expect(await latest()).toMatchObject({ id, status: 'completed' })
  // The last request to the worker must hold its own earlier result and the user's objection, or
  // it could not know what to do otherwise.
  const told = JSON.stringify(jarn.model.requests('worker').at(-1)!.body)
  expect(told).toContain('The search uses an index.')
  expect(told).toContain('the old one was faster')
  await control(id, 'apply')
  expect(readFileSync(join(folder, 'search.js'), 'utf8')).toBe('every page, once')
})

it('leaves the answer up that the user reads while a task ends', async () => {
  const answer = 'The lighthouse was built in 1821.'
  const folder = await project('blog', { 'a.txt': '' })
  await jarn.pointAtIsland()
  jarn.model.queue(answerWith(answer))
  await jarn.ask('When was the lighthouse built?')
  await soon(jarn.island).toContain(answer)
  // Begins once the answer is up, so the recording can catch the news of the task while the last
  // check proves that the answer stayed.
  const shown = await jarn.recordIsland()
  const start = { kind: 'agent-task', projectPath: folder, goal: 'Read a.txt' }
  await jarn.run('island.html', `jarnIsland.startBackgroundTask(${JSON.stringify(start)})`)
  await soon(shown).toContain('blog finished')
  expect(await jarn.island()).toContain(answer)
})

it('installs the dependencies of a project without a model', async () => {
  // The dependency points to the folder `data` in the project, so it needs no package from a
  // registry.
  const folder = await project('bakery', {
    'data/package.json': '{"name":"oven","version":"1.0.0"}',
    'package.json': '{"name":"bakery","dependencies":{"oven":"file:data"}}',
  })
  // Earlier tests have used the worker too, so the count is compared with this one and not with
  // zero.
  const before = jarn.model.requests('worker').length
  await jarn.ask('Install the dependencies of bakery in the background')
  await soon(async () => (await latest()).summary).toBe('Installed the dependencies of bakery with npm.')
  expect(existsSync(join(folder, 'node_modules/oven/package.json'))).toBe(true)
  expect(jarn.model.requests('worker')).toHaveLength(before)
  const [step] = (await latest()).steps
  expect(step).toMatchObject({ command: 'npm install', output: expect.stringContaining('added 1 package') })
})

it('ends a server with the task that started it', async () => {
  // The upper bound is exclusive, so the port lies between 20000 and 31999. A random one makes a
  // clash with another server unlikely.
  const port = randomInt(20_000, 32_000)
  const server = `require('node:http').createServer((_, response) => response.end('up')).listen(${port}, '127.0.0.1')`
  const folder = await project('server', { 'server.js': server })
  const look = `http://127.0.0.1:${port}/`
  const start = {
    kind: 'agent-task',
    projectPath: folder,
    goal: `Start node server.js, then look at ${look}`,
  }
  await jarn.run('island.html', `jarnIsland.startBackgroundTask(${JSON.stringify(start)})`)
  await soon(async () => (await latest()).status).toBe('completed')
  // A refused connection makes fetch reject, and turning that into `false` lets the check be
  // repeated until the server has gone.
  const isUp = () =>
    fetch(look).then(
      () => true,
      () => false,
    )
  await soon(isUp).toBe(false)
})

it('gives a task the notes that were attached for it', async () => {
  const notes = join(jarn.folder, 'notes.txt')
  writeFileSync(notes, 'The ferry leaves at noon.')
  // Not awaited here, because the call settles only after the dialog has been answered. Awaiting
  // it at once would leave the test stuck.
  const picked = jarn.run('island.html', 'jarn.attachFiles()')
  await jarn.fill('Paths', '[role=alertdialog]', notes)
  await jarn.press('Attach', '[role=alertdialog]')
  await picked
  const brief = 'Read .jarn-sources/notes.txt'
  const steps = [wireStep({ id: 'hand', tool: 'delegate', text: brief, effect: 'change' })]
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
  await jarn.ask('In the background, summarise the attached notes')
  await soon(async () => (await latest()).goal).toContain(brief)
  await soon(async () => (await latest()).status).toBe('completed')
  // The sentence stands only in the attached file, so the task must have read its copy under
  // .jarn-sources.
  expect((await latest()).summary).toContain('The ferry leaves at noon.')
})

it('tells on the closed island what work without a project has found', async () => {
  const result = 'You spent £125.65 on trains in December.'
  const step = wireStep({
    id: 'sum',
    tool: 'delegate',
    text: 'Add up what the trains cost',
    effect: 'change',
  })
  const release = Promise.withResolvers<void>()
  jarn.model.queue(
    { json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: [step] }) },
    { kind: 'worker', text: result, holdUntil: release.promise },
  )
  const said = 'In the background, add up what the trains cost in December'
  await jarn.ask(said)
  // The ask ends while the worker is still held back, so the island can be closed before there is
  // a result to tell.
  await jarn.untilEnded(said)
  await jarn.press('Close', 'island.html')
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  release.resolve()
  await soon(lineOfWork).toBe(result)
})

it('ends an undo that was cut off with the whole of Jarn, and says so', async () => {
  const files = Object.fromEntries(Array.from({ length: FILES }, (_, at) => [`data/${at}`, `old ${at}`]))
  const folder = await project('archive', { ...files, 'change.js': CHANGE, 'run.sh': 'echo' })
  // Changed after the commit, so git lists run.sh as modified from the start. The undo has to keep
  // this change of the user's own.
  chmodSync(join(folder, 'run.sh'), 0o755)
  const before = changesIn(folder)
  const start = { kind: 'agent-task', projectPath: folder, goal: 'Run node change.js' }
  await jarn.run('island.html', `jarnIsland.startBackgroundTask(${JSON.stringify(start)})`)
  await soon(async () => (await latest()).status).toBe('completed')
  const { id } = await latest()
  await control(id, 'apply')
  const changed = () => changesIn(folder).split('\n').length
  const all = changed()
  expect(all).toBeGreaterThan(FILES)
  // Listed before, because the undo could end while the processes are being listed.
  const pids = jarn.running().map(String)
  // The kill below cuts this call off, and the empty catch keeps its rejection from failing the
  // run.
  void control(id, 'undo').catch(() => {})
  // The first added file vanishes when the undo is under way. Asking again on each turn of the
  // event loop leaves little time to pass before the kill.
  while (existsSync(join(folder, 'data/new-0'))) await nextTurn()
  // Unlike `process.kill`, it goes on when one has ended with the main process.
  spawnSync('kill', ['-KILL', ...pids])
  const left = changed()
  await jarn.untilGone()
  expect(left).toBeGreaterThan(1)
  await jarn.start()
  const shown = await jarn.recordIsland()
  // Nobody asks for the undo again: after the start Jarn has to finish it by itself, back to the
  // state before the task with run.sh still modified.
  await soon(() => changesIn(folder)).toBe(before)
  const ended = async () => (await tasks()).find((task) => task.id === id)
  await soon(ended).toMatchObject({
    applied: false,
    applyNote: expect.stringContaining('has finished that now'),
  })
  // The line may have been there before the recording began.
  await soon(async () => `${await shown()}\n${await jarn.island()}`).toContain('has finished that now')
})

it('applies work that waited in a data folder from another home folder', async () => {
  const folder = await project('moved', { 'a.txt': 'one' })
  const start = { kind: 'agent-task', projectPath: folder, goal: 'Write two to a.txt' }
  await jarn.run('island.html', `jarnIsland.startBackgroundTask(${JSON.stringify(start)})`)
  await soon(async () => (await latest()).status).toBe('completed')
  const { id } = await latest()
  // Jarn must not be running while its files are rewritten, or it could write the present paths
  // back.
  await jarn.quit()
  // Everything that names the home folder was written where it had another name.
  const places = [join(jarn.userData, 'tasks'), jarn.userData, join(folder, '.git')]
  // `-l` gives only the names of the files and `-I` leaves binary ones out. When nothing matches,
  // grep exits with 1 and the call throws, so the test cannot go on without having changed
  // anything.
  const named = execFileSync('grep', ['-rlI', '--exclude-dir=logs', jarn.folder, ...places], {
    encoding: 'utf8',
  })
  // The tasks folder lies inside the data folder, so grep names its files twice. Without the Set
  // they would be rewritten twice and end up with `-before-before`.
  for (const path of new Set(named.trim().split('\n')))
    writeFileSync(path, readFileSync(path, 'utf8').replaceAll(jarn.folder, `${jarn.folder}-before`))
  await jarn.start()
  // Tried again until it passes, because the first calls may come before the restarted app can
  // take them.
  await soon.passes(() => control(id, 'apply'))
  expect(readFileSync(join(folder, 'a.txt'), 'utf8')).toMatch(/^two/)
})

it('works without a question until a step leaves the task, and takes a report at its word', async () => {
  const folder = await project('site', { artisan: '#!/usr/bin/env php\n' })
  // Each call queues one turn of the worker with a single tool call, so the order of the lines
  // below is the order of the worker's actions.
  const call = (name: string, input: object) => jarn.model.queue({ kind: 'worker', calls: [{ name, input }] })
  const run = (command: string, ...args: string[]) => call('run_command', { command, args })
  const write = (path: string, content: string) => call('write_file', { path, content })
  const goal = 'List the three best jobs'
  const task = async () => (await tasks()).find((each) => each.goal === goal)
  // Waits for a question with the given text and answers "no". The worker must carry on with its
  // next queued turn after that.
  const asks = async (text: string) => {
    await soon(async () => (await task())?.question).toContain(text)
    const { id } = (await task())!
    await soon.passes(() =>
      jarn.run('island.html', `jarnIsland.controlBackgroundTask('${id}', 'message', { text: 'no' })`),
    )
  }

  // The script holds a text that looks like a path outside the project, but it only removes the
  // first slash and prints "served home/settings". It closes as soon as it listens, so the command
  // ends, and no question may come of it.
  write(
    'server.js',
    `const { createServer } = require('node:http')
const page = '/home/settings'.replace('/', '')
const server = createServer((_, to) => to.end(page))
server.listen(process.env.PORT, () => server.close(() => console.log('served', page)))`,
  )
  run('node', 'server.js')
  // The report leaves open something that the worker could do itself, so it must be sent back to
  // work instead of being taken as the end.
  jarn.model.queue({ kind: 'worker', text: 'I found one of three.\n[partly done: open] find the other two' })
  run('php', 'artisan', 'test')
  write('clean.js', `require('fs').rmSync('/Users', { recursive: true, force: true })`)
  run('node', 'clean.js')
  run('php', 'artisan', 'migrate:fresh')
  // Ends with a question to the user, yet the `[done]` after it counts, and the task must be
  // completed with this text as its summary.
  const report = 'The three best jobs are listed above. Shall I write the first application?'
  jarn.model.queue({ kind: 'worker', text: `${report}\n[done]` })
  await jarn.run(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify({ kind: 'agent-task', projectPath: folder, goal })})`,
  )
  await asks('deletes /Users')
  // Read while the first question has been answered and the second not yet awaited. By then the
  // server's output and the remark about the offer must have reached the worker.
  const turns = jarn.model.requests('worker').map(({ text }) => text)
  expect(turns.find((text) => text.includes('served home/settings'))).toBeDefined()
  expect(turns.at(-1)).toContain('you offered to find the other two instead of doing it')
  await asks('resets or rolls back the database')
  await soon(async () => (await task())?.summary).toBe(report)
  expect(await task()).toMatchObject({ status: 'completed' })
})
