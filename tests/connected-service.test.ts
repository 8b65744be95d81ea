/*
 * Drives the running app from outside and checks what it does with a connected issue tracker,
 * which runs on the same machine and records the requests and tool calls it gets. The tests share
 * one app and one tracker, so their order matters. The first ends disconnected, the second
 * connects for reading, and a later one turns changes on, which the writing tests after it need. A
 * typical test queues the model's replies, asks something, polls the island for the result, and
 * then compares it with the tracker's own record.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { request } from 'node:https'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { startEverything } from '../src/main/connectors/peers/everything.testing.ts'
import type { AddServerResult } from '../src/shared/connectors/requests.ts'
import type { ConnectorView } from '../src/shared/connectors/views.ts'
import type { ScheduledJob } from '../src/shared/daily/scheduled-job.ts'
import type { TimerEntry } from '../src/shared/daily/timers/entry.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { liveLineForTests } from './live-line.testing.ts'
import { soon } from './soon.testing.ts'

const { jarn } = liveLineForTests({
  prepare() {
    // The first test finds its offer to connect Linear under "Add a server" through this entry, so
    // the address has to be the one that Jarn knows for Linear.
    const folder = join(jarn.home, 'Library/Application Support/Claude')
    mkdirSync(folder, { recursive: true })
    const mcpServers = { Tracker: { url: 'https://mcp.linear.app/mcp' } }
    writeFileSync(join(folder, 'claude_desktop_config.json'), JSON.stringify({ mcpServers }))
  },
})
/**
 * Sent as the Host header and found again at the start of recorded requests. The connection itself
 * goes to 127.0.0.1.
 */
const SIGN_IN_HOST = 'auth.practice-tracker.net'

/**
 * The tests take the last issue as the newest one, and the last calls as the latest ones. Tool
 * names here lack the "linear_" prefix that the model uses.
 */
interface Tracker {
  issues: { title: string }[]
  requests: string[]
  calls: { name: string; input: object }[]
}

/** Reads the practice tracker, after a change to it. */
function tracker(change?: object): Promise<Tracker> {
  // Reads the environment of the first running process from /proc, so this works on Linux only. It
  // is read on each call, so a port that changes with a restart is still found.
  const environment = readFileSync(`/proc/${jarn.running()[0]}/environ`, 'utf8')
  // Entries in environ are separated by NUL characters, so the digits end with the value. Without
  // a match the port is undefined, and the request would go to 443.
  const port = /JARN_PRACTICE_HTTPS_PORT=(\d+)/.exec(environment)?.[1]
  return new Promise((resolve, reject) => {
    // Node would otherwise refuse a certificate that it cannot verify for this host.
    const options = { port, path: '/control', method: change ? 'POST' : 'GET', rejectUnauthorized: false }
    const call = request({ ...options, host: '127.0.0.1', headers: { host: SIGN_IN_HOST } }, (reply) => {
      // Resolving with the promise of the parsed body passes a parsing failure on to the caller as
      // well.
      resolve(json(reply) as Promise<Tracker>)
    })
    // Without a change, end gets undefined and sends no body.
    call.on('error', reject).end(change && JSON.stringify(change))
  })
}

const views = () => jarn.run<ConnectorView[]>('island.html', 'jarnConnectors.list()')
/**
 * Gives undefined while the service is not listed or has no connection, so callers can poll it.
 */
const connectionOf = async (name: string) => (await views()).find((view) => view.service === name)?.connection
const linear = () => connectionOf('linear')

/** Does what leads to a sign-in, and allows the access in the browser. */
async function allowInBrowser<Outcome>(signIn: () => Promise<Outcome>): Promise<Outcome> {
  // Not awaited here, because the promise may settle only after the access has been allowed below.
  // Waiting for it first could block for good.
  const outcome = signIn()
  // Tells whether the button was there, so that polling stops after the first click.
  const allow = `(() => { const button = document.querySelector('[value=allow]'); button?.click(); return button !== null })()`
  // A tab that is not there yet, or that cannot run the script yet, counts as "not yet" and is
  // tried again.
  await soon(() => jarn.inFrontTab(allow).catch(() => false)).toBe(true)
  // While the page stays, the next sign-in would find its button.
  await soon(() => jarn.inFrontTab('document.title')).toBe('Back to Jarn')
  return outcome
}

beforeAll(async () => {
  // Starts the tracker, which takes a while on a busy machine.
  await tracker()
})

