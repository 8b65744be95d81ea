import { subscribe } from 'node:diagnostics_channel'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { jarnForTests, soon } from './jarn.ts'

const jarn = jarnForTests()

/** All tokens that the service has given to Jarn. */
const tokens = new Set<string>()
subscribe('http.server.request.start', (message) => {
  const { response } = message as { response: ServerResponse }
  const end = response.end.bind(response)
  response.end = (...args: unknown[]) => {
    for (const [, token] of String(args[0]).matchAll(/"(?:access|refresh)_token":"([^"]+)"/g))
      tokens.add(token!)
    return end(...(args as []))
  }
})

const filesWith = (words: Iterable<string>) =>
  readdirSync(jarn.folder, { recursive: true, encoding: 'utf8' })
    .map((name) => join(jarn.folder, name))
    .filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile())
    .filter((path) => {
      const content = readFileSync(path)
      return [...words].some((word) => content.includes(word))
    })

const session = () => jarn.run<{ email: string } | null>('index.html', 'jarn.getSession()')
/** Asks the backend for something of the user's, so many times at once; gives the answers' statuses. */
const askBackend = (times: number) =>
  jarn.run<number[]>(
    'index.html',
    `Promise.all(Array.from({ length: ${times} }, () => jarn.edge.vibeMemory({ route: '/goal' })))
      .then((answers) => answers.map(({ status }) => status))`,
  )

it('makes an account whose address is confirmed by mail, and stays signed in without a token in the open', async () => {
  await jarn.press('Jarn', 'index.html')
  await jarn.fill('Email', 'island.html', 'ada@example.com')
  await jarn.fill('Password', 'island.html', 'a good secret')
  await jarn.press('Continue', 'island.html')
  await soon(jarn.island).toContain('We sent a link to ada@example.com.')
  const [mail] = await jarn.service.mail()
  await jarn.browse(mail!.link)
  await soon(async () => (await jarn.service.requests()).map(({ path }) => path)).toContain('/auth/v1/verify')

  await jarn.press('Jarn', 'index.html')
  await jarn.press('Continue', 'island.html')
  await soon(jarn.island).toContain('Signed in')

  await jarn.quit()
  await jarn.start()
  await soon(jarn.island).toContain('Signed in')
  expect(await session()).toMatchObject({ email: 'ada@example.com' })
  expect(tokens.size).toBeGreaterThan(0)
  expect(filesWith(tokens)).toEqual([])
})

it('refreshes once when twenty calls at once are refused', async () => {
  await jarn.service.expireAccessTokens()
  await jarn.service.reset()
  expect(await askBackend(20)).toEqual(Array(20).fill(200))
  const requests = await jarn.service.requests()
  const statusesOf = (name: string) =>
    requests.filter(({ path }) => path.includes(name)).map(({ status }) => status)
  expect(statusesOf('refresh_token')).toEqual([200])
  expect(statusesOf('/desktop-vibe-memory').sort()).toEqual([...Array(20).fill(200), ...Array(20).fill(401)])
})

it('signs out, and in again by the browser', async () => {
  // The next test waits for the end of a token.
  await jarn.stopService()
  await jarn.startService({ accessTokenSeconds: 2 })
  await jarn.press('Jarn', '.tray')
  await jarn.press('Sign out', '[role=menu]')
  await soon(jarn.island).toContain('Signed out')
  await jarn.press('Jarn', 'index.html')
  await jarn.press('Continue with Google', 'island.html')
  await jarn.submitInBrowser('Sign in with Google')
  await soon(jarn.island).toContain('Signed in')
})

it('keeps the user signed in while the service is away past the end of the token', async () => {
  await jarn.stopService()
  await sleep(2500)
  expect(await askBackend(1)).toEqual([0])
  expect(await session()).toMatchObject({ email: 'robin.hale@example.com' })
  expect(await jarn.island()).toContain('Signed in')

  await jarn.startService()
  expect(await askBackend(1)).toEqual([200])
})
