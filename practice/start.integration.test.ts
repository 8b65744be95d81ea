/*
 * Drives a real practice world from outside: it spawns start.ts, connects to its Unix socket and
 * checks pictures, page state, incoming messages and exit codes. A small HTTP server supplies the
 * pages for the windows, with button colours and counters that tests can read back. Most tests
 * share one world and one connection, and the messages it sends collect in one log that some tests
 * empty first. The tests near the end kill or replace that world, so they depend on running last
 * and in order.
 */
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import { type AddressInfo, connect, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { connectPeer, type Peer } from '../src/platform/chromium/peer.ts'
import type {
  FrameState,
  HostCalls,
  MacCalls,
  MacState,
  PersonCalls,
} from '../src/platform/chromium/protocol.ts'
import { soon } from '../tests/soon.testing.ts'

/**
 * The random name does double duty: it keeps runs apart, and leftovers() finds the run's processes
 * by it. mkdtemp creates the folder with mode 0700, which the first test checks.
 */
const folder = mkdtempSync(join(tmpdir(), 'practice-'))
const socketPath = join(folder, 'practice.sock')
/**
 * Port 0 lets the system choose a free port. Only stderr is piped, because the tests read the exit
 * messages there. Entries in options.environment override the inherited ones, as they are spread
 * last.
 */
const start = (options: { port?: number; environment?: object; folder?: string } = {}) =>
  spawn(
    process.execPath,
    [
      join(import.meta.dirname, 'start.ts'),
      '--headless',
      ...['--folder', options.folder ?? folder],
      ...['--service-port', String(options.port ?? 0)],
    ],
    { stdio: ['ignore', 'inherit', 'pipe'], env: { ...process.env, ...options.environment } },
  )

/**
 * Tries every 10 ms without a limit of its own, so a world that never listens shows up as a test
 * timeout. A missing or refusing socket makes once() reject, which becomes undefined here; success
 * gives an array, which is truthy even when empty. Each try needs a new socket, since a failed one
 * is finished.
 */
async function reach(): Promise<Socket> {
  for (;;) {
    const socket = connect(socketPath)
    const reached = await once(socket, 'connect').catch(() => undefined)
    if (reached) return socket
    await sleep(10)
  }
}

/** The living processes that name the run's folder. */
function leftovers(): string[] {
  // The equals signs leave out the column headers, so each line starts with a pid.
  const lines = execFileSync('ps', ['-eo', 'pid=,stat=,args='], { encoding: 'utf8' }).split('\n')
  // State Z marks a process that has ended but hasn't been collected by its parent; it counts as
  // gone.
  return lines.filter((line) => line.includes(folder) && !/^ *\d+ Z/.test(line))
}

/**
 * The button fills the top left 100 by 40 pixels and the rest stays transparent, so a pixel tells
 * whether the page or what lies behind it is seen. Scripts run in the frame can read clicks and
 * hovers by name. Only "/loading" includes a script that blocks its parsing.
 */
const page = (path: string) => `<!doctype html>
<style>
  :root { color-scheme: ${path === '/' ? 'normal' : 'dark'} }
  body { margin: 0 }
  button { width: 100px; height: 40px; background: #0a0; border: 0 }
</style>
<button onclick="clicks++">Press</button>
<script>let clicks = 0, hovers = 0; document.querySelector('button').onmouseenter = () => hovers++</script>
${path === '/loading' ? '<script src="/late"></script>' : ''}`

/** The page "/loading" waits for this. */
const lateScript = Promise.withResolvers<ServerResponse>()
/**
 * "/late" gets no answer here: its response goes to the test, which decides when the page may
 * finish. Any other path, such as "/no" or "/popup", gets the ordinary page, so a navigation that
 * fails does so because it was refused.
 */
const pages = createServer((request, response) => {
  if (request.url === '/moved') response.writeHead(302, { location: '/end' }).end()
  else if (request.url === '/late') lateScript.resolve(response)
  else response.setHeader('content-type', 'text/html').end(page(request.url!))
})

/**
 * The button's #0a0 as red, green and blue: 0xaa is 170.
 */
const green = [0, 170, 0]

/**
 * The window covers x 100 to 399 and y 100 to 299. So 105, 105 lies on the button, and 350, 250
 * lies inside the window but on its transparent part.
 */
const windowState: FrameState = {
  title: 'Window',
  bounds: { x: 100, y: 100, width: 300, height: 200 },
  visible: true,
  onTop: { level: 'floating', relative: 0 },
  clickThrough: false,
  forwardMoves: false,
  focusable: true,
  protected: false,
  titleBar: false,
  shadow: false,
  transparent: true,
}

describe('the practice world', () => {
  let world: ChildProcess
  let mac: Peer<MacCalls & PersonCalls>
  // Tests that expect an exact list assign a new array first. The handlers look the variable up at
  // each message, so they write to the new one.
  let heard: [keyof HostCalls, unknown][] = []
  // The end of the addresses that frameNavigates turns down. While it is empty, nothing is
  // refused.
  let refused = ''
  let lastId = 0

  const hear = (method: keyof HostCalls) => (what: unknown) => void heard.push([method, what])
  const address = (id: number, path = '/') => {
    const { port } = pages.address() as AddressInfo
    return `http://w${id}.localhost:${port}${path}`
  }

  // Returns once the page has loaded and reported its first paint. The default bridge notes the
  // document's state at the moment it runs, so a test can tell how early that was. Null opens a
  // window without a bridge. Ids count up, so a paint message of an earlier window can't be taken
  // for this one's.
  async function open(
    state: Partial<FrameState> = {},
    path = '/',
    bridge: string | null = 'window.bridged = document.readyState',
  ): Promise<number> {
    const id = ++lastId
    mac.tell('createFrame', {
      id,
      bridge,
      state: { ...windowState, ...state },
    })
    await mac.call('loadFrame', { id, address: address(id, path) })
    await soon(() => heard).toContainEqual(['framePainted', { id }])
    return id
  }

  // Cuts out one pixel and drops its alpha, which leaves three numbers that compare directly with
  // green.
  async function colorAt(picture: string, x: number, y: number): Promise<number[]> {
    const pixel = sharp(Buffer.from(picture, 'base64')).extract({ left: x, top: y, width: 1, height: 1 })
    return [...(await pixel.removeAlpha().raw().toBuffer())]
  }

  /** A page reports its first paint before the screen shows it. */
  const screenColorAt = (x: number, y: number) => async () => colorAt(await mac.call('picture'), x, y)

  // The socket accepts connections before the Mac is up, so reach() alone proves little. The
  // awaited join does: start.ts holds early connections back until the Mac can serve them.
  beforeAll(async () => {
    pages.listen(0, '127.0.0.1')
    world = start()
    mac = connectPeer<HostCalls, MacCalls & PersonCalls>(await reach(), {
      framePainted: hear('framePainted'),
      frameFocused: hear('frameFocused'),
      frameGone: hear('frameGone'),
      frameRefused: hear('frameRefused'),
      frameMoved: hear('frameMoved'),
      frameClosed: hear('frameClosed'),
      stateChanged: hear('stateChanged'),
      power: hear('power'),
      shortcutPressed: hear('shortcutPressed'),
      // The return value answers the world's question whether the page may go there. With refused
      // set to "/no", an address that ends in "/no" gets false and others get true.
      frameNavigates(move) {
        hear('frameNavigates')(move)
        return !refused || !move.address.endsWith(refused)
      },
    })
    await mac.call('join', { pid: process.pid })
  })

  // By now world is whichever process the last test started, and killing one that has ended does
  // no harm. The retries allow for files that are still busy when the folder is removed.
  afterAll(() => {
    world.kill('SIGKILL')
    pages.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  })

  it('lets no other user in', () => {
    // The mask removes the file type and leaves the permission bits.
    expect(statSync(folder).mode & 0o777).toBe(0o700)
    expect(statSync(socketPath).mode & 0o777).toBe(0o600)
  })

  // The rows hold functions because the port of pages is unknown until beforeAll has run, and
  // because each process must start within its own test. The first row reuses the folder of the
  // running world. The row with "/e" puts a folder beneath the socket, which is no directory, so
  // making it must fail.
  it.each([
    ['another world in its folder', () => start(), 'A practice Mac runs already at '],
    [
      'no Chromium',
      () => start({ folder: `${folder}/b`, environment: { PATH: '' } }),
      'Chromium can’t be found',
    ],
    [
      'a Chromium that ends at once',
      () => start({ folder: `${folder}/d`, environment: { JARN_CHROMIUM: '/bin/false' } }),
      'Chromium has ended, and the practice Mac with it',
    ],
    [
      'a folder that can’t be made',
      () => start({ folder: `${socketPath}/e` }),
      'The practice Mac can’t keep its files in ',
    ],
    [
      'a taken port',
      () => start({ folder: `${folder}/c`, port: (pages.address() as AddressInfo).port }),
      'Port ',
    ],
  ])('exits with one clear message when it can’t start: %s', async (_, begin, sentence) => {
    const second = begin()
    // Reading starts before the wait for the exit, so that no output is missed.
    const said = second.stderr!.setEncoding('utf8').toArray()
    expect(await once(second, 'exit')).toEqual([1, null])
    const text = (await said).join('')
    expect(text.startsWith(sentence)).toBe(true)
    // One line with its line break splits into two parts, the second empty. A stack trace or a
    // stray warning would add more.
    expect(text.split('\n')).toHaveLength(2)
  })

  it.each(['/', '/dark'])('shows the desktop through a transparent page (%s)', async (path) => {
    // The desktop without the window, as the reference for the transparent point.
    const before = await mac.call('picture')
    const id = await open({}, path)
    await soon(screenColorAt(105, 105)).toEqual(green)
    const picture = await mac.call('picture')
    expect(await colorAt(picture, 350, 250)).toEqual(await colorAt(before, 350, 250))
    // The value "loading" shows that the bridge ran before the page had been parsed.
    expect(await mac.call('runInFrame', { id, script: 'bridged' })).toBe('loading')
    await mac.call('closeFrame', { id })
  })

  it('shows the desktop through a transparent page that is still loading', async () => {
    const before = await mac.call('picture')
    // Not awaited yet: the load can't finish until the held script is answered below, so waiting
    // here would block forever.
    const opened = open({}, '/loading')
    // Once the request for the script has arrived, the page is known to be stuck in the middle of
    // loading.
    const response = await lateScript.promise
    const picture = await mac.call('picture')
    expect(await colorAt(picture, 350, 250)).toEqual(await colorAt(before, 350, 250))
    // An empty script is enough to let the page finish.
    response.end()
    await mac.call('closeFrame', { id: await opened })
  })

  it('lets clicks through to the apps, and the page still sees the pointer', async () => {
    await mac.call('openApp', { name: 'Notes' })
    // Asks the Mac's own page where the text field of Notes is, so that the window can be laid
    // exactly over its corner.
    const bounds = (await mac.call('run', {
      script: `(() => { const { x, y } = document.querySelector('[data-app=Notes] textarea').getBoundingClientRect()
        return { x: Math.round(x), y: Math.round(y), width: 300, height: 200 } })()`,
    })) as FrameState['bounds']
    const id = await open({ bounds, clickThrough: true, forwardMoves: true })
    // This point lies over the text field and also on the window's button, so either of them could
    // take the click.
    const at = { x: bounds.x + 20, y: bounds.y + 20 }
    await mac.call('click', at)
    await mac.call('typeText', { text: 'Hi!' })
    expect(await mac.call('run', { script: 'document.activeElement.value' })).toContain('Hi!')
    const counts = () => mac.call('runInFrame', { id, script: '[clicks, hovers]' })
    // No click but one hover: the click went to Notes, while the pointer's movement reached the
    // page.
    await soon(counts).toEqual([0, 1])

    // A window that takes clicks but no keyboard leaves the typing where it was.
    await mac.call('changeFrame', { id, state: { clickThrough: false, focusable: false } })
    await mac.call('click', at)
    await mac.call('typeText', { text: ' Ho!' })
    // The click now counts in the page. The hovers stay at 1 because the pointer never left the
    // button.
    expect(await counts()).toEqual([1, 1])
    expect(await mac.call('run', { script: 'document.activeElement.value' })).toContain('Hi! Ho!')
    await mac.call('closeFrame', { id })
  })

  it('stacks windows by level, then by last use, and reports the focus', async () => {
    // The first two windows lie exactly on top of each other, so only their order decides which
    // gets a click. The third floats over their left edge, 20 pixels wide.
    const area = { x: 400, y: 300, width: 200, height: 100 }
    const white = { transparent: false, titleBar: true }
    const focusNews = () => heard.findLast(([method]) => method === 'frameFocused')?.[1]
    const pressed = (id: number) => mac.call('runInFrame', { id, script: 'clicks' })
    const first = await open({ ...white, bounds: { ...area, height: 300 }, onTop: null })
    const second = await open({ ...white, bounds: { ...area, height: 300 }, onTop: null })
    const above = await open({ bounds: { ...area, y: 334, width: 20 } })
    // Over the buttons of the first two windows, and right of the floating one, which ends at x
    // 420.
    const at = { x: 450, y: 350 }
    await mac.call('click', at)
    expect([await pressed(first), await pressed(second)]).toEqual([0, 1])
    await soon(focusNews).toEqual({ id: second, focused: true })
    await mac.call('focusFrame', { id: first })
    await soon(focusNews).toEqual({ id: first, focused: true })
    // Chromium may do this by itself.
    await mac.call('run', { script: 'window.focus()' })
    // Waits until the keyboard focus is back in the first window after the Mac's page has taken
    // it, before the next clicks.
    await soon(() => mac.call('runInFrame', { id: first, script: 'document.hasFocus()' })).toBe(true)
    await mac.call('click', at)
    await mac.call('click', { x: 405, y: 350 })
    // The first window was brought forward, so it took the second click at the same point while
    // the second window stays at 1. The click at x 405 went to the floating one, although that was
    // never focused by a call.
    expect([await pressed(first), await pressed(second), await pressed(above)]).toEqual([1, 1, 1])
    for (const id of [first, second, above]) await mac.call('closeFrame', { id })
  })

  it('leaves protected windows out of captures, for which Jarn needs permission', async () => {
    const size = { width: 720, height: 450 }
    const shown = await open({ bounds: { x: 100, y: 100, width: 100, height: 40 } })
    const hidden = await open({ bounds: { x: 300, y: 100, width: 100, height: 40 }, protected: true })
    // Both windows must be on the screen first. Otherwise the missing green in the capture could
    // just mean that the second one hadn't been drawn.
    for (const x of [104, 304]) await soon(screenColorAt(x, 104)).toEqual(green)
    await mac.call('setPermission', { permission: 'screen', word: 'denied' })
    expect(await mac.call('captureScreen', size)).toEqual([])
    await mac.call('setPermission', { permission: 'screen', word: 'granted' })
    const { image } = (await mac.call('captureScreen', size))[0]!
    expect(await sharp(Buffer.from(image, 'base64')).metadata()).toMatchObject(size)
    // The points assume a capture at half the screen's size: 55, 55 stands for 110, 110 on the
    // first button, and 155, 55 for 310, 110 on the protected one.
    expect(await colorAt(image, 55, 55)).toEqual(green)
    expect(await colorAt(image, 155, 55)).not.toEqual(green)

    // A hidden page has a picture too, and stays hidden.
    await mac.call('changeFrame', { id: shown, state: { visible: false } })
    const own = await mac.call('captureFrame', { id: shown })
    expect(await sharp(Buffer.from(own, 'base64')).metadata()).toMatchObject({ width: 100, height: 40 })
    expect(await colorAt(own, 2, 2)).toEqual(green)
    await soon(screenColorAt(104, 104)).not.toEqual(green)
    for (const id of [shown, hidden]) await mac.call('closeFrame', { id })
  })

  it('asks before a page goes elsewhere, and opens no windows for it', async () => {
    const id = await open()
    const run = (script: string) => mac.call('runInFrame', { id, script })
    // Emptied because the next expectation compares the whole log, not just one entry.
    heard = []
    refused = '/no'
    await run(`void (location.href = '/no')`)
    await soon(() => heard).toEqual([
      ['frameNavigates', { id, address: address(id, '/no'), kind: 'navigation' }],
    ])
    // The refused navigation must leave the old page in place.
    expect(await run('location.pathname')).toBe('/')
    refused = '/end'
    // The first address is allowed and answers with a redirect to "/end". That second step is
    // asked about separately, and refusing it makes the whole load fail.
    await expect(mac.call('loadFrame', { id, address: address(id, '/moved') })).rejects.toThrow(
      'could not be loaded',
    )
    expect(heard).toContainEqual(['frameNavigates', { id, address: address(id, '/end'), kind: 'redirect' }])
    expect(await run(`String(window.open('/popup'))`)).toBe('null')
    await soon(() => heard).toContainEqual([
      'frameRefused',
      { id, what: 'window', address: address(id, '/popup') },
    ])
    await run(
      `document.body.append(document.createElement('webview')); document.querySelector('webview').setAttribute('src', '/guest')`,
    )
    // The guest's address is reported as the page wrote it, without the host, unlike that of the
    // window above.
    await soon(() => heard).toContainEqual(['frameRefused', { id, what: 'guest', address: '/guest' }])
    // The handler is shared, so a refusal left in place would also affect the tests that follow.
    refused = ''
    await mac.call('closeFrame', { id })
  })

  it('gives the microphone only to Jarn’s own pages', async () => {
    const id = await open()
    // The same page without a bridge stands for one that isn't Jarn's.
    const outside = await open({}, '/', null)
    // Turns both outcomes into a string, so that a refusal comes back as a value and not as a
    // failed call. Browsers treat localhost names as secure, which getUserMedia requires.
    const script = `navigator.mediaDevices.getUserMedia({ audio: true }).then(() => 'heard', (error) => error.name)`
    expect(await mac.call('runInFrame', { id, script })).toBe('heard')
    expect(await mac.call('runInFrame', { id: outside, script })).toBe('NotAllowedError')
    for (const each of [id, outside]) await mac.call('closeFrame', { id: each })
  })

  it('confines a crash to its frame, which a reload revives', async () => {
    const other = await open()
    const id = await open({}, '/crash.html')
    // The page is chosen by its file name, so the other window, which shows "/", isn't meant.
    mac.tell('crashPage', { page: 'crash.html' })
    await soon(() => heard).toContainEqual(['frameGone', { id, details: { reason: 'crashed', exitCode: 0 } }])
    expect(await mac.call('runInFrame', { id: other, script: 'clicks' })).toBe(0)
    // The crashed window must not leave a white area on the desktop.
    expect(await colorAt(await mac.call('picture'), 350, 250)).not.toEqual([255, 255, 255])
    await mac.call('reloadFrame', { id })
    // The reload starts a new document, so the value also proves that the bridge ran again.
    await soon(() => mac.call('runInFrame', { id, script: 'bridged' })).toBe('loading')
    for (const each of [id, other]) await mac.call('closeFrame', { id: each })
  })

  it('reports what the person does with a window and with the Mac', async () => {
    const bounds = { x: 500, y: 200, width: 200, height: 150 }
    const id = await open({ onTop: null, titleBar: true, transparent: false, bounds })
    heard = []
    const before = Date.now()
    // Starts 15 pixels below the window's top edge, in its title bar. The drag goes 40 right and
    // 20 down, so the corner moves from 500, 200 to 540, 220.
    await mac.call('drag', { from: { x: 600, y: 215 }, to: { x: 640, y: 235 } })
    await soon(() => heard).toContainEqual(['frameMoved', { id, bounds: { ...bounds, x: 540, y: 220 } }])
    // The title bar's close button, measured from the corner of the window after its move.
    await mac.call('click', { x: 540 + 19, y: 220 + 17 })
    await soon(() => heard).toContainEqual(['frameClosed', { id }])
    await mac.call('setPower', { event: 'suspend' })
    await mac.call('setPower', { event: 'resume' })
    await soon(() => heard).toContainEqual(['power', { event: 'resume' }])
    // Merges the contents of all messages in order, so the latest value of each field wins. The
    // pointer must end where the last click was: 540 + 19 and 220 + 17.
    const state: Partial<MacState> = Object.assign({}, ...heard.map(([, what]) => what))
    expect(state.pointer).toEqual({ x: 559, y: 237 })
    expect(state.lastInputAt).toBeGreaterThanOrEqual(before)
    await mac.call('closeFrame', { id })
  })

  it('outlives a Jarn and takes its windows away', async () => {
    // Counts Jarn's windows in the Mac's own page. The start at 0 relies on the earlier tests
    // having closed theirs.
    const frames = () => mac.call('run', { script: `document.querySelectorAll('[data-app=Jarn]').length` })
    expect(await frames()).toBe(0)
    const socket = await reach()
    const other = connectPeer<object, MacCalls>(socket, {})
    await other.call('createFrame', { id: 1, bridge: null, state: windowState })
    expect(await frames()).toBe(1)
    // Ends the connection without closing the window first, as a Jarn that dies would.
    socket.destroy()
    await soon(frames).toBe(0)
  })

  it('disconnects a peer that sends malformed data, and continues', async () => {
    const socket = await reach()
    socket.write('nonsense\n')
    // A paused socket with unread data never reaches its end, so without resume() the close might
    // not be seen.
    await once(socket.resume(), 'close')
    expect(await mac.call('run', { script: '1 + 1' })).toBe(2)
  })

  it('withholds from Chromium the keys and the menu that would close the screen', async () => {
    const id = await open()
    // The handlers note whether the event had already been cancelled when it reached them.
    const script = `window.kept = []
      onkeydown = oncontextmenu = (event) => void kept.push(event.defaultPrevented)`
    // The trailing 0 gives the script a plain number as its result instead of a function.
    await mac.call('runInFrame', { id, script: `${script}; 0` })
    await mac.call('click', { x: 300, y: 250, button: 'right' })
    await mac.call('focusFrame', { id })
    for (const keys of ['f5', 'ctrl+r', 'ctrl+w', 'ctrl+a', 'r']) await mac.call('pressKeys', { keys })
    // In order: the right click, F5, Ctrl+R and Ctrl+W are cancelled, while Ctrl+A and a plain R
    // are left to the page.
    expect(await mac.call('runInFrame', { id, script: 'kept' })).toEqual([
      true,
      true,
      true,
      true,
      false,
      false,
    ])
    await mac.call('closeFrame', { id })
  })

  it('gives Jarn its shortcuts wherever the keyboard is', async () => {
    expect(await mac.call('registerShortcut', { keys: 'Alt+Space' })).toBe(true)
    // The keys are taken by the first registration, so the second must fail.
    expect(await mac.call('registerShortcut', { keys: 'Alt+Space' })).toBe(false)
    const id = await open()
    for (const focus of [
      () => mac.call('focusFrame', { id }),
      () => mac.call('openApp', { name: 'Notes' }),
    ]) {
      // Without this, the press from the first round would satisfy the second.
      heard = []
      await focus()
      await mac.call('pressKeys', { keys: 'alt+space' })
      await soon(() => heard).toContainEqual(['shortcutPressed', { keys: 'Alt+Space' }])
    }
  })

  // The order of the two ways matters: the first kills the shared world without any clean-up, and
  // the second starts anew in the folder that it left.
  it.each(['SIGKILL', 'shutDown'])('leaves nothing running behind (%s)', async (way) => {
    if (way === 'shutDown') {
      // The killed world's stale socket must not block a new start.
      world = start()
      mac = connectPeer<object, MacCalls & PersonCalls>(await reach(), {})
      await mac.call('join', { pid: 0 })
    }
    // Proves that leftovers() does find the world's processes, so that the empty list below means
    // something.
    expect(leftovers().length).toBeGreaterThan(2)
    // Listens before the end is triggered, so that the event can't be missed.
    const ended = once(world, 'exit')
    if (way === 'shutDown') await mac.call('shutDown')
    else world.kill('SIGKILL')
    expect(await ended).toEqual(way === 'shutDown' ? [0, null] : [null, 'SIGKILL'])
    await soon(leftovers).toEqual([])
  })

  it.each([
    [
      'crashes',
      () => {
        // Each line begins with the pid, where parseInt stops. All renderers of the run are
        // chosen, and with them the one that draws the screen.
        const pids = leftovers().flatMap((line) =>
          line.includes('--type=renderer') ? `${Number.parseInt(line, 10)}` : [],
        )
        // Unlike `process.kill`, this skips a process that has ended by itself.
        spawnSync('kill', ['-KILL', ...pids])
      },
    ],
    ['is reloaded', () => mac.tell('run', { script: 'location.reload()' })],
  ])('exits with one clear message when the screen’s own page %s', async (_, lose) => {
    world = start()
    const said = world.stderr!.setEncoding('utf8').toArray()
    mac = connectPeer<object, MacCalls & PersonCalls>(await reach(), {})
    // The answer shows that the Mac is up. start.ts watches for a lost screen only from then on.
    await mac.call('join', { pid: 0 })
    lose()
    expect(await once(world, 'exit')).toEqual([1, null])
    // The dot matches no line break, so the pattern allows exactly one line.
    expect((await said).join('')).toMatch(/^The screen of the practice Mac has crashed or was left: .*\n$/)
    await soon(leftovers).toEqual([])
  })

  it('ends with the process that started it, however that one ends', async () => {
    // With -e there is no script path, so process.argv[1] is already the first argument, the
    // folder.
    const script = `import { startPractice } from ${JSON.stringify(import.meta.resolve('./person.ts'))}
      startPractice({ folder: process.argv[1], jarn: 'sleep 600', headless: true, servicePort: 0 })`
    world = spawn(process.execPath, ['--input-type=module', '-e', script, folder], { stdio: 'ignore' })
    // The answer comes only from a complete world, so the kill below doesn't hit a half-started
    // one.
    await connectPeer<object, PersonCalls>(await reach(), {}).call('run', { script: '1' })
    // This kills the parent, not start.ts, which must notice by itself that its parent has gone.
    world.kill('SIGKILL')
    await soon(leftovers).toEqual([])
  })
})