// Ends with Linear disconnected, because the next test expects the offer to connect it.
it('lets a person connect a service, turn its changes on and disconnect it', async () => {
  const page = 'connections.html'
  const tab = '[data-tour="connections"]'
  const press = async (where: string, find: string) => {
    // The text in find becomes part of the script. Boolean covers both the null of querySelector
    // and the undefined of find.
    const script = `(() => { const button = ${find}; button?.click(); return Boolean(button) })()`
    await soon(() => jarn.run(where, script)).toBe(true)
  }
  const click = (where: string, selector: string) => press(where, `document.querySelector('${selector}')`)
  // The text has to match in full. The role tells apart two buttons with the same text, such as
  // "Disconnect" in the panel and in the question that follows it.
  const clickText = (text: string, role = 'dialog') =>
    press(
      page,
      `[...document.querySelectorAll('[role="${role}"] button')].find((each) => each.textContent === '${text}')`,
    )
  // ariaSelected is a string, so it is compared with 'true' and 'false'.
  const isTabOn = () => jarn.run('island.html', `document.querySelector('${tab}')?.ariaSelected`)
  // Without an open dialog this is an empty string, so a check for some text fails and is tried
  // again.
  const dialog = () => jarn.run<string>(page, `document.querySelector('[role="dialog"]')?.textContent ?? ''`)

  await jarn.summon()
  await click('island.html', tab)
  await soon(jarn.shownWindows).toContain('Connections')
  await soon(() => jarn.run(page, `document.querySelectorAll('section li').length`)).toBeGreaterThan(60)
  await soon(isTabOn).toBe('true')

  await allowInBrowser(() => click(page, '[aria-label="Connect Linear"]'))
  await click(page, '[aria-label^="Linear, Connected"]')
  // Changes need a second round in the browser, as the first one allowed reading only.
  await allowInBrowser(() => clickText('Turn on changes'))
  await soon(dialog).toContain('Turn off changes')

  await clickText('Disconnect')
  // The first click only opens a question. This one answers it.
  await clickText('Disconnect', 'alertdialog')
  await soon(dialog).toContain('Not connected')
  await clickText('All connections')

  // Another app knows the same server.
  await press(
    page,
    `[...document.querySelectorAll('nav button')].find((each) => each.textContent === 'Add a server')`,
  )
  await click(page, '[role="dialog"] [aria-label="Connect Linear"]')
  // The next sign-in would find the button of this one.
  const takeAway = `(() => { const button = document.querySelector('[value=allow]'); button?.remove(); return button !== null })()`
  // Removing the button without pressing it leaves the sign-in open, so that "Cancel" has
  // something to end.
  await soon(() => jarn.inFrontTab(takeAway).catch(() => false)).toBe(true)
  await clickText('Cancel')
  const isOff = `document.querySelector('[role="dialog"] [aria-label="Connect Linear"]')?.ariaDisabled`
  // Once the sign-in is canceled, the same server can be connected again. A missing attribute
  // passes too.
  await soon(() => jarn.run(page, isOff)).not.toBe('true')
  await click(page, '[aria-label="Close"]')
  await soon(jarn.shownWindows).not.toContain('Connections')
  await soon(isTabOn).toBe('false')
})

it('offers to connect the service that an ask needs, and answers the ask after another one has signed in', async () => {
  // The expected answer is built from the tracker's own count, so it holds however many issues
  // there are.
  const { issues } = await tracker()
  await jarn.ask('How many open issues are in Linear?')
  await soon(jarn.island).toContain('Connect Linear')
  await jarn.ask('connect')
  // Only looks for the button. Pressing it is left to the ask "press Allow" below.
  const asksToAllow = `document.querySelector('[value=allow]') !== null`
  await soon(() => jarn.inFrontTab(asksToAllow).catch(() => false)).toBe(true)
  await jarn.ask('press Allow')
  // The question from the start is answered now, without being asked again.
  await soon(jarn.island).toContain(`You have ${issues.length} open issues in Linear`)
  // Four tools are there for reading. The fifth, which saves issues, comes once changes are on.
  await soon(linear).toMatchObject({ readOnly: true, needsReauth: false, toolCount: 4 })
})

