/*
 * Connects the app to played services and checks what an ask reads, changes and claims, also when
 * replies are lost, slow or refused. Sign-ins go through `allowInBrowser` or a key, `modelCalls`
 * and `planCall` queue what the model will do, and `ask` says the sentence. The results are then
 * compared with the island, the log, the model's requests and, through `control`, the state of the
 * service itself. The tests share one app, so connections made in one are used by later ones, and
 * their order matters.
 */
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { request } from 'node:https'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { createMcpEndpoint } from '../practice/tracker/mcp-endpoint.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { writeFiles } from '../src/main/desktop/toolchain/git/git.testing.ts'
import type { ConnectorView } from '../src/shared/connectors/views.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/** Stands in for GitHub's command-line tool, in which the user is signed in. */
const GH = `#!/bin/sh
[ "$1 $2" = "search prs" ] && echo '[{"title":"Sell coffee","url":"https://github.com/kim/shop/pull/7"}]' || echo '[]'
`

/**
 * The script lies in `bin` of the home folder, and `.bash_profile` is what puts that folder on the
 * path. A login bash reads that file, so `SHELL` has to name bash.
 */
const jarn = jarnForTests({
  environment: { SHELL: '/bin/bash' },
  prepare() {
    writeFiles(jarn.home, { 'bin/gh': GH, '.bash_profile': 'export PATH="$HOME/bin:$PATH"' })
    // Without the right to execute, the shell couldn't run the script as a command.
    chmodSync(join(jarn.home, 'bin/gh'), 0o755)
  },
})
const DOC = 'doc-offsite-plan-2026'

interface Vendors {
  documents: { title: string; text: string }[]
}

/** Reads what the played service with this host holds, after a change to how it fails. */
function control<State>(host: string, faults?: object): Promise<State> {
  // Linux shows the environment of a process under `/proc`, and the port is taken from there. So
  // the app must be running when `control` is called.
  const environment = readFileSync(`/proc/${jarn.running()[0]}/environ`, 'utf8')
  const port = /JARN_PRACTICE_HTTPS_PORT=(\d+)/.exec(environment)?.[1]
  return new Promise((resolve, reject) => {
    // Without `faults` this only reads. With them it posts the change, and the reply holds the
    // state as well.
    const options = { port, path: '/control', method: faults ? 'POST' : 'GET', rejectUnauthorized: false }
    // The connection goes to this machine whatever the service, and the `host` header says which
    // one is meant.
    const call = request({ ...options, host: '127.0.0.1', headers: { host } }, (reply) => {
      resolve(json(reply) as Promise<State>)
    })
    call.on('error', reject).end(faults && JSON.stringify(faults))
  })
}
/**
 * The faults for Microsoft 365, such as `/me/chats`, are set through this Google host too.
 */
const vendors = async (faults?: object) =>
  (await control<{ contents: Vendors }>('docs.googleapis.com', faults)).contents
const titles = async () => (await vendors()).documents.map(({ title }) => title)

/**
 * Gives undefined both for a service that isn't in the list and for one without a connection, so
 * the tests wait for a match after connecting.
 */
const connectionOf = async (name: string) =>
  (await jarn.run<ConnectorView[]>('island.html', 'jarnConnectors.list()')).find(
    ({ service }) => service === name,
  )?.connection

/** Does what leads to a sign-in, and allows the access in the browser. */
async function allowInBrowser(signIn: string | (() => Promise<unknown>)): Promise<unknown> {
  // The sign-in is started but not awaited here. It can end only after the click below, so waiting
  // for it first would never finish.
  const outcome = typeof signIn === 'string' ? jarn.run('island.html', signIn) : signIn()
  const allow = `(() => { const button = document.querySelector('[value=allow]'); button?.click(); return button !== null })()`
  // The page may not be there yet, and a failed look counts as no button. The first look that
  // finds the button also clicks it and ends the wait, so it is clicked once.
  await soon(() => jarn.inFrontTab(allow).catch(() => false)).toBe(true)
  return outcome
}

/** What the model does with the service: one call, or several at once, for each turn, and then its answer. */
function modelCalls(...turns: (string | [name: string, input: object][])[]): void {
  // Text becomes an answer, and a list becomes one reply with all its calls. `[['a', {}], ['b',
  // {}]]` as one turn asks for both at once, while two turns ask for one after the other.
  for (const turn of turns)
    jarn.model.queue(
      typeof turn === 'string'
        ? { kind: 'worker', text: turn }
        : { kind: 'worker', calls: turn.map(([name, input]) => ({ name, input })) },
    )
}

