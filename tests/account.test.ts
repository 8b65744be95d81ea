import { subscribe } from 'node:diagnostics_channel'
import { readdirSync, readFileSync, renameSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

/** All tokens that the service has given to Jarn. */
const tokens = new Set<string>()
/** The device that the latest request to each path named. */
const devices = new Map<unknown, unknown>()
subscribe('http.server.request.start', (message) => {
  const { request, response } = message as { request: IncomingMessage; response: ServerResponse }
  devices.set(request.url, request.headers['x-jarn-device'])
  const end = response.end.bind(response)
  response.end = (...args: unknown[]) => {
    for (const [, token] of String(args[0]).matchAll(/"(?:access|refresh)_token":"([^"]+)"/g))
      tokens.add(token!)
    return end(...(args as []))
  }
})

/** The browser deletes files and folders of its cache at any time. */
function unlessGone<T>(read: () => T, otherwise: T): T {
  try {
    return read()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return otherwise
    throw error
  }
}

const filesWith = (words: ReadonlySet<string>, folder = jarn.folder): string[] =>
  unlessGone(() => readdirSync(folder, { withFileTypes: true }), []).flatMap((entry) => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return filesWith(words, path)
    if (!entry.isFile()) return []
    const content = unlessGone(() => readFileSync(path), Buffer.alloc(0))
    return [...words].some((word) => content.includes(word)) ? [path] : []
  })

const session = () => jarn.run<{ email: string } | null>('index.html', 'jarn.getSession()')
/** Makes this many concurrent authenticated calls, which may take long, and returns their statuses. */
const askBackend = (times: number) =>
  jarn.run<number[]>(
    'index.html',
    `Promise.all(Array.from({ length: ${times} }, () => jarn.edge.axGround({ ask: 'Save', candidates: [] })))
      .then((answers) => answers.map(({ status }) => status))`,
  )

async function statusesOf(name: string) {
  const requests = await jarn.service.requests()
  return requests.filter(({ path }) => path.includes(name)).map(({ status }) => status)
}

/** The island shows its ask field only to a user who is signed in. */
const offersToAsk = () =>
  jarn
    .run<boolean>('island.html', `document.querySelector('[aria-label="Ask Jarn"]') !== null`)
    .catch(() => null)

async function signOut() {
  await jarn.chooseInTray('Sign out')
  await soon(offersToAsk).toBe(false)
}

it('sends the device id already with the install attribution request', async () => {
  const device = await jarn.run<string>('index.html', 'jarn.getDeviceId()')
  await soon(() => devices.get('/functions/v1/desktop-install-attribution')).toBe(device)
})

it('creates an account confirmed by mail, and stays signed in without a readable token, also after a locked keychain', async () => {
  await jarn.summon()
  await jarn.fill('Email', 'island.html', 'ada@example.com')
  await jarn.fill('Password', 'island.html', 'a good secret')
  await jarn.press('Continue', 'island.html')
  await soon(jarn.island).toContain('We sent a link to ada@example.com.')
  const [mail] = await jarn.service.mail()
  await jarn.browse(mail!.link)
  await soon(async () => (await jarn.service.requests()).map(({ path }) => path)).toContain('/auth/v1/verify')

  await jarn.summon()
  await jarn.press('Continue', 'island.html')
  await soon(offersToAsk).toBe(true)

  await jarn.quit()
  const [key, taken] = [join(jarn.macFolder, 'secrets.key'), join(jarn.macFolder, 'taken.key')]
  renameSync(key, taken)
  await jarn.start()
  await jarn.summon()
  await soon(jarn.island).toContain('can’t read your saved sign-in')
  await jarn.person.call('pressKeys', { keys: 'escape' })
  renameSync(taken, key)
  await jarn.summon()
  await soon(offersToAsk).toBe(true)
  expect(await session()).toMatchObject({ email: 'ada@example.com' })
  expect(tokens.size).toBeGreaterThan(0)
  expect(filesWith(tokens)).toEqual([])
})

it('refreshes once and replays once when a call is refused', async () => {
  await jarn.service.reset()
  await jarn.service.begin({ path: '/functions/v1/desktop-ax-ground', answer: 401, times: 1 })
  expect(await askBackend(1)).toEqual([200])
  expect(await statusesOf('refresh_token')).toEqual([200])
  expect(await statusesOf('/desktop-ax-ground')).toEqual([401, 200])
})

it('reports a wrong password, and lets the user cancel the wait for the browser', async () => {
  await signOut()
  await jarn.summon()
  await jarn.fill('Email', 'island.html', 'ada@example.com')
  await jarn.fill('Password', 'island.html', 'a wrong guess')
  await jarn.press('Continue', 'island.html')
  await soon(jarn.island).toContain("the password doesn't match")

  await jarn.press('Continue with Apple', 'island.html')
  await soon(async () => (await statusesOf('/provider')).length).toBeGreaterThan(0)
  await soon(jarn.island).not.toContain('Sign in to Jarn')
  await jarn.summon()
  await soon(jarn.island).toContain('Finish in your browser.')
  await jarn.press('Cancel', 'island.html')
  await soon(jarn.island).not.toContain('Finish in your browser.')
  expect(await jarn.island()).not.toMatch(/didn't finish|doesn't match/)
})

it('asks before a link of the web site signs anyone in', async () => {
  async function followLink() {
    const body = new URLSearchParams({
      action: 'sign in',
      email: 'ada@example.com',
      password: 'a good secret',
    })
    const page = await fetch(`${jarn.serviceAddress}/site`, { method: 'POST', body })
    await jarn.browse(/jarn:\/\/auth\/handoff\?token=[\w-]+/.exec(await page.text())![0])
  }
  await followLink()
  await jarn.press('Stay signed out', '[role=alertdialog]')
  await soon(() => statusesOf('/logout')).toEqual([204])
  expect(await session()).toBeNull()

  await followLink()
  await jarn.press('Sign in as ada@example.com', '[role=alertdialog]')
  await soon(offersToAsk).toBe(true)
})

it('refreshes once when twenty calls at once are refused', async () => {
  await jarn.service.reset()
  await jarn.service.expireAccessTokens()
  expect(await askBackend(20)).toEqual(Array(20).fill(200))
  // A call that still follows the sign-in may be the first to be refused. It shares the refresh.
  expect(await statusesOf('refresh_token')).toEqual([200])
  // A call that leaves after the refresh has the new token already.
  const statuses = await statusesOf('/desktop-ax-ground')
  expect(statuses.filter((status) => status !== 401)).toEqual(Array(20).fill(200))
  expect(statuses.length).toBeLessThanOrEqual(40)
})

it('signs out, and in again by the browser', async () => {
  // The next test waits for a token to expire.
  await jarn.stopService()
  await jarn.startService({ accessTokenSeconds: 2 })
  await signOut()
  await jarn.summon()
  await jarn.press('Continue with Google', 'island.html')
  await jarn.submitInBrowser('Sign in with Google')
  await soon(offersToAsk).toBe(true)
})

it('keeps the user signed in while the service is down past the token’s expiry', async () => {
  await jarn.stopService()
  await sleep(2500)
  expect(await askBackend(1)).toEqual([0])
  expect(await session()).toMatchObject({ email: 'robin.hale@example.com' })
  expect(await offersToAsk()).toBe(true)

  await jarn.startService()
  expect(await askBackend(1)).toEqual([200])
})