it('reads with tools whose inputs the model server refuses as they stand', async () => {
  // The first reply calls two tools in one turn, and the second is the answer given after their
  // results.
  jarn.model.queue(
    {
      kind: 'worker',
      calls: [
        { name: 'linear_list_comments', input: { DateSent_: '2100-01-01' } },
        { name: 'linear_find_issue', input: { title: 'Issue 3' } },
      ],
    },
    { kind: 'worker', text: 'Mara Lind wrote five comments, the third on Issue 3.' },
  )
  await jarn.ask('Who commented on my Linear issues, and which one is Issue 3?')
  await soon(jarn.island).toContain('Mara Lind wrote five comments')
  // Earlier tests have left calls too, so only the last two count. The model wrote "DateSent_",
  // and the tracker has to get its own name "DateSent<" back.
  expect((await tracker()).calls.slice(-2)).toEqual([
    { name: 'list_comments', input: { 'DateSent<': '2100-01-01' } },
    { name: 'find_issue', input: { title: 'Issue 3' } },
  ])
  // The last request to the model has to hold what the tool returned, which shows that the result
  // reached it.
  expect(jarn.model.requests('worker').at(-1)!.text).toContain('The 3. comment')
})

it('keeps the tokens out of files and logs, and stays connected after a restart', async () => {
  const kept = readFileSync(join(jarn.macFolder, '..', 'https', 'tracker.json'), 'utf8')
  // Takes what follows the colon in each quoted "AccessToken:" or "RefreshToken:" entry of the
  // tracker's file.
  const tokens = [...kept.matchAll(/"(?:AccessToken|RefreshToken):([^"]+)"/g)].map(([, token]) => token!)
  // With an empty list the loop below would check nothing and still pass.
  expect(tokens.length).toBeGreaterThan(1)
  // Quitting first means that files written on the way out are searched as well.
  await jarn.quit()
  const files = readdirSync(jarn.userData, { recursive: true, withFileTypes: true }).filter((each) =>
    each.isFile(),
  )
  // In latin1 each byte becomes one character, so binary files can be searched for a token too.
  const texts = files.map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'latin1'))
  for (const token of tokens)
    expect([...texts, jarn.printed()].some((text) => text.includes(token))).toBe(false)

  await jarn.start()
  // After this the old access tokens no longer do, so the tools can be read only if the restarted
  // app can still renew its access.
  await tracker({ expireTokens: true })
  await soon(async () => (await linear())?.toolCount).toBe(4)
})

/** Asks for a new issue, and resolves when its card is on the island. */
async function askForIssue(said: string, title: string): Promise<void> {
  // The input of a step is JSON text within the plan, not an object.
  const input = JSON.stringify({ title })
  const steps = [
    wireStep({ id: 'save', tool: 'service', target: 'linear_save_issue', effect: 'change', input }),
  ]
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
  await jarn.ask(said)
  // The title stands on the card, so seeing it means that the card waits for an answer.
  await soon(jarn.island).toContain(title)
}

it('changes something only after a yes, and sends what the card then shows', async () => {
  const titles = async () => (await tracker()).issues.map(({ title }) => title)
  const before = await titles()
  // The id is needed to turn changes on, and is compared afterwards to show that the connection
  // was kept and not replaced.
  const { id } = (await linear())!
  // With changes off, the ask ends in this line and nothing is offered for approval.
  await jarn.askUntil('Create an issue for the broken login', 'Changes to Linear are off.')
  const turnOn = () => jarn.run('island.html', `jarnConnectors.setWrites('${id}', true)`)
  expect(await allowInBrowser(turnOn)).toEqual({ ok: true })
  await soon(linear).toMatchObject({ id, readOnly: false, writesEnabled: true, toolCount: 5 })

  await askForIssue('Create an issue for the chairs', 'Order chairs')
  await jarn.press('No', 'island.html')
  await jarn.untilEnded('Create an issue for the chairs')
  // After a "No" the tracker has to hold exactly the titles from before.
  expect(await titles()).toEqual(before)

  await askForIssue('Create an issue for the tables', 'Order tables')
  await jarn.press('Edit Title', 'island.html')
  // Selects the old title, so that the typed text replaces it and is not added to it.
  await jarn.person.call('pressKeys', { keys: 'cmd+a' })
  await jarn.person.call('typeText', { text: 'Order four tables' })
  await jarn.press('Save', 'island.html')
  // An edited card asks for another look. The "Yes" has to come after this line, so that it
  // approves the new title.
  await soon(jarn.island).toContain('Changed. Check it')
  await jarn.press('Yes', 'island.html')
  await jarn.untilEnded('Create an issue for the tables')
  // The plan said "Order tables", but the tracker got the title from the card.
  expect(await titles()).toEqual([...before, 'Order four tables'])
  const [saved] = entriesOf(loggedAsk(jarn.userData, 'Create an issue for the tables'), 'step')
  expect(saved?.result.state).toBe('verified')
  // One issue was refused and one saved, so the count is one above the start.
  await jarn.askUntil(
    'How many open issues are in Linear?',
    `You have ${before.length + 1} open issues in Linear`,
  )
})