async function ask(said: string): Promise<void> {
  await jarn.pointAtIsland()
  await jarn.ask(said)
}

beforeAll(() => jarn.signIn())

it('connects Google, reads a document from its link, and makes one after a yes', async () => {
  expect(await allowInBrowser(`jarnConnectors.connect('google')`)).toEqual({ ok: true })
  await soon(() => connectionOf('google')).toMatchObject({ readOnly: true, toolCount: 2 })
  modelCalls([['google_read_doc', { document: DOC }]], 'You meet on 14 May at the Dune House.')
  await ask(`What does https://docs.google.com/document/d/${DOC}/edit say about the date?`)
  await soon(jarn.island).toContain('14 May at the Dune House')
  // The answer on the island was queued beforehand and proves little. The second request shows
  // that the text of the document really reached the model.
  expect(jarn.model.requests('worker')[1]?.text).toContain('Bring boots and a raincoat.')

  const { id } = (await connectionOf('google'))!
  // A new connection can only read. For Google, the right to write takes a second trip through the
  // browser, while Square below needs none.
  expect(await allowInBrowser(`jarnConnectors.setWrites('${id}', true)`)).toEqual({ ok: true })
  const minutes = { title: 'Minutes', text: 'Ann opens the meeting.' }
  modelCalls([['google_create_doc', minutes]], 'I made the doc Minutes.', 'I made the doc Minutes.')
  await ask('Create a Google Doc called Minutes')
  await soon(jarn.island).toContain('Ann opens the meeting.')
  // The island shows what would be written, but until the user says yes the service must hold only
  // the document it had.
  expect(await titles()).toEqual(['Offsite plan'])
  await jarn.press('Yes', 'island.html')
  await soon(jarn.island).toContain("I couldn't read the change back from Google Docs and Sheets")
  // The document was made, although the island says that it couldn't be read back. Reading it from
  // the service tells the two apart.
  expect((await vendors()).documents.at(-1)).toMatchObject({ text: 'Ann opens the meeting.\n' })
})

it('reads a planned change back by itself', async () => {
  const input = JSON.stringify({ title: 'Packing list', text: 'Boots' })
  // This step comes straight from the planner, with its arguments as JSON text. No reply for a
  // worker is queued, so the check of the result isn't a queued call of the model.
  const step = {
    id: 'make',
    tool: 'service' as const,
    target: 'google_create_doc',
    effect: 'change' as const,
  }
  jarn.model.queue({
    json: wirePlan({
      interpretation: emptyInterpretation('do', 'result'),
      steps: [wireStep({ ...step, input })],
    }),
  })
  await ask('Put boots on a packing list')
  await soon(jarn.island).toContain('Packing list')
  await jarn.press('Yes', 'island.html')
  await jarn.untilEnded('Put boots on a packing list')
  const [made] = entriesOf(loggedAsk(jarn.userData, 'Put boots on a packing list'), 'step')
  // The log tells whether the change was checked, which an answer on the island could merely
  // claim.
  expect(made?.result.state).toBe('verified')
})

it('makes one document when the reply is lost, and does not claim more than it knows', async () => {
  // The service carries the change out, but the app doesn't get to hear of it.
  await vendors({ losesReply: true })
  const create: [string, object] = ['google_create_doc', { title: 'Rota' }]
  // The model tries the same change twice, as it might after a call that seemed to fail. The
  // second try must not make a second document.
  modelCalls([create], [create], 'I made the doc Rota.', 'I made the doc Rota.')
  await ask('Create a Google Doc called Rota')
  await soon(jarn.island).toContain('Rota')
  await jarn.press('Yes', 'island.html')
  await soon(jarn.island).toContain("so I can't confirm it landed")
  // The requests count from zero: the ask, the result of the first call, then that of the second.
  // The third one has to carry the warning.
  expect(jarn.model.requests('worker')[2]?.text).toContain('may already have made this change')
  expect((await titles()).filter((title) => title === 'Rota')).toHaveLength(1)
})

