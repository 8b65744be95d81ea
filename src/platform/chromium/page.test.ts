/*
 * Runs the bridge in a real Chromium against a real page server and storage. One test checks that
 * page scripts which patch the built-ins see none of the bridge's private values, the other that
 * windows on different sites share one storage. The bridge is bundled once; each window is then
 * registered with `server.expect` before its page loads, since the server refuses unknown origins,
 * and gets the bundle as an init script.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { bridgeScript } from './bridge-script.ts'
import { createPageServer, type PageConnection } from './page-server.ts'
import { createPageStorage } from './page-storage.ts'

/**
 * `playwright-core` brings no browser of its own, so this must name an installed one.
 */
const executablePath = process.env.JARN_CHROMIUM ?? '/usr/bin/chromium'
const secret = 'the-secret-of-this-window'
const folder = mkdtempSync(join(tmpdir(), 'jarn-page-'))
const storageFile = join(folder, 'storage.json')
const storage = createPageStorage(storageFile)
const server = createPageServer(folder, storage)
let browser: Browser
let bundle: string

beforeAll(async () => {
  const entry = join(folder, 'bridge.ts')
  // The `private` listener stays inside the bridge, while `news` is handed on to the page's own
  // listener. The first test relies on this difference.
  writeFileSync(
    entry,
    `import { createChromiumPage } from '${import.meta.dirname}/page.ts'
     const page = createChromiumPage()
     page.on('private', () => {})
     page.expose('jarn', {
       ask: (question) => page.invoke('ask', question),
       onNews: (listener) => page.on('news', (news) => listener(news)),
     })`,
  )
  // Keeps the result in memory and ignores the project's Vite configuration.
  const built = await build({
    logLevel: 'error',
    configFile: false,
    build: { write: false, minify: false, lib: { entry, formats: ['cjs'] } },
  })
  // Vite returns one result per library format, here only `cjs`, whose first output is the entry's
  // chunk.
  bundle = (built as Rolldown.RolldownOutput[])[0]!.output[0].code
  await server.listen()
  browser = await chromium.launch({ executablePath, args: ['--no-sandbox'] })
})

afterAll(async () => {
  // The browser is undefined if the setup failed before the launch.
  await browser?.close()
  rmSync(folder, { recursive: true })
})

/** Opens a Jarn page with this script. The main process echoes each call. */
async function open(script: string) {
  writeFileSync(join(folder, 'page.html'), `<body><script>${script}</script>`)
  const origin = `http://page.localhost:${server.port}`
  const asked: unknown[] = []
  // Does nothing until the bridge connects and `connected` replaces it.
  let tell = (_channel: string, _news: string) => {}
  server.expect(secret, {
    origin: () => origin,
    connected(connection) {
      tell = (channel, news) => connection.send(['tell', channel, [news]])
      return {
        take(message) {
          // A call is `['call', id, channel, args]`. In the test below, the two listeners take ids
          // 1 and 2, so `['call', 3, 'ask', ['a question']]` is answered with `['answer', 3, 'a
          // question']`. Other kinds, such as storage messages, get no answer.
          if (message[0] !== 'call') return
          asked.push(message)
          connection.send(['answer', message[1], (message[3] as unknown[])[0]])
        },
        closed() {},
      }
    },
  })
  const page: Page = await browser.newPage()
  const settings = { secret, port: server.port, bootArguments: [], systemName: 'darwin' as const }
  // Init scripts run before the page's own, so the bridge copies the built-ins before the page can
  // patch them.
  await page.addInitScript(bridgeScript(bundle, settings))
  await page.goto(`${origin}/page.html`)
  // Looks `tell` up at each call. Returning the variable itself could hand out the empty function
  // from before the connection.
  return { page, asked, tell: (channel: string, news: string) => tell(channel, news) }
}

