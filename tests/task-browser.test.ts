/*
 * Gives Jarn background tasks and checks in which browser they work: Jarn's own, to which the test
 * connects through its debugging port, or the user's Firefox, which runs as a real process. A goal
 * is a chain of steps joined by "then". What happened is read from the task's status, question,
 * step outputs and `handoffBrowser`, and from local servers that see the requests. The tests share
 * one Jarn and one home folder, so their order matters: the first expects that no browser is
 * installed, and the fourth installs Firefox.
 */
import { execFile, execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { chromium } from 'playwright-core'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

// The default browser, which is not installed at first.
const jarn = jarnForTests({ environment: { JARN_PRACTICE_BROWSER: 'Firefox' } })

const PAGES = [
  ...['larkspur-goods.com', 'tideline-journal.org', 'tideline-journal.org/weather', 'harbour-ferries.com'],
  ...['harbour-ferries.com/timetable', 'field-library.org', 'dune-house.net', 'dune-house.net/rules'],
  ...['dune-house.net/stay', 'quayside-market.com'],
]
const ACCOUNT = 'https://meadow-account.net'

/**
 * Starts a task from the island and returns functions that fetch its state anew at each call, so
 * that `soon` can poll them. `read` looks the task up by its id and relies on it staying in the
 * list after its end.
 */
async function start(goal: string) {
  // Goals contain quotes around button names. As JSON the input is a valid literal inside the
  // script, whatever the goal contains.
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

/**
 * Lists whole command lines, because the profile folder and the debugging port appear only among
 * the arguments.
 */
const processes = () => execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).split('\n')

/** The window of Jarn's browser with a page of the site, as the user sees it. */
async function signInWindow(site = ACCOUNT) {
  // The port is read from the command line of the browser whose profile lies in Jarn's `accounts`
  // folder. While there is no such process the port is undefined, the connection fails, and
  // `passes` tries again.
  const browser = await soon.passes(() => {
    const own = processes().filter((line) => line.includes(`--user-data-dir=${jarn.userData}/accounts`))
    const [, port] = /--remote-debugging-port=(\d+)/.exec(own.join(' ')) ?? []
    return chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  })
  // The browser can be up before its page has reached the site, so the page is looked for
  // repeatedly too.
  return soon.passes(() => {
    const page = browser
      .contexts()[0]!
      .pages()
      .find((each) => each.url().startsWith(site))
    if (!page) throw new Error(`no page of ${site}`)
    return page
  })
}

beforeAll(() => jarn.signIn())

/** Without these, Firefox needs longer to start on a busy machine than Jarn waits for it. */
const FIREFOX_PREFERENCES = {
  'network.proxy.type': 0,
  'browser.startup.page': 0,
  'browser.startup.homepage_override.mstone': 'ignore',
  'browser.aboutwelcome.enabled': false,
  'browser.newtabpage.enabled': false,
  'browser.newtab.preload': false,
  'dom.ipc.processPrelaunch.enabled': false,
  'app.normandy.enabled': false,
  'datareporting.policy.dataSubmissionEnabled': false,
  'services.settings.server': 'data:,',
}

/** Installs the user's Firefox, with a profile. */
function installFirefox(): void {
  const folder = join(jarn.home, 'Library/Application Support/Firefox')
  mkdirSync(join(folder, 'ada'), { recursive: true })
  // `IsRelative=1` makes `Path` count from the folder of this file, so it has to name the folder
  // `ada` that was made above.
  writeFileSync(join(folder, 'profiles.ini'), '[Profile0]\nIsRelative=1\nPath=ada\n')
  // JSON writes strings, numbers and booleans just as `user_pref` takes them. Firefox applies
  // `user.js` at each start, so a change to it needs a restart.
  const preferences = Object.entries(FIREFOX_PREFERENCES).map(
    ([name, value]) => `user_pref("${name}", ${JSON.stringify(value)});\n`,
  )
  writeFileSync(join(folder, 'ada/user.js'), preferences.join(''))
  mkdirSync(join(jarn.home, 'Applications/Firefox.app'), { recursive: true })
}
const QUIT_FIREFOX = 'if application "Firefox" is running then tell application "Firefox" to quit'

/** Runs the practice Mac's helper or one of its tools, as a program in its Terminal does. */
async function runOnMac(args: string[], input = ''): Promise<string> {
  const environment = { ...process.env, JARN_PRACTICE_SOCKET: join(dirname(jarn.macFolder), 'practice.sock') }
  // The program's path is relative, so the tests have to run from the project's root. A command
  // that exits with an error rejects, which is what lets `openFirefox` try again.
  const running = promisify(execFile)('practice/mac/helper/jarn-ax', args, { env: environment })
  // A command that fails at once doesn't read its input.
  running.child.stdin!.on('error', () => {}).end(input)
  return (await running).stdout
}
/** A Firefox that has just ended may still be thought to run. */
const openFirefox = (...addresses: string[]) =>
  soon.passes(() => runOnMac(['--tool', '/usr/bin/open', '-a', 'Firefox', ...addresses]))

/**
 * Matches the profile path below this test's home, so another Firefox on the same machine isn't
 * counted.
 */
const firefoxes = () => processes().filter((line) => line.includes(`--profile ${jarn.home}`)).length

it('reads ten pages in a browser that nobody sees, and is signed in where the user once signed in', async () => {
  // Notes is put in front so that the check further down can show that neither the task nor its
  // picture window takes the front away from the user.
  await jarn.press('Notes', '#dock')
  await soon(() => jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Notes')
  const reading = await start(
    ['look up ferry timetable', ...PAGES.map((page) => `look at https://${page}`)].join(', then '),
  )
  // The window with the live picture of the page opens by itself.
  const picture = () =>
    jarn.person.call('runInPage', { page: 'task-view.html', script: 'document.images[0]?.src.slice(0, 15)' })
  // The window may not exist yet, and the failed call then counts as an empty picture. The 15
  // characters that the script cuts off are exactly the length of "data:image/jpeg".
  await soon(() => picture().catch(() => '')).toBe('data:image/jpeg')
  await soon(() => jarn.run('island.html', 'jarn.frontmostApp()')).toBe('Notes')
  await soon(reading.status).toBe('completed')
  expect(await reading.read()).toMatchObject({
    handoffBrowser: { mode: 'jarn', fallbackReason: 'no-browser' },
    searches: [{ engine: 'Google', query: 'ferry timetable', status: 'completed' }],
  })
  // `PAGES` has to stay long enough for the task to report this.
  expect(await reading.outputs()).toContain('Eight pages were open')

  const asking = await start(
    `look at ${ACCOUNT}/sign-in, then ask Please sign in to your account, then look at ${ACCOUNT}/welcome`,
  )
  await soon(async () => (await asking.read()).question).toContain('meadow-account.net needs you to sign in')
  // The reply is sent again if it fails. It brings up the browser window in which the test then
  // signs in as the user would.
  await soon.passes(() => asking.reply("Show Jarn's browser"))
  const page = await signInWindow()
  await page.fill('[type=email]', 'ada@example.com')
  await page.fill('[type=password]', 'lantern')
  await page.press('[type=password]', 'Enter')
  // Nobody tells the task that the sign-in is done. It has to go on by itself once the page has
  // changed.
  await soon(asking.status).toBe('completed')
  expect(await asking.outputs()).toContain('Your Meadow account')

  const shop = 'https://larkspur-goods.com'
  // Only the order may raise a question. If the task asked before it filled the basket, the wait
  // below would never see the question about "Place order".
  const buying = await start(
    `look at ${shop}, then press "Add Enamel mug to the basket" on the page, then look at ${shop}/basket, then press "Place order" on the page`,
  )
  await soon(async () => (await buying.read()).question).toContain('wants to press "Place order" on larkspur')
  await soon.passes(() => buying.reply('yes'))
  await soon(buying.status).toBe('completed')
  expect((await buying.read()).steps.at(-1)!.output).toContain('Input delivered')

  // A new task finds the user still signed in from the earlier one. Its second step names a file
  // in Jarn's own data folder, which has to be refused without failing the task.
  const later = await start(
    `look at ${ACCOUNT}/welcome, then look at file://${jarn.userData}/jarn-desktop.json`,
  )
  await soon(later.status).toBe('completed')
  const outputs = await later.outputs()
  for (const text of ['Your Meadow account', 'opens only from your own folder'])
    expect(outputs).toContain(text)
})

it('lets the user sign in to Google, which refuses an automated browser', async () => {
  const google = 'https://accounts.google.com/v3/signin/identifier'
  const look = `look at ${google}`
  // The same page is looked at before and after the sign-in, so the outputs hold both the refusal
  // and the signed-in account.
  const task = await start(`${look}, then ask for the sign-in: Meldest du dich bitte an, then ${look}`)
  await soon(async () => (await task.read()).question).toContain('accounts.google.com needs you to sign in')
  expect(await task.outputs()).toContain('This browser or app may not be secure')
  await soon.passes(() => task.reply('Show me the page'))
  // Unlike the sign-in before, this one ends only when the user says so, which is why a second
  // question comes first.
  await soon(async () => (await task.read()).question).toContain("Tell me when you're done.")
  const page = await signInWindow(google)
  // The page must not see an automated browser, even though this test is itself connected to it.
  expect(await page.evaluate('navigator.webdriver')).toBe(false)
  await page.fill('[type=email]', 'ann@example.com')
  await page.click('text=Next')
  // The task looks at the page again after the reply, so the reply has to wait until the sign-in
  // has gone through.
  await page.waitForSelector('text=signed in as ann')
  await task.reply("I'm done")
  await soon(task.status).toBe('completed')
  expect(await task.outputs()).toContain('You are signed in as ann@example.com')
})

it('merges a pull request only after its question, for which "yes, merge it" is enough', async () => {
  const page = 'https://field-library.org/correction'
  const merged = 'The correction is merged.'
  const task = await start(
    `look at ${page}, then press "Merge pull request" on the page, then look at ${page}`,
  )
  await soon(async () => (await task.read()).question).toContain('wants to press "Merge pull request"')
  // The page has been read once by now without this sentence. When it turns up at the end, it
  // comes from the second look, after the press was allowed.
  expect(await task.outputs()).not.toContain(merged)
  await soon.passes(() => task.reply('yes, merge it'))
  await soon(task.status).toBe('completed')
  expect(await task.outputs()).toContain(merged)
})

it('starts the user’s closed Firefox hidden, and quits it at the end', async () => {
  const server = createServer((_, response) => response.end('<title>Tides</title>High tide at noon'))
  // Port 0 lets the system pick a free port, which can be read from `address()` only once the
  // server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  installFirefox()
  // When a busy machine starts Firefox too slowly, the task goes on in Jarn's own browser. The next one tries again.
  const task = await soon.passes(async () => {
    const task = await start(`look at http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
    // Firefox has to be seen while the task runs, because it is gone again soon after the end.
    await soon(firefoxes).toBe(1)
    await soon(task.status).toBe('completed')
    expect(await task.read()).toMatchObject({ handoffBrowser: { mode: 'user', launch: 'firefox' } })
    return task
  })
  expect(await task.outputs()).toContain('High tide at noon')
  await soon(firefoxes).toBe(0)
})

it('works in a window of the open Firefox in which the user is signed in, and elsewhere while they use it', async () => {
  // The towns that arrive at the server with the user's cookie. They show that the form was really
  // sent from the signed-in Firefox, whatever the task itself reports.
  const added: string[] = []
  const server = createServer(({ url = '', headers }, response) => {
    const { pathname, searchParams } = new URL(url, 'http://127.0.0.1')
    // The whole header has to match, so a second cookie for this host would make the user count as
    // signed out.
    const isSignedIn = headers.cookie === 'user=ada'
    // The cookie is set by the response, so the first visit to `/sign-in` still says that nobody
    // is signed in. It has no expiry and lasts for the browser's session.
    if (pathname === '/sign-in') response.setHeader('set-cookie', 'user=ada; path=/')
    if (pathname === '/add' && isSignedIn) added.push(searchParams.get('town')!)
    response.setHeader('content-type', 'text/html').end(`<title>Towns</title>
      ${isSignedIn ? "Ada's towns" : 'Nobody is signed in'}
      <form action="/add"><input name="town" aria-label="Town"><button>Add to the list</button></form>`)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const frontApp = () => jarn.run('island.html', 'jarn.frontmostApp()')
  async function workInNotes(): Promise<void> {
    await jarn.press('Notes', '#dock')
    await soon(frontApp).toBe('Notes')
  }
  const running = async () => JSON.parse(await runOnMac(['runningapps']))
  /** The addresses of Firefox's windows. */
  async function firefoxPages(): Promise<string[]> {
    // Throws while Firefox isn't running, so calls that may come too early are wrapped in
    // `passes`.
    const { pid } = (await running()).find(({ name }: { name: string }) => name === 'Firefox')
    const ask = async (op: string, request: object) =>
      JSON.parse(await runOnMac(['ffwin', op], JSON.stringify({ pid, ...request })))
    const { windows } = await ask('windows', {})
    // Only the address is needed from each window, so the snapshot is asked for no rows and no
    // text.
    const pages = windows.map(({ windowId }: { windowId: number }) =>
      ask('snapshot', { windowId, maxRows: 0, maxText: 0 }),
    )
    return (await Promise.all(pages)).map(({ url }) => url)
  }

  installFirefox()
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  // The Firefox of the test before may still be ending.
  await soon.passes(() => openFirefox(`${site}/sign-in`))
  await soon(frontApp).toBe('Firefox')
  // Waiting for the address also makes sure that the sign-in page has been opened before a task
  // relies on its cookie.
  await soon.passes(async () => expect(await firefoxPages()).toEqual([`${site}/sign-in`]))
  // The user has to be in another app, since a task leaves Firefox alone while it is in front, as
  // the next part shows.
  await workInNotes()
  const adding = `look at ${site}/towns, then type Bergen into "Town" on the page, then press "Add to the list" on the page`
  // On a busy machine Firefox may take an address too slowly, and the task works in Jarn's own browser.
  await soon.passes(async () => {
    const task = await start(adding)
    await soon(task.status).toBe('completed')
    expect(await task.read()).toMatchObject({ handoffBrowser: { mode: 'user', app: 'Firefox' } })
    expect(await task.outputs()).toContain("Ada's towns")
  })
  // An attempt that is repeated may add the town again, so the list is only searched for it.
  await soon(() => added).toContain('Bergen')
  expect(await frontApp()).toBe('Notes')
  // The page that the user had open has to be there still, beside whatever the task opened.
  expect(await firefoxPages()).toContain(`${site}/sign-in`)

  // Now the user is in Firefox itself. The task has to work in Jarn's own browser, where the
  // cookie is missing and the page says that nobody is signed in.
  await openFirefox()
  await soon(frontApp).toBe('Firefox')
  const beside = await start(`look at ${site}/towns`)
  await soon(beside.status).toBe('completed')
  expect(await beside.read()).toMatchObject({ handoffBrowser: { mode: 'jarn', sameBrowser: true } })
  expect(await beside.outputs()).toContain('Nobody is signed in')

  // Without suggestions below its address field, Firefox takes no address.
  await runOnMac(['--tool', '/usr/bin/osascript', '-e', QUIT_FIREFOX])
  // Firefox has to be gone before the next start, or the preference that is added below would not
  // be read.
  await soon(firefoxes).toBe(0)
  const profile = join(jarn.home, 'Library/Application Support/Firefox/ada')
  appendFileSync(join(profile, 'user.js'), 'user_pref("browser.urlbar.maxRichResults", 0);\n')
  // Opens the sign-in page again, because the cookie ended with the session. "Nobody is signed in"
  // can then only come from another browser.
  await openFirefox(`${site}/sign-in`)
  await soon.passes(async () => expect(await firefoxPages()).toEqual([`${site}/sign-in`]))
  await workInNotes()
  const refused = await start(`look at ${site}/towns`)
  await soon(refused.status).toBe('completed')
  expect(await refused.read()).toMatchObject({
    handoffBrowser: { mode: 'jarn', fallbackReason: 'window-failed' },
  })
  expect(await refused.outputs()).toContain('Nobody is signed in')
  // The failed attempt may leave no window behind and may not change the user's page, so the list
  // has to be exactly what it was before.
  expect(await firefoxPages()).toEqual([`${site}/sign-in`])
  expect(await frontApp()).toBe('Notes')
})
