/*
 * Runs a browser host with real Chromium processes against a small local site whose only memory of
 * a sign-in is a cookie. The server keeps no state, so a page that says "Hello user=Ada" proves
 * that the browser's profile held the cookie. Most tests take a fresh host with its own profile
 * folder from `startHost`, begin a sign-in as one task, and then check what another task gets. The
 * server is shared by the tests and must listen before the first of them asks for its address.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { JarnBrowserBusyError, JarnBrowserHost } from './browser-host.ts'
import { launchForTests, startByHandForTests } from './own-browser.testing.ts'
import { watchSignInPage } from './sign-in/watch-sign-in.ts'

const REFUSAL = 'This browser or app may not be secure'

/** Asks for a sign-in at "/login", which sets a cookie and leads back. That at "/strict" refuses an automated browser. */
const server = createServer(({ url = '', headers }, response) => {
  const html = { 'content-type': 'text/html' }
  if (url === '/strict')
    return response
      .writeHead(200, html)
      .end(`${REFUSAL}<script>if (!navigator.webdriver) location.replace('/enter')</script>`)
  // Plays the user who closes the window of a sign-in by hand.
  if (url === '/closes') return response.writeHead(200, html).end('<script>close()</script>')
  // Max-Age makes the cookie a lasting one. A session cookie would end with the browser, while the
  // tests look for it in one that is started later.
  if (url === '/enter')
    response.writeHead(303, { location: '/home', 'set-cookie': 'user=Ada; Max-Age=999' }).end()
  else if (headers.cookie) response.writeHead(200, html).end(`Hello ${headers.cookie}`)
  else if (url === '/login') response.writeHead(200, html).end('<a href="/enter">Sign in</a>')
  else response.writeHead(303, { location: '/login' }).end()
})
/**
 * A function, because the port is unknown until the server listens.
 */
