/*
 * Runs background tasks end to end in a started Jarn and checks what reaches the user's files. A
 * test makes a git repository, queues replies of the scripted model where it needs particular
 * ones, and starts a task directly or through an ask. It then polls the task's status and works
 * the buttons on its page in the island. The tests share one signed-in Jarn and find tasks by
 * their exact goal, so goals must stay distinct. Replies have to be queued before the step that
 * makes Jarn request them.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename, dirname, join } from 'node:path'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import type { Point } from '../src/platform/screen.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

const BUG = `exports.total = (net) => {
  // BUG: write \`return net * 1.2\` in place of \`return net * 1.44\`
  return net * 1.44
}
`
/**
 * With the bug the total is 144, so the assertion throws and the last line is not printed. That
 * line therefore proves a mended file.
 */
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
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), text)
  }
  const git = (...args: string[]) => execFileSync('git', args, { cwd: folder })
  git('init', '-q')
  git('add', '.')
  git('-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', 'commit', '-qm', 'Begin')
  return folder
}
const packageFile = (fields: object) => JSON.stringify({ name: 'shop', version: '1.0.0', ...fields })

/**
 * Skips the planner and calls the island's bridge. `JSON.stringify` makes the input a JavaScript
 * literal, so quotes in a goal can't break the script.
 */
