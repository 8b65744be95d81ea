import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { beforeAll, expect, it } from 'vitest'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

const PAGES = [
  ...['larkspur-goods.com', 'tideline-journal.org', 'tideline-journal.org/weather', 'harbour-ferries.com'],
  ...['harbour-ferries.com/timetable', 'field-library.org', 'dune-house.net', 'dune-house.net/rules'],
  ...['dune-house.net/stay', 'quayside-market.com'],
]
const ACCOUNT = 'https://meadow-account.net'

async function start(goal: string) {
  const input = JSON.stringify({ kind: 'agent-task', projectPath: '', goal })
  const { id } = await jarn.run<BackgroundTask>('island.html', `jarnIsland.startBackgroundTask(${input})`)
  const read = async () =>
    (await jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')).find(
      (task) => task.id === id,
    )!
  return {
    read,
    status: async () => (await read()).status,
    outputs: async () => (await read()).steps.map(({ output }) => output).join('\n'),
    reply: (text: string) =>
      jarn.run(
        'island.html',
        `jarnIsland.controlBackgroundTask(${JSON.stringify(id)}, 'message', ${JSON.stringify({ text })})`,
      ),
  }
}

/** The window of Jarn's browser, as the user sees it. */
async function signInWindow() {
  const port = () => readFileSync(join(jarn.userData, 'browser/profile/DevToolsActivePort'), 'utf8')
  const [number] = (await soon.passes(port)).split('\n')
  const browser = await soon.passes(() => chromium.connectOverCDP(`http://127.0.0.1:${number}`))
  return soon.passes(() => {
    const page = browser
      .contexts()[0]!
      .pages()
      .find((each) => each.url().startsWith(ACCOUNT))
    if (!page) throw new Error('no page of the account')
    return page
  })
}

beforeAll(() => jarn.signIn())

it('reads ten pages in a browser of its own while the user uses theirs, and is signed in where they once signed in', async () => {
  await jarn.press('Browser', '#dock')
  await soon(() => jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Browser')
  const reading = await start(
    ['look up ferry timetable', ...PAGES.map((page) => `look at https://${page}`)].join(', then '),
  )
  // The window with the live picture of the page opens by itself.
  const picture = () =>
    jarn.person.call('runInPage', { page: 'task-view.html', script: 'document.images[0]?.src.slice(0, 15)' })
  await soon(() => picture().catch(() => '')).toBe('data:image/jpeg')
  expect(await jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Browser')
  await soon(reading.status).toBe('completed')
  expect(await reading.read()).toMatchObject({
    handoffBrowser: { mode: 'jarn', sameBrowser: true },
    searches: [{ engine: 'Google', query: 'ferry timetable', status: 'completed' }],
  })
  expect(await reading.outputs()).toContain('Eight pages were open')

  const asking = await start(
    `look at ${ACCOUNT}/sign-in, then ask Please sign in to your account, then look at ${ACCOUNT}/welcome`,
  )
  await soon(async () => (await asking.read()).question).toContain('meadow-account.net needs you to sign in')
  await soon.passes(() => asking.reply("Show Jarn's browser"))
  const page = await signInWindow()
  await page.fill('[type=email]', 'ada@example.com')
  await page.fill('[type=password]', 'lantern')
  await page.press('[type=password]', 'Enter')
  await soon(asking.status).toBe('completed')
  expect(await asking.outputs()).toContain('Your Meadow account')

  const later = await start(
    `look at ${ACCOUNT}/welcome, then look at file://${jarn.userData}/jarn-desktop.json`,
  )
  await soon(later.status).toBe('completed')
  const outputs = await later.outputs()
  for (const text of ['Your Meadow account', 'opens only from your own folder'])
    expect(outputs).toContain(text)
})