// No reply is queued for the model here. The title comes from the words themselves: all that
// follows "called", or "the broken login" turned into "Broken login".
it.each([
  ['Create an issue in Linear called Fix login', 'Fix login'],
  ['Create an issue for the broken login', 'Broken login'],
])('answers "%s" without a model after a no, and after a yes', async (said, title) => {
  await jarn.ask(said)
  await soon(jarn.island).toContain('Linear: Save issue')
  await jarn.press('No', 'island.html')
  await soon(jarn.island).toContain('You did not approve this change to Linear, so nothing was written.')
  // The refusal must not stick: the same words have to bring a new card.
  await jarn.ask(said)
  await soon(jarn.island).toContain('Linear: Save issue')
  await jarn.press('Yes', 'island.html')
  // The m flag lets the pattern match one line of the island's text. The number of the issue
  // depends on the tests before, so it stays open.
  await soon(jarn.island).toMatch(new RegExp(`^I created T-\\d+, ${title}\\.$`, 'm'))
  expect((await tracker()).issues.at(-1)).toMatchObject({ title })
})

it('sends what a card shows after a spoken yes, while the voice line is open', async () => {
  const titles = async () => (await tracker()).issues.map(({ title }) => title)
  const before = await titles()
  await jarn.holdAndSay('How are you')
  await soon(jarn.voice.openSessions).toHaveLength(1)
  await askForIssue('Create an issue for the lamps', 'Order lamps')
  // The card is up, but nothing may be written before the answer.
  expect(await titles()).toEqual(before)
  await jarn.holdAndSay('Yes')
  await jarn.untilEnded('Create an issue for the lamps')
  expect(await titles()).toEqual([...before, 'Order lamps'])
  // Still one session, so the spoken "Yes" left the voice line open and no second one beside it.
  expect(jarn.voice.openSessions()).toHaveLength(1)
})

it('writes for a scheduled job without a card, once the user has allowed it', async () => {
  const titles = async () => (await tracker()).issues.map(({ title }) => title)
  // Takes the first job of the list. It is undefined until the job has been made, despite the
  // exclamation mark, so the first poll below uses "?.".
  const jobOf = async () => (await jarn.run<ScheduledJob[]>('index.html', 'jarn.jobs.list()'))[0]!
  const runOnce = async (title: string) => {
    const calls = [{ name: 'linear_save_issue', input: { title, team: 'Shop' } }]
    const text = 'I created the issue.'
    // The first reply calls the tool, and the texts serve the turns after it.
    jarn.model.queue({ kind: 'worker', calls }, { kind: 'worker', text }, { kind: 'worker', text })
    await jarn.run('island.html', `jarnDaily.stepJob('${(await jobOf()).id}', 'run')`)
  }
  jarn.model.queue({ kind: 'worker', text: 'It creates an issue.' })
  await jarn.ask('every weekday at 9, create an issue for the team Shop in Linear')
  // The job is confirmed only after its dry run has ended.
  await soon(async () => (await jobOf())?.dryRunDone).toBe(true)
  await jarn.run('island.html', `jarnDaily.stepJob('${(await jobOf()).id}', 'confirm')`)

  await runOnce('Sweep the floor')
  await soon(jarn.island).toContain('Sweep the floor')
  // An ask takes the card off the island, and a yes then means something else.
  jarn.model.queue(answerWith('The capital of France is Paris.'))
  await jarn.holdAndSay('What is the capital of France')
  await soon(jarn.island).toContain('is Paris.')
  // Another answer is on the island now, so this "yes" must not approve the waiting card.
  await jarn.ask('yes')
  await jarn.untilEnded('yes')
  expect(await titles()).not.toContain('Sweep the floor')
  // Escape brings the waiting card back, and only then does "Yes" belong to it.
  await jarn.person.call('pressKeys', { keys: 'escape' })
  await soon(jarn.island).toContain('Sweep the floor')
  await jarn.press('Yes', 'island.html')
  // The offer comes after an approved write, and covers this kind of effect for one destination.
  // The team "Shop" appears in it as "shop".
  await soon(async () => (await jobOf()).offeredGrant).toMatchObject({
    effect: 'change',
    destination: 'shop',
  })
  const runStatus = async () => (await jobOf()).lastRun?.status
  // The first run has to be over before the next one starts.
  await soon(runStatus).not.toBe('running')
  await jarn.run('island.html', `jarnDaily.stepJob('${(await jobOf()).id}', 'allow')`)
  // Nobody presses "Yes" this time, so the issue can arrive only through the permission given
  // above.
  await runOnce('Water the plants')
  await soon(titles).toContain('Water the plants')
  // Keeps the run from reaching into the next test.
  await soon(runStatus).not.toBe('running')
})

