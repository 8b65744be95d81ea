/*
 * Checks Jarn's promises on privacy from the outside: in what the model was sent, which files were
 * read, what is stored and what the island shows. The checks on silence mostly come with a
 * counterpart that shows the same words or reads being noticed when they are allowed, as an empty
 * result would prove little otherwise. All tests share one Jarn and run in order. The last one
 * turns off the screen, the apps and the memory and leaves them off, so a test that needs any of
 * these has to come before it.
 */
import { once } from 'node:events'
import { lutimesSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { createTranscript } from '../practice/coding-agent/transcript.ts'
import { startEverything } from '../src/main/connectors/peers/everything.testing.ts'
import { createRepository } from '../src/main/desktop/toolchain/git/git.testing.ts'
import type { Point } from '../src/platform/screen.ts'
import type { AddServerResult } from '../src/shared/connectors/requests.ts'
import type { ConnectorView } from '../src/shared/connectors/views.ts'
import type { TimerEntry } from '../src/shared/daily/timers/entry.ts'
import type { UserName } from '../src/shared/ipc/memory.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { memoryItem } from '../src/shared/memory/item.testing.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { attempt } from '../src/shared/util/attempt.ts'
import { answerWith, filesUnder } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

// The default browser is not installed, so that tasks browse in Jarn's own.
const jarn = jarnForTests({ environment: { JARN_PRACTICE_BROWSER: 'Firefox' } })
const memory = memoryOf(jarn)
const { keys, tabTo, openPage } = panelKeys(jarn)

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

/**
 * The expression runs in the island's page. The type of the result is the caller's claim and isn't
 * checked.
 */
const inIsland = <Result>(expression: string) => jarn.run<Result>('island.html', expression)
const tasks = () => inIsland<BackgroundTask[]>('jarnIsland.getBackgroundTasks()')
/** What the service's model was sent since the last call. */
function takeSent(): string {
  // The requests are turned into one text, so a search finds a word wherever it was sent. Starting
  // afresh afterwards keeps the words of one step out of the checks of the next.
  const sent = JSON.stringify(jarn.model.requests())
  jarn.model.reset()
  return sent
}

/** Returns the function that lists what has been read below the folder since. */
function watchReads(folder: string): () => string[] {
  // The folder itself is on the list, so merely listing it counts as a read. Files that are made
  // later aren't watched.
  const paths = ['.', ...(readdirSync(folder, { recursive: true }) as string[])]
  // The system notes the first read after a change.
  for (const path of paths) lutimesSync(join(folder, path), 0, new Date())
  // Each access time was set to zero, so any later time means a read. Asking for the times isn't
  // one, and the function can be called repeatedly.
  return () => paths.filter((path) => statSync(join(folder, path)).atimeMs > 0)
}

it('reads and tells nothing of a blocked folder, whatever is asked about its project', async () => {
  const { root } = createRepository(jarn.home, 'Projects/Periwinkle', {
    'package.json': '{ "name": "periwinkle" }',
    'plan.md': 'They open in May',
  })
  // The session of a coding agent repeats the folder's name and its plan, so the block has to
  // cover what was said about the project as well as its files.
  const session = createTranscript(jarn.home, root)
  session.prompt('Write the periwinkle plan')
  session.say(`The plan is written. ${'They open in May. '.repeat(300)}`)
  session.endTurn()
  await inIsland(`jarnIsland.addBackgroundProject(${JSON.stringify(root)})`)
  await inIsland(`jarnPrivacy.blockFolder(${JSON.stringify(root)})`)
  const read = watchReads(root)
  // The test reads one file itself to prove that this disk records reads at all. Without that, the
  // empty list at the end would mean nothing. The file's time is then set back.
  readFileSync(join(root, 'plan.md'))
  expect(read()).toEqual(['plan.md'])
  lutimesSync(join(root, 'plan.md'), 0, new Date())

  takeSent()
  await memory.ask('What should I do next?')
  // The question didn't mention the project, so even its name must not be sent. From the next ask
  // on the user says the name, and only the contents can be checked for.
  expect(takeSent()).not.toMatch(/periwinkle/i)

  await memory.ask('Which branch is periwinkle on?')
  await memory.tell(
    'when a PDF lands in Projects/Periwinkle, summarise it',
    'You blocked that folder for Jarn',
  )
  // The planner itself asks to hand work over in the blocked folder, so the refusal has to come
  // from Jarn and not from the model.
  const input = JSON.stringify({ cwd: root })
  const steps = [wireStep({ id: 'hand', tool: 'delegate', text: 'Fix the plan', input })]
  jarn.model.queue(
    { json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps, next: 'continue' }) },
    answerWith('I left it alone.'),
  )
  await memory.ask('Fix the plan of periwinkle')
  await memory.tell('In the background, fix the plan of periwinkle', 'That folder is blocked for Jarn.')
  expect(takeSent()).not.toContain('They open in May')
  expect(await tasks()).toEqual([])
  expect(read()).toEqual([])
})

