import { readFileSync } from 'node:fs'
import { request } from 'node:https'
import { json } from 'node:stream/consumers'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { ConnectorView } from '../src/shared/connectors/views.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const DOC = 'doc-offsite-plan-2026'

interface Vendors {
  documents: { title: string; text: string }[]
}

/** Reads what the played vendors hold, after a change to how they fail. */
function vendors(faults?: object): Promise<Vendors> {
  const environment = readFileSync(`/proc/${jarn.running()[0]}/environ`, 'utf8')
  const port = /JARN_PRACTICE_HTTPS_PORT=(\d+)/.exec(environment)?.[1]
  return new Promise((resolve, reject) => {
    const options = { port, path: '/control', method: faults ? 'POST' : 'GET', rejectUnauthorized: false }
    const headers = { host: 'docs.googleapis.com' }
    const call = request({ ...options, host: '127.0.0.1', headers }, (reply) => {
      resolve(json(reply).then((state) => (state as { contents: Vendors }).contents))
    })
    call.on('error', reject).end(faults && JSON.stringify(faults))
  })
}
const titles = async () => (await vendors()).documents.map(({ title }) => title)

const connectionOf = async (name: string) =>
  (await jarn.run<ConnectorView[]>('island.html', 'jarnConnectors.list()')).find(
    ({ service }) => service === name,
  )?.connection

/** Runs a script that leads to a sign-in, and allows the access in the browser. */
async function allowInBrowser(script: string): Promise<unknown> {
  const outcome = jarn.run('island.html', script)
  const allow = `(() => { const button = document.querySelector('[value=allow]'); button?.click(); return button !== null })()`
  await soon(() => jarn.inFrontTab(allow).catch(() => false)).toBe(true)
  return outcome
}

/** What the model does with the service: one call, or several at once, for each turn, and then its answer. */
function modelCalls(...turns: (string | [name: string, input: object][])[]): void {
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
  expect(jarn.model.requests('worker')[1]?.text).toContain('Bring boots and a raincoat.')

  const { id } = (await connectionOf('google'))!
  expect(await allowInBrowser(`jarnConnectors.setWrites('${id}', true)`)).toEqual({ ok: true })
  const minutes = { title: 'Minutes', text: 'Ann opens the meeting.' }
  modelCalls([['google_create_doc', minutes]], 'I made the doc Minutes.', 'I made the doc Minutes.')
  await ask('Create a Google Doc called Minutes')
  await soon(jarn.island).toContain('Ann opens the meeting.')
  expect(await titles()).toEqual(['Offsite plan'])
  await jarn.press('Yes', 'island.html')
  await soon(jarn.island).toContain("I couldn't read the change back from Google Docs and Sheets")
  expect((await vendors()).documents.at(-1)).toMatchObject({ text: 'Ann opens the meeting.\n' })
})

it('reads a planned change back by itself', async () => {
  const input = JSON.stringify({ title: 'Packing list', text: 'Boots' })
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
  expect(made?.result.state).toBe('verified')
})

it('makes one document when the reply is lost, and does not claim more than it knows', async () => {
  await vendors({ losesReply: true })
  const create: [string, object] = ['google_create_doc', { title: 'Rota' }]
  modelCalls([create], [create], 'I made the doc Rota.', 'I made the doc Rota.')
  await ask('Create a Google Doc called Rota')
  await soon(jarn.island).toContain('Rota')
  await jarn.press('Yes', 'island.html')
  await soon(jarn.island).toContain("so I can't confirm it landed")
  expect(jarn.model.requests('worker')[2]?.text).toContain('may already have made this change')
  expect((await titles()).filter((title) => title === 'Rota')).toHaveLength(1)
})

it('connects Microsoft, finds a file without a model, and answers with what came back when Teams is slow', async () => {
  expect(await allowInBrowser(`jarnConnectors.connect('microsoft')`)).toEqual({ ok: true })
  await soon(() => connectionOf('microsoft')).toMatchObject({ account: 'ann@example.com', toolCount: 6 })
  await ask('Find the packing list in OneDrive')
  await soon(jarn.island).toContain('I found your packing list.txt')
  expect(jarn.model.requests('worker')).toEqual([])

  await vendors({ hangsAt: '/me/chats' })
  modelCalls([
    ['microsoft_outlook_search_mail', {}],
    ['microsoft_teams_list_chats', {}],
  ])
  await ask('Any new messages in my Outlook inbox?')
  await soon(jarn.island).toContain(
    'Microsoft 365 was slow to finish, so this is what came back so far: Ferry times in January',
  )
})

it('reads a shop with a pasted key, which no page ever gets', async () => {
  const key = 'ls-4f9a0c17-practice-key'
  const connect = `jarnConnectors.connectWithKey('lemonsqueezy', '${key}')`
  expect(await jarn.run('island.html', connect)).toEqual({ ok: true })
  expect(JSON.stringify(await connectionOf('lemonsqueezy'))).not.toContain(key)
  modelCalls([['lemonsqueezy_orders', { days: 7 }]], 'You had 28 orders this week.')
  await ask('How many orders did I get on Lemon Squeezy this week?')
  await soon(jarn.island).toContain('28 orders')
  expect(jarn.model.requests('worker')[1]?.text).toMatch(/"days":7,"count":28,"complete":true/)
})

it('tells its pages which ways to services the user has', async () => {
  const run = <T>(script: string) => jarn.run<T>('index.html', script)
  await soon(() => run('jarn.surfaceInventory()')).toMatchObject({
    connectors: expect.arrayContaining(['google']),
  })
})
