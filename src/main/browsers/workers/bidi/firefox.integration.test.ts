/*
 * Runs the launcher, the BiDi driver and the page session together against a real headless Firefox
 * and a small local web server. `setUp` builds a temporary home with a profile and replaces the
 * system's tools with a recording fake, in which only "open" starts a process. Tests then check
 * both the browser's behaviour and the commands that were asked for. The last test swaps the
 * browser for a fake socket, since it needs a read that fails exactly once.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { createHiddenApps } from '../../launch/hidden-apps.ts'
import { createUserFirefox, topContexts } from '../../launch/user-firefox.ts'
import { firefoxFolder } from '../../profiles/firefox.ts'
import type { TabDriver } from '../contract.ts'
import { createPageSession } from '../page-session.ts'
import { openFirefoxBidiWindow } from './driver.ts'

const SHOP = `<title>Shop</title><button id="add" onclick="total.textContent = 1">Add to basket</button>
  <button>Pay now</button><input type="password" aria-label="PIN"><button id="offer" onclick="window.open('/offer')">Offer</button>
  <output id="total">0</output>`
/** Tries to open a window all the time. */
const ADVERTS = "<title>Adverts</title><script>setInterval(() => window.open('/advert'), 50)</script>"
/**
 * Only "/adverts" gets the page of pop-ups. "/advert" and "/offer" get the shop, so the tests
 * recognise them by address and not by content.
 */
const server = createServer(({ url }, response) =>
  response.writeHead(200, { 'content-type': 'text/html' }).end(url === '/adverts' ? ADVERTS : SHOP),
)
/**
 * A function, because the port is chosen by the system and known only once the server listens.
 */
const site = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening')
  // Vitest runs a function returned from `beforeAll` as the teardown.
  return () => void server.close()
})

/** A Mac on which "open" starts the real Firefox, and whose user has a profile. */
function setUp({ starts = true, portTimeoutMs = 120_000 } = {}) {
  const home = tempFolder()
  const profile = join(firefoxFolder(home), 'Profiles/ada')
  mkdirSync(profile, { recursive: true })
  // With `IsRelative=1` the path is resolved against the folder of this file, which gives the
  // profile made above.
  writeFileSync(join(firefoxFolder(home), 'profiles.ini'), '[Profile0]\nIsRelative=1\nPath=Profiles/ada\n')
  const preferences = {
    'network.proxy.type': 0,
    'app.update.enabled': false,
    'browser.aboutwelcome.enabled': false,
  }
  // Firefox reads user.js at each start. The first entry becomes `user_pref("network.proxy.type",
  // 0);`, a direct connection, so the local server is reached without a proxy.
  writeFileSync(
    join(profile, 'user.js'),
    Object.entries(preferences)
      .map(([name, value]) => `user_pref("${name}", ${value});\n`)
      .join(''),
  )
  const processes: ChildProcess[] = []
  // Each tool reports success, but osascript ends no process here. Tests of quitting by script can
  // therefore check only the recorded call.
  const run = vi.fn(async (tool: string, args: readonly string[]) => {
    if (tool === '/usr/bin/open' && starts) {
      // What follows "--args" is meant for Firefox itself; the arguments before it belong to
      // "open".
      const own = args.slice(args.indexOf('--args') + 1)
      const env = { ...process.env, HOME: home }
      processes.push(spawn('firefox-esr', ['--headless', '--no-remote', ...own], { stdio: 'ignore', env }))
    }
    return { code: 0, stdout: '', stderr: '' }
  })
  // Both codes are null only while a process still runs. Waiting for "exit" keeps a Firefox from
  // outliving its test.
  onTestFinished(async () => {
    for (const child of processes) {
      if (child.exitCode !== null || child.signalCode !== null) continue
      child.kill('SIGKILL')
      await once(child, 'exit')
    }
  })
  const hidden = createHiddenApps({ os: { run }, isSeen: async () => false })
  const recordPath = join(home, 'launched.json')
  // Each call makes a new launcher over the same record file, as after a restart of the app:
  // nothing in memory carries over, only the record.
  const create = () =>
    createUserFirefox({ hidden, home, recordPath, portTimeoutMs, commandTimeoutMs: 120_000 })
  return { firefox: create(), create, processes, profile, recordPath, run }
}

const sessionOn = (driver: TabDriver) =>
  createPageSession(driver, {
    surface: {
      link: { crewId: 'c', workerId: 'w' },
      holder: { taskId: 't', label: 'Jarn' },
      artifactDir: tempFolder(),
    },
    pageActsEnabled: () => true,
    validateNavigationUrl: (url) => ({ ok: true, href: url }) as never,
  })