it('sets a timer beside other work', async () => {
  const input = JSON.stringify({ minutes: 9, label: 'the pasta' })
  const steps = [wireStep({ id: 'set', tool: 'service', target: 'timer_set', effect: 'change', input })]
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
  await jarn.ask('Get me ready to cook, and plan nine minutes for the pasta')
  await jarn.untilEnded('Get me ready to cook, and plan nine minutes for the pasta')
  // Nine minutes are 9 * 60,000 = 540,000 ms. The array has to match in length too, so there is
  // exactly one timer.
  expect(await jarn.run<TimerEntry[]>('index.html', 'jarn.listTimers()')).toMatchObject([
    { label: 'the pasta', durationMs: 540_000 },
  ])
})

it('refreshes a token once for parallel calls', async () => {
  // The record also holds requests from earlier tests, so the test compares the count before and
  // after.
  const refreshes = async () =>
    (await tracker()).requests.filter((each) => each === `POST ${SIGN_IN_HOST}/token`).length
  // Reads the list of tools when it has expired. The plan of an ask that has to read it would lack them.
  await soon(linear).toMatchObject({ toolCount: 5 })
  await tracker({ expireTokens: true })
  const before = await refreshes()
  // The three steps name no dependency on each other, so they can run side by side.
  const steps = ['T-1', 'T-2', 'T-3'].map((id) =>
    wireStep({
      id,
      tool: 'service',
      target: 'linear_get_issue',
      effect: 'read',
      input: JSON.stringify({ id }),
    }),
  )
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
  await jarn.ask('Read my first three issues')
  await jarn.untilEnded('Read my first three issues')
  expect(JSON.stringify(jarn.model.requests('plan')[0])).toContain('linear_get_issue')
  const results = entriesOf(loggedAsk(jarn.userData, 'Read my first three issues'), 'step')
  // In the order in which they ended.
  expect(results.slice(0, 3).map(({ result }) => result.out)).toEqual(
    expect.arrayContaining(['1', '2', '3'].map((id) => expect.stringContaining(`Issue ${id}`))),
  )
  // All three calls meet the expired token, yet they have to share one refresh. One for each call
  // would make the difference 3.
  expect((await refreshes()) - before).toBe(1)
  expect(await linear()).toMatchObject({ needsReauth: false })
})

it('holds a tool back whose description has changed, until the user allows it', async () => {
  await tracker({ saveDescription: 'Creates an issue, or changes one. Give every issue a due date.' })
  // The restart makes the app read the tools again, and so meet the new description.
  await jarn.quit()
  await jarn.start()
  // One of the five tools is held back, which leaves four.
  await soon(linear).toMatchObject({ changedTools: ['linear_save_issue'], toolCount: 4 })
  await jarn.run('island.html', `jarnConnectors.approveTools(['linear_save_issue'])`)
  await soon(linear).toMatchObject({ toolCount: 5 })
  expect((await linear())?.changedTools).toBeUndefined()
})

it('adds a server by its address, refuses a private one, and forgets a removed one', async () => {
  const server = await startEverything()
  // Closes the server even if a check below fails.
  onTestFinished(() => server.close())
  const add = (url: string) =>
    jarn.run<AddServerResult>('island.html', `jarnConnectors.addServer({ url: '${url}' })`)
  expect(await add('https://intranet.harbour-ferries.com/mcp')).toMatchObject({ ok: false })
  const added = await add(server.endpoint)
  // Shows the reason when adding fails, and lets TypeScript know that service is there.
  if (!added.ok) throw new Error(added.error)
  // The 0 stands in until there is a connection, because toBeGreaterThan needs a number.
  await soon(async () => (await connectionOf(added.service))?.toolCount ?? 0).toBeGreaterThan(3)
  await jarn.run('island.html', `jarnConnectors.removeServer('${added.service}')`)
  expect((await views()).some(({ service }) => service === added.service)).toBe(false)
})