const start = (projectPath: string, goal: string) =>
  jarn.run<BackgroundTask>(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify({ kind: 'agent-task', projectPath, goal })})`,
  )
/**
 * Compares whole goals, since one can be the start of another, as with `Read hang.js` and `Read
 * hang.js, then run git status`. Gives undefined while no task matches.
 */
const taskOf = async (goal: string) =>
  (await jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')).find(
    (task) => task.goal === goal,
  )
const statusOf = async (goal: string) => (await taskOf(goal))?.status

/**
 * Takes one step on the way to a button or a text field on the page of a task, or to the list of tasks, and returns
 * whether it was pressed. Cards that come up meanwhile are closed. Returns "closed" when the island shows no panel.
 */
const stepTowards = (goal: string, button: string) => `(() => {
  // The badge that opens the list can have the task's name.
  const buttons = [...document.querySelectorAll(':is(button, textarea):not([inert] *, [data-tour], [aria-label$="Open tasks"])')]
  const named = (text) => buttons.find((each) => text && (each.ariaLabel || each.innerText).includes(text))
  const [goal, button] = ${JSON.stringify([goal, button])}
  const page = document.querySelector('article')?.innerText
  const wanted = named(button)
  if (goal && page?.includes(goal)) {
    if (!wanted || wanted.matches(':disabled, [aria-disabled=true]')) return false
    wanted.focus()
    wanted.click()
    return true
  }
  const list = document.querySelector('[data-tour=live][aria-selected=false]')
  const next = named('Back to live projects') || (goal && named('Open task')) || named(goal) || list || (named('Open task') && named('Close'))
  next?.click()
  return next || document.querySelector('[data-tour=live]') ? false : 'closed'
})()`

/**
 * Without a button it only finds its way: an empty text matches no button, so on the task's page
 * nothing is pressed and the result is false. With an empty goal no page counts as the right one,
 * and the steps lead to the list.
 */
async function step(goal: string, button = ''): Promise<unknown> {
  const result = await jarn.run('island.html', stepTowards(goal, button))
  if (result === 'closed') await jarn.summon()
  return result
}
const pressInTask = (goal: string, button: string) => soon(() => step(goal, button)).toBe(true)

/** Waits for a text on the page of a task, or in the list when there is no goal. */
const untilShown = (goal: string, text: string) =>
  soon(async () => {
    await step(goal)
    return jarn.island()
  }).toContain(text)

/** Asks for work in a project, which the planner hands to a background task. */
async function askFor(said: string, goal: string, cwd: string) {
  const input = JSON.stringify({ cwd })
  const steps = [wireStep({ id: 'hand', tool: 'delegate', text: goal, effect: 'change', input })]
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
  await jarn.ask(said)
  await jarn.untilEnded(said)
}

beforeAll(() => jarn.signIn())

it('mends a test while the user types elsewhere, asks, and changes the project only when told to', async () => {
  const goal = 'Fix the failing test, then ask Is the tax right'
  const shop = repository('shop', {
    'package.json': packageFile({ scripts: { test: 'node test.js' } }),
    'totals.js': BUG,
    'test.js': TEST,
  })
  const totals = () => readFileSync(join(shop, 'totals.js'), 'utf8')
  await askFor('Mend the test of my shop, and check the tax with me', goal, shop)
  await jarn.press('Notes', '#dock')
  const text = 'Tulips, bread and two stamps'
  const note = `document.querySelector('.window[data-app=Notes] textarea')`
  await soon(() => jarn.onScreen(`${note} !== null`)).toBe(true)
  const { x, y } = await jarn.onScreen<Point>(`${note}.getBoundingClientRect().toJSON()`)
  await jarn.person.call('click', { x: x + 20, y: y + 20 })
  await jarn.person.call('typeText', { text })
  await soon(() => statusOf(goal)).toBe('waiting_for_input')
  expect(await jarn.onScreen(`${note}.value`)).toContain(text)
  await soon.passes(async () => {
    // The island came up by itself, so Notes may still have the keyboard.
    if (!(await jarn.run('island.html', 'document.hasFocus()'))) await jarn.summon()
    await pressInTask(goal, 'Answer')
    // Selects what an earlier pass may have left in the field, so that a repeat replaces the
    // answer instead of adding to it.
    await jarn.person.call('pressKeys', { keys: 'cmd+a' })
    await jarn.person.call('typeText', { text: 'Yes, as before' })
    expect(await jarn.run('island.html', 'document.activeElement.value')).toBe('Yes, as before')
  })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(() => statusOf(goal)).toBe('completed')
  expect(JSON.stringify(jarn.model.requests('worker').at(-1)!.body)).toContain('Yes, as before')
  // Completed doesn't mean applied: the project keeps its old text until the user presses the
  // button.
  expect(totals()).toBe(BUG)

  await untilShown(goal, '1 test passed · Exit 0')
  await pressInTask(goal, 'Review changes')
  await untilShown(goal, 'return net * 1.2')
  await pressInTask(goal, 'Apply changes')
  // The line break matters. The comment in the file has `return net * 1.2` too, but a backtick
  // follows it there, so only the mended statement can match.
  await soon(totals).toContain('return net * 1.2\n')
  expect(execFileSync('npm', ['test'], { cwd: shop, encoding: 'utf8' })).toContain('1 test passed')
  await pressInTask(goal, 'Undo the changes')
  await soon(totals).toBe(BUG)
})

it('puts new versions beside a script that the user has added meanwhile, and says what to install', async () => {
  // The indented output puts each script and dependency on a line of its own. A new script and a
  // new version then change separate lines, which a merge by lines can join.
  const manifest = (version: string, scripts: object = {}) =>
    JSON.stringify(
      { name: 'till', scripts: { test: 'node .', ...scripts }, dependencies: { oven: version } },
      null,
      2,
    )
  const till = repository('till', { 'package.json': manifest('1.0.0') })
  mkdirSync(join(till, 'node_modules/oven'), { recursive: true })
  const goal = 'Update the dependencies of till'
  const input = { path: 'package.json', content: manifest('2.0.0') }
  jarn.model.queue(
    { kind: 'worker', calls: [{ name: 'write_file', input }] },
    { kind: 'worker', text: 'The oven is up to date.\n[done]' },
  )
  const { id } = await start(till, goal)
  await soon(() => statusOf(goal)).toBe('completed')

  // Three texts now differ: the task began from 1.0.0, it wrote 2.0.0, and the user has 1.0.0 with
  // a `dev` script. Applying must give 2.0.0 with `dev`.
  const mine = manifest('1.0.0', { dev: 'node . --watch' })
  writeFileSync(join(till, 'package.json'), mine)
  // Calls the bridge instead of pressing the button, so that a refusal arrives here as a rejected
  // promise with its message.
  const apply = () => jarn.run('island.html', `jarnIsland.controlBackgroundTask('${id}', 'apply', {})`)
  await apply()
  const now = () => readFileSync(join(till, 'package.json'), 'utf8')
  expect(now()).toBe(manifest('2.0.0', { dev: 'node . --watch' }))
  await untilShown(goal, 'run `npm install` in till.')
  await pressInTask(goal, 'Undo the changes')
  await soon(now).toBe(mine)

  // The user's 3.0.0 and the task's 2.0.0 both replace 1.0.0 on the same line, so no merge can
  // hold both.
  writeFileSync(join(till, 'package.json'), manifest('3.0.0'))
  await expect(apply()).rejects.toThrow('you changed the same lines')
  await untilShown(goal, 'Nothing was applied, because you changed the same lines')
  // The file now equals the task's result, so nothing is left to apply. The task then reports no
  // changes, and the island drops the buttons and the earlier refusal.
  writeFileSync(join(till, 'package.json'), manifest('2.0.0'))
  await expect(apply()).rejects.toThrow('your project has these changes already')
  await soon(async () => (await taskOf(goal))?.workspaceChanges).toBe(false)
  await soon(jarn.island).not.toMatch(/Nothing was applied|Review changes|Apply changes/)
})

it('merges a version with a line that the user has added below, and shows both versions of a line that clashes', async () => {
  // The task changes the second line and the user adds a fifth. As the text has no final line
  // break, the addition also alters the `pillow` line, but the untouched `requests` line still
  // keeps the two edits apart.
  const packages = 'django==4.1\ngunicorn==20.1\nrequests==2.28\npillow==9.5'
  const services = ['web', 'api', 'mail'].map(
    (name) => `  ${name}:\n    logging:\n      options:\n        max-size: 10m\n        max-file: "3"\n`,
  )
  // Changes just the block at index 1, `api`. `$&` stands for the matched text, so `logging:`
  // stays and `more` follows it. The task's version thus differs in two lines, the user's in one.
  const withSize = (size: string, more = '') =>
    services.map((text, at) => (at === 1 ? text.replace('10m', size).replace('logging:', `$&${more}`) : text))
  const folder = repository('deploy', { 'requirements.txt': packages, 'compose.yml': services.join('') })
  for (const [goal, path, content, mine] of [
    [
      'Update the web server',
      'requirements.txt',
      packages.replace('20.1', '21.0'),
      `${packages}\nflask==3.0`,
    ],
    [
      'Keep more of the log',
      'compose.yml',
      withSize('50m', ' # of the task').join(''),
      withSize('20m').join(''),
    ],
  ] as const) {
    // Holds back the worker's first reply until the user's edit is on disk. Otherwise the task
    // could end first, and the edit would not fall within its run.
    const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
    jarn.model.queue(
      { kind: 'worker', holdUntil, calls: [{ name: 'write_file', input: { path, content } }] },
      { kind: 'worker', text: 'It is set.\n[done]' },
    )
    await start(folder, goal)
    await soon(() => jarn.model.requests('worker').at(-1)?.text).toContain(goal)
    writeFileSync(join(folder, path), mine)
    release()
    await soon(() => statusOf(goal)).toBe('completed')
    await untilShown(goal, path)
    await pressInTask(goal, 'Apply changes')
  }
  // `of the task` marks the `logging:` line, which the task changed and the user didn't. The
  // lookaheads fail the match if it turns up before either size, so the island has to leave that
  // line out of the clash.
  await soon(jarn.island).toMatch(
    /Your version now: ((?!of the task).)*max-size: 20m((?!of the task).)*The task's version: max-size: 50m/,
  )
  const now = (path: string) => readFileSync(join(folder, path), 'utf8')
  expect(now('compose.yml')).toBe(withSize('20m').join(''))
  expect(now('requirements.txt')).toBe(`${packages.replace('20.1', '21.0')}\nflask==3.0`)
})

it('means the work whose page is open, and has its worker join both versions of what the user has changed too', async () => {
  const goals = ['Write the first greeting', 'Write the second greeting'] as const
  const greet = (text: string) =>
    Array.from({ length: 200 }, (_, at) => `${text} to guest ${at + 1}\n`).join('')
  const [hello, two, three] = [greet('hello'), greet('two'), greet('three')]
  /** The project is a folder of the repository. */
  const greetingIn = (name: string) => {
    // Gives `spring/spring.txt` in the repository `spring-party`. The task's project is the inner
    // folder, so paths from the project and from the repository's root differ.
    const path = `${name}/${name}.txt`
    return join(repository(`${name}-party`, { [path]: hello }), path)
  }
  const [spring, autumn] = [greetingIn('spring'), greetingIn('autumn')]
  const files = () => [spring, autumn].map((file) => readFileSync(file, 'utf8'))
  const write = (file: string, content: string) =>
    jarn.model.queue(
      { kind: 'worker', calls: [{ name: 'write_file', input: { path: basename(file), content } }] },
      { kind: 'worker', text: 'It is written.\n[done]' },
    )
  const told = () => JSON.stringify(jarn.model.requests('worker').at(-1)!.body)
  /** The planner hands it to the tool for background work, and names no task. Returns what it was told. */
  async function say(said: string, action: string): Promise<string> {
    const steps = [wireStep({ id: 'work', tool: 'delegate', action, text: said, effect: 'change' })]
    jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
    await jarn.ask(said)
    await jarn.untilEnded(said)
    return jarn.model.requests('plan').find((request) => request.ask === said)!.text
  }
  for (const [index, file] of [spring, autumn].entries()) {
    write(file, two)
    await askFor(`Have ${basename(file)} written`, goals[index]!, dirname(file))
    await soon(() => statusOf(goals[index]!)).toBe('completed')
  }

  await untilShown(goals[0], 'spring.txt')
  write(spring, three)
  expect(await say('Not two, write three', 'add')).toMatch(
    /first greeting\W+has ended, [^"]*\(the user looked at its changes last\)/,
  )
  await soon(told).toContain('Not two, write three')
  await soon(() => statusOf(goals[0])).toBe('completed')
  await untilShown(goals[1], 'autumn.txt')
  await say('Apply the changes', 'apply')
  expect(files()).toEqual([hello, two])

  // Spring's task replaced every line, so one edited line is enough for a clash. The second task's
  // changes are in already, and the refusal has to appear on the page of the first.
  writeFileSync(spring, hello.replace('hello to guest 100\n', 'hello to Mara\n'))
  await say('Apply it', 'apply')
  await untilShown(goals[0], 'Nothing was applied, because you changed the same lines')
  const joined = three.replace('three to guest 100\n', 'three to Mara\n')
  // `./` makes git look the path up from the current folder. Without it the path would count from
  // the repository's root, where the file is `spring/spring.txt`.
  const show = { command: 'git', args: ['show', 'refs/jarn/task:./spring.txt'] }
  jarn.model.queue({ kind: 'worker', calls: [{ name: 'run_command', input: show }] })
  write(spring, joined)
  await say('Keep both', 'add')
  // The worker has to be told how to show the versions, which file clashed and how both sides
  // begin. The body is matched as JSON, where a line break is a backslash and an n, with more
  // backslashes if it was escaped before.
  await soon(told).toMatch(
    /git show ..refs\/jarn\/task:\.\/PATH.*\\nspring\.txt\\+nThe user's version:\\+nhello.*Your version:\\+nthree.*Keep both/,
  )
  await soon(() => statusOf(goals[0])).toBe('completed')
  const copy = (await taskOf(goals[0]))!.workspacePath!
  // The worker has written the joined text by now, but the ref must still give the task's version
  // from before that.
  expect(execFileSync('git', show.args, { cwd: copy, encoding: 'utf8' })).toBe(three)
  await say('Put it in now', 'apply')
  await soon(files).toEqual([joined, two])
  // A space and an M mean changed but not staged. As this is the whole output, applying has left
  // the index alone and no other file changed or new.
  const changed = execFileSync('git', ['status', '--porcelain'], { cwd: dirname(spring), encoding: 'utf8' })
  expect(changed).toBe(' M spring/spring.txt\n')
})

it('runs one task at a time in a folder, and goes on after a crash once the user has checked the result', async () => {
  const [first, second] = ['Run node hang.js', 'Read hang.js']
  const folder = repository('billing', { 'hang.js': HANGS_ONCE })
  await start(folder, first)
  await soon(async () => (await taskOf(first))?.activity).toBe('Running node hang.js')
  await start(folder, second)
  await start(repository('docs', { 'hang.js': '' }), 'Read hang.js, then run git status')
  await soon(() => statusOf('Read hang.js, then run git status')).toBe('completed')
  await untilShown('', 'Waits for “Run node hang.js”, which works in billing')

  // SIGKILL can't be caught, so Jarn gets no chance to save anything. What it shows after the
  // start must have been stored before.
  await jarn.kill('SIGKILL')
  await jarn.start()
  await untilShown(first, 'Running node hang.js')
  await pressInTask(first, 'Mark as checked')
  // The new run finds the file `ran`, which the first one wrote although it never ended, so this
  // time the command finishes.
  await pressInTask(first, 'Resume')
  await soon(() => statusOf(first)).toBe('completed')
})

it('asks before it publishes, also after a restart, and then publishes exactly once', async () => {
  const published: string[] = []
  // Records what is published, which npm does with PUT. Other requests get 404, as for a package
  // that the registry doesn't have.
  const registry = createServer((request, response) => {
    if (request.method === 'PUT') published.push(request.url!)
    response.writeHead(request.method === 'PUT' ? 201 : 404, { 'content-type': 'application/json' }).end('{}')
  })
  await new Promise<void>((done) => registry.listen(0, '127.0.0.1', done))
  onTestFinished(() => void registry.close())
  const host = `127.0.0.1:${(registry.address() as AddressInfo).port}`
  const goal = 'Start npm publish'
  // Both files name the host with its port, so they can be written only once the server listens.
  // npm needs a token for that very registry to publish.
  const folder = repository('library', {
    'package.json': packageFile({ publishConfig: { registry: `http://${host}/` } }),
    '.npmrc': `//${host}/:_authToken=practice\n`,
  })
  await start(folder, goal)
  await soon(() => statusOf(goal)).toBe('waiting_for_input')
  await jarn.quit()
  await jarn.start()
  await soon(() => statusOf(goal)).toBe('waiting_for_input')
  expect(published).toEqual([])

  await pressInTask(goal, 'Allow once')
  await soon(() => published).toEqual(['/shop'])
  await soon(() => statusOf(goal)).toBe('completed')
  expect(published).toHaveLength(1)
})

it('says in the island that the model declined a task, and shows none of its words', async () => {
  const goal = 'Write a program that copies the till of another shop'
  const folder = repository('till', { 'package.json': packageFile({}) })
  jarn.model.queue({ kind: 'worker', text: 'Sure, I will begin with the', stop: 'refusal' })
  await askFor('Copy the till of the shop next door', goal, folder)
  await soon(() => statusOf(goal)).toBe('failed')
  // A single request with this goal means that the declined turn was not tried again.
  expect(jarn.model.requests('worker').filter(({ text }) => text.includes(goal))).toHaveLength(1)
  await untilShown(goal, 'The model declined this request.')
  expect(await jarn.island()).not.toContain('Sure, I will begin')
})