it('works in a window of the closed Firefox, quits it afterwards, and leaves it when the user has opened a tab', async () => {
  const { firefox, processes, profile } = setUp()
  const preferences = join(profile, 'prefs.js')
  // A setting of the user's own, which must still be there after the quit.
  writeFileSync(preferences, 'user_pref("signon.rememberSignons", false);')
  const launched = await firefox.launchUserFirefox('task')
  const session = sessionOn(await openFirefoxBidiWindow(launched, 'w'))
  const call = async (input: JsonObject) => JSON.parse((await session.tool(input)) as string)
  const isOpen = async (path: string) =>
    (await topContexts(launched.socket)).some(({ url }) => url.endsWith(path))
  await call({ action: 'open', url: `${site()}adverts` })
  await call({ action: 'inspect' })
  await call({ action: 'scroll', y: 50 })
  // The page has tried every 50 ms, and neither reading nor scrolling has let a window through.
  expect(await isOpen('/advert')).toBe(false)
  // Naming "tab-1" reuses the first tab. The later `open` without a `pageId` adds one, hence two
  // pages in the list.
  const { pageId } = await call({ action: 'open', pageId: 'tab-1', url: site() })
  await call({ action: 'click', selector: '#add' })
  const { text, rows } = await call({ action: 'inspect', pageId })
  // The total is the last text on the page and starts at 0, so a closing 1 proves that the click
  // arrived.
  expect(text).toMatch(/1\s*$/)
  const { row } = rows.find(({ label }: { label: string }) => label === 'Pay now')
  await expect(call({ action: 'click', row })).rejects.toThrow('Pay now')
  await expect(call({ action: 'type', selector: 'input', text: '1234' })).rejects.toThrow('Password')
  expect(await session.tool({ action: 'screenshot' })).toMatchObject([{ type: 'text' }, { type: 'image' }])
  await call({ action: 'open', url: site() })
  expect((await call({ action: 'list' })).pages).toHaveLength(2)
  // Unlike the adverts, this window may open, because it follows a click.
  await call({ action: 'click', pageId, selector: '#offer' })
  await soon(() => isOpen('/offer')).toBe(true)
  await session.close()
  expect(await firefox.releaseUserFirefox('task')).toBe('quit')
  await soon(() => processes[0]!.exitCode).toBe(0)
  const settings = readFileSync(preferences, 'utf8')
  // Collects the lines that turn one of these settings off. Only the user's own may remain, so
  // none set for the worker's run has stayed in the profile.
  expect(settings.match(/.*(?:safebrowsing|signon|extensions\.update|resume_from_crash).*false.*/g)).toEqual([
    'user_pref("signon.rememberSignons", false);',
  ])

  const again = await firefox.launchUserFirefox('task')
  // Made directly on the socket, past the session, so it counts as a tab of the user's and Firefox
  // must stay open.
  await again.socket.send('browsingContext.create', { type: 'tab', background: true })
  expect(await firefox.releaseUserFirefox('task')).toBe('released')
  expect(processes[1]!.exitCode).toBeNull()
})

/**
 * Tool and arguments of the quit command; the tests cut the recorded call to these two and ignore
 * its options.
 */
const QUIT = [
  '/usr/bin/osascript',
  ['-e', 'if application "Firefox" is running then tell application "Firefox" to quit'],
] as const

it('quits a Firefox that a crash has left hidden', async () => {
  const { firefox, create, run } = setUp()
  await firefox.launchUserFirefox('task')
  await create().recover()
  expect(run.mock.lastCall?.slice(0, 2)).toEqual(QUIT)
  await create().recover()
  // One call opened Firefox and one quit it, so the second recovery has run nothing.
  expect(run).toHaveBeenCalledTimes(2)
})

it('leaves a Firefox that the user has started after a crash', async () => {
  const { firefox, recordPath, run } = setUp()
  writeFileSync(recordPath, JSON.stringify({ app: 'Firefox', port: 1 }))
  await firefox.recover()
  expect(run).not.toHaveBeenCalled()
})

// "open" succeeds without starting a process, so the port can't appear within the 10 ms. The
// launch must fail and still ask Firefox to quit.
it('quits a Firefox whose remote control does not answer', async () => {
  const { firefox, run } = setUp({ starts: false, portTimeoutMs: 10 })
  await expect(firefox.launchUserFirefox('task')).rejects.toThrow(
    'did not open its remote-control port in time',
  )
  expect(run.mock.lastCall?.slice(0, 2)).toEqual(QUIT)
})

it('keeps the pages of a window when the list of tabs can’t be read once', async () => {
  let isBroken = true
  const send = vi.fn(async (method: string) => {
    if (method === 'browsingContext.create') return { context: 'a' }
    // Creating the tab works before this line, so only the reading of the list fails.
    if (isBroken) throw new Error('Browser timeout: browsingContext.getTree')
    return { contexts: [{ context: 'a', url: site() }] }
  })
  const socket = { send, isConnected: () => true, close() {} } as never
  const session = sessionOn(await openFirefoxBidiWindow({ app: 'Firefox', socket }, 'w'))
  await expect(session.tool({ action: 'list' })).rejects.toThrow('could not be read')
  isBroken = false
  expect(await session.tool({ action: 'list' })).toContain('"pageId":"tab-1"')
  await session.close()
  // Closing "a" shows that the failed read did not make the driver forget its tab.
  expect(send).toHaveBeenLastCalledWith('browsingContext.close', { context: 'a' })
})