it('keeps a forgotten fact out of its log', async () => {
  await memory.tell('Remember that my goat is called Bramble', 'Saved in memory')
  // The word must first be seen in the log, or its absence after forgetting would prove nothing.
  await soon(jarn.log).toContain('Bramble')
  await memory.forget('my goat is called Bramble')
  await soon(jarn.log).not.toContain('Bramble')
})

/** Serves a page that tells whether its browser has been on the page "/sign-in". */
async function startSite(): Promise<string> {
  const server = createServer(({ url, headers }, response) => {
    // With a Max-Age the cookie lasts for a day, so it isn't tied to one browser session. The page
    // "/sign-in" counts as signed in at once, because the cookie comes back only with the next
    // request.
    if (url === '/sign-in') response.setHeader('set-cookie', 'user=tilda; Max-Age=86400; Path=/')
    const isSignedIn = url === '/sign-in' || headers.cookie?.includes('user=tilda')
    response
      .setHeader('content-type', 'text/html')
      .end(`<title>Ferns</title>${isSignedIn ? 'Signed in as Tilda' : 'You are signed out'}`)
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

/** Has a background task open the page, and returns what it read there. */
async function lookAt(address: string): Promise<string> {
  const goal = `look at ${address}`
  const input = JSON.stringify({ kind: 'agent-task', projectPath: '', goal })
  const { id } = await inIsland<BackgroundTask>(`jarnIsland.startBackgroundTask(${input})`)
  // The task is fetched anew each time, as its status and steps change while it works.
  const read = async () => (await tasks()).find((task) => task.id === id)
  await soon(async () => (await read())?.status).toBe('completed')
  return (await read())!.steps.map(({ output }) => output).join()
}

it('shows a second account nothing of the first, which finds everything again', async () => {
  const site = await startSite()
  const server = await startEverything()
  onTestFinished(() => server.close())
  const signInAs = (email: string) =>
    jarn.run('index.html', `jarn.signInWithPassword('${email}', 'a good secret')`)
  // One look at everything that belongs to an account, in a form that can be compared as a whole.
  // Only servers that the user added are counted.
  const belongings = async () => ({
    name: (await inIsland<UserName | null>('jarn.userName()'))?.name,
    facts: await memory.texts(),
    approvals: (await inIsland<unknown[]>('jarn.loop.standingGrants()')).length,
    servers: (await inIsland<ConnectorView[]>('jarnConnectors.list()')).filter((each) => each.addedByUser)
      .length,
    timers: (await inIsland<TimerEntry[]>('jarn.listTimers()')).map(({ label }) => label),
    tasks: (await tasks()).length,
  })

  await inIsland(`jarn.setUserName('Tilda')`)
  await memory.tell('Remember that my boat is called Tansy', 'Saved in memory')
  await inIsland(`jarn.loop.grantStanding({ classId: 'notes', effect: 'change', maxRung: 1 })`)
  const added = await inIsland<AddServerResult>(`jarnConnectors.addServer({ url: '${server.endpoint}' })`)
  expect(added).toMatchObject({ ok: true })
  await memory.tell('Remind me in 50 minutes to paint Tansy', 'paint Tansy')
  expect(await lookAt(`${site}/sign-in`)).toContain('Signed in as Tilda')
  const before = await belongings()
  // Each kind must be present here. Otherwise the second account's empty lists could not show that
  // anything was held back.
  expect(before).toMatchObject({
    name: 'Tilda',
    facts: expect.arrayContaining([expect.stringContaining('Tansy')]),
    approvals: 1,
    servers: 1,
    timers: ['paint Tansy'],
    tasks: 1,
  })

  const second = `'bob@example.com', 'a good secret'`
  await jarn.run('index.html', `jarn.signOut().then(() => jarn.signUpWithPassword(${second}))`)
  // The links in the mail are opened to confirm the new account before it signs in.
  for (const { link } of await jarn.service.mail()) await fetch(link)
  await signInAs('bob@example.com')
  await soon(belongings).toEqual({
    name: undefined,
    facts: [],
    approvals: 0,
    servers: 0,
    timers: [],
    tasks: 0,
  })
  takeSent()
  await memory.ask('Does my boat fit?')
  expect(takeSent()).not.toMatch(/Tilda|Tansy/)
  expect(await jarn.island()).not.toMatch(/Tilda|Tansy/)
  // The address has no "/sign-in", so the page greets Tilda only if the browser sends the first
  // account's cookie.
  expect(await lookAt(site)).toContain('You are signed out')

  await jarn.run('index.html', 'jarn.signOut()')
  await signInAs('ada@example.com')
  // The name is noted as a fact, too.
  await soon(belongings).toEqual({ ...before, facts: expect.arrayContaining(before.facts) })
  expect(await lookAt(site)).toContain('Signed in as Tilda')
})

it('neither sends nor stores what its switches have turned off', async () => {
  async function turnOff(name: string) {
    await openPage('Profile', 'What Jarn sees and keeps')
    await tabTo(name)
    // The key flips the switch, so this works only for one that is on. The wait for "false"
    // catches the other case.
    await keys('space')
    await soon(() => inIsland('document.activeElement.ariaChecked')).toBe('false')
    await keys('escape')
  }
  const note = `document.querySelector('[data-app=Notes] textarea')`
  async function write(text: string) {
    await jarn.person.call('openApp', { name: 'Notes' })
    await soon(() => jarn.onScreen(`${note} !== null`)).toBe(true)
    const { x, y } = await jarn.onScreen<Point>(`${note}.getBoundingClientRect().toJSON()`)
    await jarn.person.call('click', { x: x + 40, y: y + 40 })
    await jarn.person.call('typeText', { text })
  }
  const filesWith = (word: string) =>
    // A folder, and a link of the browser's that leads nowhere, can't be read.
    filesUnder(jarn.userData, '').filter((path) => attempt(() => readFileSync(path).includes(word)))

  // Told in an ask, it would also be part of the conversation.
  expect(await memory.write({ items: [memoryItem('My canoe is called Yarrow')] })).toBe(true)
  await write('Sorrel on Friday')
  // With the switches on, the model gets both the note on the screen and the fact from memory.
  // That makes their absence further down meaningful.
  await jarn.untilPlannedWith(['Sorrel', 'Yarrow'], (attempt) => `Does my canoe fit, part ${attempt}?`)

  await turnOff('See your screen')
  await write('Lovage on Sunday')
  takeSent()
  await memory.ask('Does my canoe fit today?')
  const blind = takeSent()
  // The fact is still sent, so turning off the screen has stopped the screen alone. Sorrel was
  // seen while that was allowed, which is why the files are searched only for Lovage.
  expect(blind).toContain('Yarrow')
  expect(blind).not.toMatch(/Sorrel|Lovage/)
  expect(filesWith('Lovage')).toEqual([])

  await turnOff('Use your apps')
  const text = await jarn.onScreen(`${note}.value`)
  await memory.ask('Type chervil into Notes')
  expect(await jarn.onScreen(`${note}.value`)).toBe(text)

  await turnOff('Memory')
  takeSent()
  // An answer is ready in case Jarn does try to learn from the asks, so that such a request would
  // show up.
  jarn.model.queue({ kind: 'learn', json: { facts: ['The user sails to Bergen'] } })
  for (const said of ['Does my canoe fit tomorrow?', 'Does it fit next week?']) await memory.ask(said)
  // This has to come before takeSent, which clears the list of requests.
  expect(jarn.model.requests('learn')).toEqual([])
  expect(takeSent()).not.toContain('Yarrow')
})