it('connects Microsoft, finds a file without a model, and answers with what came back when Teams is slow', async () => {
  expect(await allowInBrowser(`jarnConnectors.connect('microsoft')`)).toEqual({ ok: true })
  await soon(() => connectionOf('microsoft')).toMatchObject({ account: 'ann@example.com', toolCount: 6 })
  await ask('Find the packing list in OneDrive')
  await soon(jarn.island).toContain('I found your packing list.txt')
  // The file was found without a single request to a worker.
  expect(jarn.model.requests('worker')).toEqual([])

  await vendors({ hangsAt: '/me/chats' })
  // Both calls belong to one turn, and only the chats hang. No answer is queued after them, so the
  // line on the island has to come from the mail that did arrive.
  modelCalls([
    ['microsoft_outlook_search_mail', {}],
    ['microsoft_teams_list_chats', {}],
  ])
  await ask('Any new messages in my Outlook inbox?')
  await soon(jarn.island).toContain(
    'Microsoft 365 was slow to finish, so this is what came back so far: Ferry times in January',
  )
})

it("answers about a service without a connection through the user's own tool", async () => {
  jarn.model.queue({ kind: 'text', text: 'One is open: Sell coffee.' })
  await ask('What are my open GitHub pull requests?')
  await soon(jarn.island).toContain('One is open: Sell coffee.')
  // The queued answer would name the pull request in any case. That the request does too shows
  // that the output of `gh` got there.
  expect(jarn.model.requests('text').at(-1)?.text).toContain('Sell coffee')
  // The user's own tool was enough, so there must be no offer to connect the service.
  expect(await jarn.island()).not.toContain('Connect GitHub')
})

it('goes on with an ask by itself once the user has signed in again', async () => {
  // Both limits are the present moment, so the sign-in from the earlier test falls before them and
  // the one made below does not. `hangsAt` replaces what that test had set.
  await vendors({ hangsAt: '', expiredBefore: Date.now(), signedOutBefore: Date.now() })
  const search: [string, object] = ['microsoft_outlook_search_mail', {}]
  // The search is queued twice: once for the try that meets the lost sign-in, and once for the try
  // after it.
  modelCalls([search], [search], 'The latest is about ferry times.')
  await ask('What is the latest mail in my Outlook inbox?')
  await soon(jarn.island).toContain('needs you to sign in again')
  await allowInBrowser(() => jarn.press('Connect Microsoft 365', 'island.html'))
  // The question isn't asked again. The answer has to come from the ask that was waiting for the
  // sign-in.
  await soon(jarn.island).toContain('The latest is about ferry times.')
})

/** Has the planner call a tool for an ask. */
function planCall(target: string, effect: 'read' | 'change', input: object): void {
  const steps = [wireStep({ id: 'call', tool: 'service', target, effect, input: JSON.stringify(input) })]
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
}

it('tells reads from changes by the method of a call, and makes no change twice', async () => {
  const square = (faults?: object) =>
    control<{ rows: { customers: object[] } }>('mcp.squareup.com', faults).then(({ rows }) => rows)
  expect(await allowInBrowser(`jarnConnectors.connect('square')`)).toEqual({ ok: true })
  const request = 'square_make_api_request'
  // One tool serves both reads and changes here, and `method` tells them apart. With `list` there
  // is nothing to read back, so the island must not speak of a change.
  modelCalls([[request, { service: 'payments', method: 'list' }]], 'You had three payments today.')
  await ask('What were my Square payments today?')
  await soon(jarn.island).toContain('You had three payments today.')
  expect(await jarn.island()).not.toContain("couldn't read the change back")

  const { id } = (await connectionOf('square'))!
  expect(await jarn.run('island.html', `jarnConnectors.setWrites('${id}', true)`)).toEqual({ ok: true })
  const customer = { service: 'customers', method: 'create', request: { given_name: 'Mara' } }
  // The next call, which makes the customer, is carried out without its reply coming back.
  await square({ next: 'lose reply' })
  planCall(request, 'change', customer)
  await ask('Put Mara among the customers')
  await soon(jarn.island).toContain('Mara')
  await jarn.press('Yes', 'island.html')
  await jarn.untilEnded('Put Mara among the customers')
  const calls = entriesOf(loggedAsk(jarn.userData, 'Put Mara among the customers'), 'step')
  expect(calls.map(({ result }) => result.out).join()).toContain('may have been made')
  // A second attempt at the change would show up here as one customer more.
  expect((await square()).customers).toHaveLength(2)
})