const site = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}`
beforeAll(async () => {
  // Port 0 lets the system choose a free one.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  // Vitest calls the returned function after the last test.
  return () => void server.close()
})

function startHost() {
  // Still starts the real browser, and records the calls and the contexts that come of them.
  const launch = vi.fn(launchForTests)
  const userArea = () => ({ x: 0, y: 30, width: 900, height: 700 })
  const host = new JarnBrowserHost({
    folder: tempFolder(),
    launch,
    startByHand: startByHandForTests,
    userArea,
    idleMs: 50,
    excludeFromBackup: async () => {},
  })
  onTestFinished(() => host.shutdown())
  return { host, launch }
}

it('shows one task’s sign-in at a time, and keeps the sign-in for every task', async () => {
  const { host, launch } = startHost()
  const [first, second] = await Promise.all([host.acquire('one'), host.acquire('two')])
  // Tasks share one browser, even when they ask for it at the same moment.
  expect(second.context).toBe(first.context)

  const page = await host.beginSignIn('one', site())
  expect(page.url()).toBe(`${site()}/login`)
  expect(launch.mock.lastCall![0].window).toEqual({ x: 0, y: 30, width: 900, height: 700 })
  await expect(host.acquire('two')).rejects.toBeInstanceOf(JarnBrowserBusyError)
  await expect(host.beginSignIn('two', site())).rejects.toBeInstanceOf(JarnBrowserBusyError)
  // The task that signs in may still use the browser, and gets the one with the window.
  expect((await host.acquire('one')).context).toBe(page.context())

  const onDone = vi.fn()
  const onClosed = vi.fn()
  host.onSignInClosed('one', onClosed)
  watchSignInPage(page, site(), onDone)
  await page.click('text=Sign in')
  // The page is at "/login" when the watch begins, so a sign-in counts as asked for. The click
  // leads through "/enter" to "/home", which is on the same host and is no sign-in page: the end
  // is "navigated".
  await soon(() => onDone.mock.calls).toEqual([['navigated']])
  await host.endSignIn('one')
  // An end that the task itself asks for isn't reported as a closed window.
  expect(onClosed).not.toHaveBeenCalled()

  const { context } = await host.acquire('two')
  const again = await context.newPage()
  await again.goto(site())
  expect(await again.textContent('body')).toBe('Hello user=Ada')
})

it('lets the user sign in by hand where an automated browser is refused, and gives no task the browser meanwhile', async () => {
  const { host } = startHost()
  const { context } = await host.acquire('one')
  const refused = await context.newPage()
  await refused.goto(`${site()}/strict`)
  expect(await refused.textContent('body')).toContain(REFUSAL)

  const homes = vi.fn()
  // Nothing automates this browser, so its progress shows only in the requests that reach the
  // server.
  server.on('request', ({ url, headers }) => url === '/home' && homes(headers.cookie))
  await host.beginSignInByHand('one', `${site()}/strict`)
  // Unlike a sign-in in an automated window, this one shuts out even the task that began it.
  for (const task of ['one', 'two'])
    await expect(host.acquire(task)).rejects.toBeInstanceOf(JarnBrowserBusyError)
  await soon(() => homes.mock.calls).toEqual([['user=Ada']])
  // Not awaited, so the next line may ask for the browser while the one by hand is still ending.
  void host.endSignIn('one')
  const lease = await host.acquire('two')
  const again = await lease.context.newPage()
  await again.goto(site())
  expect(await again.textContent('body')).toBe('Hello user=Ada')
})

it('is free again when the browser of a sign-in by hand ends, and starts none for a task that has ended', async () => {
  const { host } = startHost()
  const onClosed = vi.fn()
  host.onSignInClosed('one', onClosed)
  await host.beginSignInByHand('one', `${site()}/closes`)
  await soon(() => onClosed.mock.calls.length).toBe(1)
  // The expectation is attached before the release, so that the rejection finds a handler whenever
  // it comes.
  const canceled = expect(host.beginSignInByHand('one', site())).rejects.toThrow('canceled')
  host.release('one')
  await canceled
  await expect(host.acquire('two')).resolves.toBeDefined()
})

it('starts although the browser of a sign-in by hand has outlived Jarn', async () => {
  const profileFolder = tempFolder()
  const homes = vi.fn()
  server.on('request', ({ url, headers }) => url === '/home' && homes(headers.cookie))
  const url = `${site()}/enter`
  // Started without a host, so nothing but the lock in the profile folder tells of this browser.
  const left = await startByHandForTests({ profileFolder, window: 'anywhere', url, isCanceled: () => false })
  await soon(() => homes.mock.calls).toEqual([['user=Ada']])
  // The first try fails because the profile is in use. The launcher then ends the process that the
  // lock names, and tries again.
  const context = await launchForTests({ profileFolder })
  onTestFinished(() => context.close())
  // Resolves only if the launch has really ended the other browser.
  await left.ended
  const page = await context.newPage()
  await page.goto(site())
  expect(await page.textContent('body')).toBe('Hello user=Ada')
})

it('leaves no window on the screen when the task ends while the browser starts', async () => {
  const { host, launch } = startHost()
  const shown = expect(host.beginSignIn('one', site())).rejects.toThrow('canceled')
  // Waits until the start is under way, so that the end of the sign-in falls in the middle of it.
  await soon(() => launch.mock.calls.length).toBe(1)
  await host.endSignIn('one')
  await shown
  // The launch itself succeeds, and what must go is the page in its context.
  const context = await launch.mock.results[0]!.value
  await soon(() => context.pages().length).toBe(0)
  await expect(host.acquire('two')).resolves.toBeDefined()
})

it('is free again when the user closes the sign-in window, and ends when no task needs it', async () => {
  const { host, launch } = startHost()
  const onClosed = vi.fn()
  host.onSignInClosed('one', onClosed)
  const page = await host.beginSignIn('one', site())
  await page.close()
  await soon(() => onClosed.mock.calls.length).toBe(1)
  const lease = await host.acquire('two')
  const onEnd = vi.fn()
  lease.context.once('close', onEnd)
  // Both tasks have to let go before the idle time of 50 ms can end the browser.
  host.release('one')
  lease.release()
  await soon(() => onEnd.mock.calls.length).toBe(1)
  // One start was for the sign-in window, the other for the lease of "two" after that window was
  // closed.
  expect(launch).toHaveBeenCalledTimes(2)
})
