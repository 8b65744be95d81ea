/*
 * Checks window behaviour against a fake Mac, with a real page server on loopback and the test
 * itself in the role of the page. `start` builds a fresh set of parts for each test, with the two
 * pages and a bridge file on disk. Messages to the Mac are read back through `asked`, while
 * reports from it are simulated with `fake.host().call`. A load needs a connected document to
 * finish, so tests start `load` without awaiting it, call `openBridge`, and only then await the
 * load.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import { WebSocket } from 'ws'
import { soon } from '../../../tests/soon.testing.ts'
import type { ApplicationEvents } from '../application.ts'
import type { AppWindow } from '../windows.ts'
import { decode, encode } from './codec.ts'
import { createEvents } from './events.ts'
import { joinFakeMac } from './mac.testing.ts'
import { createMessages } from './messages.ts'
import { createPageAddresses } from './page-addresses.ts'
import { createPageServer } from './page-server.ts'
import { createPageStorage } from './page-storage.ts'
import { createPermissions } from './permissions.ts'
import { createWindows } from './windows.ts'

const options = { width: 300, height: 200, page: { bootArguments: ['--a'] } }

/** Creates windows on a fake Mac. `openBridge` simulates the bridge of a window's next document. */
async function start() {
  const { fake, mac } = await joinFakeMac({ loadFrame: () => {} })
  for (const page of ['island.html', 'overlay.html']) writeFileSync(join(fake.folder, page), '')
  writeFileSync(join(fake.folder, 'bridge.cjs'), 'bridge()')
  const storage = createPageStorage(join(fake.folder, 'storage'))
  const server = createPageServer(fake.folder, storage)
  await server.listen()
  const messages = createMessages()
  const windows = createWindows({
    mac,
    server,
    storage,
    addresses: createPageAddresses(fake.folder, () => server.port),
    messages,
    permissions: createPermissions(mac),
    events: createEvents<ApplicationEvents>(),
    bridgeFile: join(fake.folder, 'bridge.cjs'),
    systemName: 'darwin',
  })

  // Polls until the Mac has been told `method` for this window, then returns the newest such
  // message. Messages for other windows are passed over by their id.
  const asked = async <T>(method: string, id: number): Promise<T> => {
    const find = () =>
      fake.told.findLast(([name, frame]) => name === method && (frame as { id: number }).id === id)?.[1]
    await soon(find).toBeDefined()
    return find() as T
  }
  async function openBridge(id: number) {
    const { bridge } = await asked<{ bridge: string }>('createFrame', id)
    const { address } = await asked<{ address: string }>('loadFrame', id)
    // The secret is read from the script's closing argument, so this depends on the script ending
    // in `({"secret"…})`.
    const { secret } = JSON.parse(/\((\{"secret".*\})\)$/.exec(bridge)![1]!)
    expect(address).not.toContain(secret)
    const { host, origin } = new URL(address)
    const socket = new WebSocket(`ws://127.0.0.1:${server.port}`, { origin, headers: { host } })
    onTestFinished(() => socket.terminate())
    const heard: unknown[] = []
    socket.on('message', (text) => heard.push(decode(String(text))))
    await new Promise((resolve) => socket.on('open', resolve))
    // The secret goes first and as plain text; everything after it passes through `encode`.
    socket.send(secret)
    return { socket, heard, say: (...message: unknown[]) => socket.send(encode(message)) }
  }
  return { fake, windows, messages: messages.endpoint, asked, openBridge }
}

it('resolves a load only once the page can receive messages', async () => {
  const { windows, messages, openBridge } = await start()
  messages.handle('double', ({ sender }, number) => [sender.id, (number as number) * 2])
  const window = windows.create(options)
  let loaded = false
  const loading = window.load(windows.pageAddress('island.html')).then(() => {
    loaded = true
  })
  // Gives a load that wrongly resolves without a bridge time to show itself.
  await sleep(50)
  expect([loaded, window.page.canReceive()]).toEqual([false, false])
  const bridge = await openBridge(window.id)
  await loading
  window.page.send('news', undefined)
  bridge.say('call', 1, 'double', [21])
  bridge.say('call', 2, 'nobody', [])
  // Three messages are due: the sent news and one reply to each of the two calls.
  await soon(() => bridge.heard.length).toBe(3)
  // Only the fragment differs, so the document and its bridge stay, and the load resolves without
  // another `openBridge`.
  await window.load(`${windows.pageAddress('island.html')}#part`)
  expect(window.page.canReceive()).toBe(true)
  // `undefined` must arrive as itself, which plain JSON would turn into null. The handler doubles
  // 21 to 42 and sees the calling page's id as its sender.
  expect(bridge.heard).toEqual([
    ['tell', 'news', [undefined]],
    ['answer', 1, [window.page.id, 42]],
    ['failure', 2, expect.stringContaining('nobody')],
  ])
})