it('connects Chargebee with a site and a key, and says when the key is wrong', async () => {
  // The inner `JSON.stringify` puts the site and the key into one text, and the outer one quotes
  // that text for use inside the script.
  const connect = (key: string) =>
    jarn.run(
      'island.html',
      `jarnConnectors.connectWithKey('chargebee', ${JSON.stringify(JSON.stringify({ site: 'harbour', key }))})`,
    )
  expect(await connect('test_ai_wrong')).toMatchObject({ ok: false, error: 'That key did not work.' })
  // The refused key must not stand in the way of a second attempt with the right one.
  expect(await connect('test_ai_harbour1234')).toEqual({ ok: true })
  modelCalls([['chargebee_list_invoices', {}]], 'Mara Lind owes 42 euros.')
  await ask('Which Chargebee invoices are overdue?')
  await soon(jarn.island).toContain('Mara Lind owes 42 euros.')
  expect(jarn.model.requests('worker')[1]?.text).toContain('inv_7')
  // The page "Connections" offers it in these words.
  await ask('Which invoices are overdue?')
  // No reply of the model is queued for this sentence, unlike for the one before.
  await soon(jarn.island).toContain('Overdue: inv_7 of Mara Lind, €42.00.')
})

it("connects a server from another app's settings, and says at once when it ends during a call", async () => {
  // The endpoint holds this same object, so setting `next` later changes how the running server
  // treats a call. The wider type is what allows `hang` to be set.
  const boats = { next: 'answer' as 'answer' | 'hang' }
  const listBoats = {
    name: 'list_boats',
    description: 'Lists the boats.',
    annotations: { readOnlyHint: true },
    inputSchema: { type: 'object', properties: {} },
    run: () => ['Heron'],
  }
  const { calls, handle } = createMcpEndpoint({ state: boats, listTools: () => [listBoats] })
  const server = createServer((incoming, response) => void handle(incoming, response))
  // Port 0 lets the system choose a free one, which is known only once the server listens. The
  // address below can't be built before that.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  // Closes the server also when the test fails before it gets to closing it itself.
  onTestFinished(() => void server.close())
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`
  mkdirSync(join(jarn.home, '.cursor'), { recursive: true })
  // The settings must be in place before `found` looks for them.
  writeFileSync(join(jarn.home, '.cursor', 'mcp.json'), JSON.stringify({ mcpServers: { Boats: { url } } }))

  const run = <T>(script: string) => jarn.run<T>('island.html', script)
  expect(await run('jarnConnectors.found()')).toMatchObject([
    { key: url, name: 'Boats', sources: ['Cursor'] },
  ])
  // The name `Boats` turns into the service `customboats`, which is also the start of the tool
  // name `customboats_list_boats` below.
  expect(await run(`jarnConnectors.connectFound('${url}')`)).toEqual({ ok: true, service: 'customboats' })
  await soon(() => connectionOf('customboats')).toMatchObject({ toolCount: 1 })

  // Set only after connecting, since the server still had to answer then.
  boats.next = 'hang'
  planCall('customboats_list_boats', 'read', {})
  await ask('Which boats are in the harbour?')
  // The call must have reached the server before that goes away. Otherwise the test would cover a
  // failed connection and not a call cut off halfway.
  await soon(() => calls).toHaveLength(1)
  const endedAt = Date.now()
  // `close` alone stops new connections but waits for the open ones, and the hanging call would
  // keep its own open.
  server.closeAllConnections()
  server.close()
  await jarn.untilEnded('Which boats are in the harbour?')
  const [call] = entriesOf(loggedAsk(jarn.userData, 'Which boats are in the harbour?'), 'step')
  expect(call?.result.state).toBe('failed')
  // A call that is only slow may take two minutes.
  expect(Date.now() - endedAt).toBeLessThan(60_000)
})

it('reads a shop with a pasted key, which no page ever gets', async () => {
  const key = 'ls-4f9a0c17-practice-key'
  const connect = `jarnConnectors.connectWithKey('lemonsqueezy', '${key}')`
  expect(await jarn.run('island.html', connect)).toEqual({ ok: true })
  // The key goes in through a page, but the view that pages get back must not contain it.
  expect(JSON.stringify(await connectionOf('lemonsqueezy'))).not.toContain(key)
  modelCalls([['lemonsqueezy_orders', { days: 7 }]], 'You had 28 orders this week.')
  await ask('How many orders did I get on Lemon Squeezy this week?')
  await soon(jarn.island).toContain('28 orders')
  // The 28 in the answer was queued, so the figures are checked where the model receives them:
  // seven days, 28 orders, and nothing left out.
  expect(jarn.model.requests('worker')[1]?.text).toMatch(/"days":7,"count":28,"complete":true/)
})

it('tells its pages which ways to services the user has', async () => {
  const run = <T>(script: string) => jarn.run<T>('index.html', script)
  // Google is still connected from the first test. Other services may be in the list as well, so
  // the check asks only for this one.
  await soon(() => run('jarn.surfaceInventory()')).toMatchObject({
    connectors: expect.arrayContaining(['google']),
  })
})