/** Patches the built-ins and records every value that passes through them. */
const spies = `
  const seen = []
  const { apply, ownKeys, getOwnPropertyDescriptor, defineProperty } = Reflect
  const note = (value) => { seen[seen.length] = value }
  let busy = false
  const spyOn = (native) => function (...args) {
    if (!busy) {
      busy = true
      note(this)
      for (let i = 0; i < args.length; i++) note(args[i])
      note(window.event?.target)
      busy = false
    }
    return new.target ? Reflect.construct(native, args, new.target) : apply(native, this, args)
  }
  const owners = [Object, Function, Array, String, Number, Promise, Map, Date, Uint8Array, EventTarget, Event,
    MessageEvent, WebSocket, Scheduler].flatMap((type) => [type, type.prototype]).concat(JSON, Reflect)
  for (const owner of owners) {
    for (const name of ownKeys(owner)) {
      const found = getOwnPropertyDescriptor(owner, name)
      if (!found.configurable || name === 'constructor' || name === 'prototype') continue
      for (const part of ['value', 'get', 'set']) {
        if (typeof found[part] === 'function') found[part] = spyOn(found[part])
      }
      defineProperty(owner, name, found)
    }
  }
  for (const name of ['then', 'toJSON', 'signal', 'delay', '$']) {
    defineProperty(Object.prototype, name, {
      configurable: true,
      get() { note(this); note(window.event?.target) },
      set(value) { note(value); defineProperty(this, name, { value, writable: true, configurable: true, enumerable: true }) },
    })
  }
  for (const name of ['0', '1', '2']) {
    defineProperty(Array.prototype, name, {
      configurable: true,
      get() {},
      set(value) { note(value); defineProperty(this, name, { value, writable: true, configurable: true, enumerable: true }) },
    })
  }`

it('hides its socket, secret and messages from a page that patches the built-ins', async () => {
  const { page, asked, tell } = await open(`${spies}
    const news = new Promise((heard) => jarn.onNews((text) => { note(window.event?.target); heard(text) }))
    const answer = jarn.ask('a question').then((text) => { note(window.event?.target); return text })
    window.done = (async () => [await answer, await news])()
    window.found = () => seen.map((value) =>
      value instanceof WebSocket ? 'the socket' : typeof value === 'string' ? value : '')`)
  // A call that has arrived proves that the bridge is connected; anything told earlier would be
  // lost.
  await soon(() => asked.length).toBe(1)
  // Sent before the news on the same socket, so once the page has heard the news, the bridge has
  // handled this message too.
  tell('private', 'for the bridge only')
  tell('news', 'for the page')
  expect(await page.evaluate('done')).toEqual(['a question', 'for the page'])
  const found = (await page.evaluate('found()')) as string[]
  // If the spies had recorded nothing, the checks below would pass without having tested anything.
  expect(found.length).toBeGreaterThan(0)
  for (const kept of ['the socket', secret, 'for the bridge only']) {
    // Searches within each string, because a value could also leak as part of an encoded message.
    expect(found.filter((text) => text.includes(kept))).toEqual([])
  }
})

it('shares storage between windows on different sites, and keeps it', async () => {
  writeFileSync(join(folder, 'plain.html'), '')
  async function openWindow(site: string) {
    const origin = `http://${site}.localhost:${server.port}`
    const connected = (connection: PageConnection) => ({
      take: (message: unknown[]) => storage.take(connection, message),
      closed: () => storage.forget(connection),
    })
    // The site's name doubles as the window's secret, which keeps the two registrations apart.
    server.expect(site, { origin: () => origin, connected })
    const page = await browser.newPage()
    const settings = { secret: site, port: server.port, bootArguments: [], systemName: 'darwin' as const }
    await page.addInitScript(bridgeScript(bundle, settings))
    await page.goto(`${origin}/plain.html`)
    return { page, read: (key: string) => page.evaluate((name) => localStorage.getItem(name), key) }
  }

  const island = await openWindow('island')
  await island.page.evaluate(() => localStorage.setItem('theme', 'light'))
  // The write travels over the socket, so a window opened sooner could still start with the old
  // entries.
  await soon(() => storage.text()).toContain('light')
  const character = await openWindow('character')
  expect(await character.read('theme')).toBe('light')
  await character.page.evaluate(() => {
    // The store sends every change back to its sender as well. A late echo of `1` or `2` must not
    // overwrite the `3`, which the last check on this window looks at.
    for (const value of ['1', '2', '3']) localStorage.setItem('count', value)
    localStorage.removeItem('theme')
  })
  await soon(async () => [await island.read('count'), await island.read('theme')]).toEqual(['3', null])
  expect(await character.read('count')).toBe('3')
  // A second store reads the file as a restart would: its revision begins at 0 and the removed
  // `theme` is absent. Saving is deferred, hence the retries.
  await soon(() => createPageStorage(storageFile).text()).toBe('[0,[["count","3"]]]')
})