it('drops the calls of a document that was replaced', async () => {
  const { windows, messages, openBridge } = await start()
  const answers: ((value: string) => void)[] = []
  messages.handle('wait', () => new Promise((resolve) => answers.push(resolve)))
  const window = windows.create(options)
  const loading = window.load(windows.pageAddress('island.html'))
  const first = await openBridge(window.id)
  await loading
  first.say('call', 1, 'wait', [])
  await soon(() => answers.length).toBe(1)

  window.page.reload()
  expect(window.page.canReceive()).toBe(false)
  const second = await openBridge(window.id)
  // The new document reuses call number 1, so a late answer to the old document's call 1 could be
  // mistaken for its own.
  second.say('call', 1, 'wait', [])
  await soon(() => answers.length).toBe(2)
  // The stale call is answered first: if it weren't dropped, "too late" would reach a document
  // ahead of "in time".
  answers[0]!('too late')
  answers[1]!('in time')
  await soon(() => second.heard).toEqual([['answer', 1, 'in time']])
  expect(first.heard).toEqual([])
})

it('serves each window from its own site, and hides that address from the application', async () => {
  const { fake, windows, asked } = await start()
  const sites: string[] = []
  for (const page of ['overlay.html', 'island.html', 'overlay.html?display=2']) {
    const window = windows.create(options)
    // No bridge is opened here, so nothing waits for the load; the catch keeps a possible
    // rejection from going unhandled.
    window.load(windows.pageAddress('') + page).catch(() => {})
    sites.push(new URL((await asked<{ address: string }>('loadFrame', window.id)).address).hostname)
    expect(window.page.address()).toBe(windows.pageAddress('') + page)
  }
  // The site's name comes from the page's name, and `display=2` adds "-2", which keeps the two
  // overlay windows apart.
  expect(sites).toEqual(['overlay.localhost', 'island.localhost', 'overlay-2.localhost'])
  const [{ id, page }] = windows.all() as [AppWindow]
  const { address } = await asked<{ address: string }>('loadFrame', id)
  const sources: string[] = []
  page.on('console', ({ source }) => sources.push(source))
  // The Mac reports the internal address, and both the page's address and the console source must
  // come out as application addresses. Only the navigation carries `#part`, hence the two expected
  // endings.
  await fake.host().call('frameNavigated', { id, address: `${address}#part` })
  await fake
    .host()
    .call('frameConsole', { id, message: { level: 'info', message: '', line: 1, source: address } })
  expect([page.address(), ...sources]).toEqual(
    ['#part', ''].map((place) => windows.pageAddress('overlay.html') + place),
  )

  const window = windows.create(options)
  // A file outside the pages, a page that `start` never wrote and a script address must all be
  // rejected.
  for (const address of ['file:///etc/passwd', windows.pageAddress('missing.html'), 'javascript:1']) {
    await expect(window.load(address)).rejects.toThrow('neither')
  }
})

it('mirrors the changes that the person makes to a window', async () => {
  const { fake, windows } = await start()
  const window = windows.create({ ...options, x: 10, y: 20 })
  const told: string[] = []
  // `resized` and `blur` are listened to as well, so that the list below also proves they stay
  // silent.
  for (const event of ['moved', 'resized', 'focus', 'blur', 'closed'] as const) {
    window.on(event, () => told.push(event))
  }
  const { id } = window
  const host = fake.host()
  await host.call('frameFocused', { id, focused: true })
  expect(window.isFocused()).toBe(true)
  // Only x changes, from 10 to 11, so `moved` is due without `resized`.
  await host.call('frameMoved', { id, bounds: { x: 11, y: 20, width: 300, height: 200 } })
  expect(window.bounds()).toEqual({ x: 11, y: 20, width: 300, height: 200 })
  await host.call('frameClosed', { id })
  // Closing is deferred to a later turn, so the list has to be polled. The focused window closes
  // without a `blur`.
  await soon(() => told).toEqual(['focus', 'moved', 'closed'])
  expect(windows.all()).toEqual([])
  // The window is gone by now, and a navigation for an unknown id is refused.
  expect(await host.call('frameNavigates', { id, address: 'https://a', kind: 'navigation' })).toBe(false)
})
