/*
 * Plays Electron's `WebContents` on top of Playwright: each contents object that `create` makes
 * drives one Chromium page at a time in a shared browser context. The requests of the pages run
 * through one route handler, which asks a page's owner about main-frame navigations and lets the
 * session's handlers answer registered schemes. Calls from a page arrive over the `electronHost`
 * binding and reach `ipcMain`, the session or the window opener through the same owner, while
 * messages to the page go out by `evaluate`. The `owners` map joins these paths, so a page has to
 * be entered there before its first navigation.
 */
import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import type { BrowserContext, CDPSession, Frame, Page, Route } from 'playwright'
import type { Rectangle } from '../../src/platform/screen.ts'
import type { FakeImages } from './images.ts'
import type { IpcMain } from './ipc.ts'
import { HOST_SCRIPT, type PageCalls, preloadScript } from './page-scripts.ts'
import type { FakeSession } from './session.ts'
import type { Strict } from './strict.ts'

type Size = Pick<Rectangle, 'width' | 'height'>

interface Preferences {
  preload?: string
  additionalArguments?: string[]
  /** The name of its session, if it has one of its own. */
  partition?: string
  /** Whether the page lies in a transparent window. */
  transparent?: boolean
  /** Whether the page gets the focus together with its window. Otherwise it has to ask for it once. */
  followsWindow?: boolean
}

export interface FakeContents {
  /** What the application sees. */
  contents: EventEmitter
  load(address: string): Promise<void>
  /** Tells the page that its window gained or lost the focus. */
  setWindowFocused(on: boolean): void
  setSize(size: Size): void
  capture(): Promise<Buffer>
  destroy(): void
}

/** An event that can be cancelled. */
export const cancellable = (fields: object = {}) => {
  const event = {
    ...fields,
    defaultPrevented: false,
    preventDefault() {
      event.defaultPrevented = true
    },
  }
  return event
}

/**
 * What a page's requests and calls look up. It belongs to the contents, not to the page, so a page
 * opened after a crash takes over the same owner.
 */
interface Owner {
  session: ReturnType<FakeSession['of']>
  /** Returns whether the page may go there. */
  judge(kind: 'will-navigate' | 'will-redirect', address: string): boolean
  take<Kind extends keyof PageCalls>(kind: Kind, args: PageCalls[Kind], frame: Frame): unknown
}

interface ContentsDeps {
  strict: Strict
  app: EventEmitter
  ipcMain: IpcMain
  session: FakeSession
  images: FakeImages
  system: string
  /** The page that lies in front of all others and has the browser's own focus. */
  front: Page
  /** Begins a stream of the screen, and returns a function that takes its next frame as a PNG. */
  streamScreen(id: string): () => Promise<Buffer>
}

/** Lets the replies to a page's calls overtake the messages to it, as can happen in Electron. */
const MESSAGE_DELAY_MS = 20
/**
 * Maps Playwright's console types to Electron's levels. Types that aren't listed, such as `log`,
 * become `info` where this table is read.
 */
const LEVELS: Record<string, string> = { warning: 'warning', error: 'error', debug: 'debug' }

/** Draws the application's pages in Chromium, which knows a registered scheme by an https address. */
export async function createContentsFactory(context: BrowserContext, deps: ContentsDeps) {
  const { strict, app, ipcMain, session, images, system, front, streamScreen } = deps
  // A page enters in `open` and leaves when it crashes. Closed pages stay, which is why `pageOf`
  // has to skip them, and the insertion order lets it prefer the newest.
  const owners = new Map<Page, Owner>()
  let lastId = 0

  // With a handled scheme `app`, the host `main` and path `/a?b` become the https host
  // `main.app.test` with the same path, query and hash. An address of another scheme stays as it
  // is.
  function drawn(address: string): string {
    const { protocol, host, pathname, search, hash } = new URL(address)
    const scheme = protocol.slice(0, -1)
    return session.isHandled(scheme) ? `https://${host}.${scheme}.test${pathname}${search}${hash}` : address
  }
  // The reverse of `drawn`, so that the application sees only its own scheme. The host must be a
  // single label without dots. The lookahead leaves the slash out of `start`, so the rest of the
  // address keeps its leading slash.
  function named(address: string): string {
    const [start, host, scheme] = /^https:\/\/([\w-]+)\.([\w-]+)\.test(?=\/)/.exec(address) ?? []
    return start && session.isHandled(scheme!) ? `${scheme}://${host}${address.slice(start.length)}` : address
  }

  async function answer(route: Route): Promise<void> {
    const request = route.request()
    const address = named(request.url())
    const frame = request.isNavigationRequest() ? request.frame() : null
    const isPage = frame !== null && frame.parentFrame() === null
    const owner = isPage ? owners.get(frame.page()) : undefined
    // A main-frame navigation needs the consent of its owner. A page without an owner can't get
    // one, so its navigation is aborted too.
    if (isPage && !owner?.judge('will-navigate', address)) return route.abort('aborted')
    // Requests inside a frame use the session of the page around them, and pages without an owner
    // use the default session.
    const { handlerOf, headersFor } = owners.get(request.frame().page())?.session ?? session.of()
    const handler = handlerOf(new URL(address).protocol.slice(0, -1))
    if (handler) {
      const response = await handler(new Request(address))
      return route.fulfill({
        status: response.status,
        headers: Object.fromEntries(response.headers),
        body: Buffer.from(await response.arrayBuffer()),
      })
    }
    const headers = await headersFor(address, request.headers())
    if (!owner) return route.continue({ headers })
    // Only main-frame navigations get here. With no redirects followed, the first answer comes
    // back with its `location`, so the owner can judge the target before the browser goes there.
    const response = await route.fetch({ headers, maxRedirects: 0 })
    const { location } = response.headers()
    // The header may be relative, so it is resolved against the address that was asked for.
    if (location && !owner.judge('will-redirect', new URL(location, address).href))
      return route.abort('aborted')
    return route.fulfill({ response })
  }

  // These are installed before the factory can create a page, so they hold from a page's first
  // document on. A failed answer, for example for a page that has closed meanwhile, must not
  // become an unhandled rejection.
  await Promise.all([
    context.addInitScript(HOST_SCRIPT),
    context.route('**/*', (route) => answer(route).catch(() => {})),
    context.exposeBinding('electronHost', ({ page, frame }, kind: keyof PageCalls, ...args: unknown[]) =>
      owners.get(page)?.take(kind, args as never, frame),
    ),
  ])

  function create(preferences: Preferences): FakeContents {
    const { preload, additionalArguments = [], transparent = false } = preferences
    let hasFocusInWindow = preferences.followsWindow ?? true
    let isWindowFocused = false
    const contents = new EventEmitter()
    let size: Size = { width: 800, height: 600 }
    let address = ''
    let destroyed = false
    let crashed = false
    let muted = false
    let focused = false
    /** The loads that the application itself has started. */
    let loads = 0
    // `judge` sets this for a navigation that may go ahead, and `framenavigated` clears it. It
    // tells a new document from a change within the page, since Playwright reports both by the
    // same event.
    let isNewDocument = false
    let openWindow: (details: { url: string }) => unknown = () => {}
    let devtools: CDPSession

    const ownSession = session.of(preferences.partition)
    let nextFrame: (() => Promise<Buffer>) | undefined

    const owner: Owner = {
      session: ownSession,
      judge(kind, to) {
        isNewDocument = true
        // A load by the application itself isn't announced by `will-navigate`, but its redirects
        // still are.
        if (kind === 'will-navigate' && loads > 0) return true
        const event = cancellable({ url: to, isMainFrame: true })
        contents.emit(kind, event)
        // No new document follows a prevented navigation. Left on, the flag would swallow the next
        // in-page navigation.
        if (event.defaultPrevented) isNewDocument = false
        return !event.defaultPrevented
      },
      take(kind, args, frame) {
        // The parent is null for the main frame and an empty object for a nested one, so a
        // listener can tell only whether there is a parent.
        const event = { sender: face, senderFrame: { parent: frame.parentFrame() && {} } }
        const calls: { [Kind in keyof PageCalls]: (...args: PageCalls[Kind]) => unknown } = {
          invoke: (channel, values) => ipcMain.invoke(channel, event, values),
          send: (channel, values) => ipcMain.send(channel, event, values),
          open: (url) => void openWindow({ url }),
          permission: (name, details) => ownSession.ask(face, name, details),
          async screen(id) {
            // The first call begins the stream and later ones take further frames from it,
            // whatever id they pass.
            nextFrame ??= streamScreen(id)
            return (await nextFrame()).toString('base64')
          },
          crash: () => void devtools.send('Page.crash').catch(() => {}),
        }
        return calls[kind](...args)
      },
    }

    async function open(): Promise<Page> {
      const opened = await context.newPage()
      // This has to precede any `goto`, because `answer` aborts main-frame navigations of unknown
      // pages.
      owners.set(opened, owner)
      devtools = await context.newCDPSession(opened)
      // The page takes over the present size and focus, which may have changed before it was
      // opened. `load` waits for all of this, so the preload script is in place before the first
      // document.
      await Promise.all([
        preload &&
          opened.addInitScript(preloadScript(readFileSync(preload, 'utf8'), system, additionalArguments)),
        opened.setViewportSize(size),
        devtools.send('Emulation.setFocusEmulationEnabled', { enabled: focused }),
        front.bringToFront(),
      ])
      opened.on('load', () => contents.emit('did-finish-load'))
      opened.on('domcontentloaded', () => contents.emit('dom-ready'))
      opened.on('crash', () => {
        crashed = true
        // Without its entry, late calls from the dead page find no owner. The `crashed` flag makes
        // the next `load` open another page.
        owners.delete(opened)
        const details = { reason: 'crashed', exitCode: 5 }
        contents.emit('render-process-gone', {}, details)
        app.emit('render-process-gone', {}, face, details)
      })
      opened.on('console', (message) => {
        const { url = '', lineNumber = 0 } = message.location()
        log(LEVELS[message.type()] ?? 'info', message.text(), lineNumber, named(url))
      })
      opened.on('pageerror', (error) => log('error', `Uncaught ${error}`))
      opened.on('framenavigated', (frame) => {
        if (frame.parentFrame()) return
        address = named(frame.url())
        if (!isNewDocument) contents.emit('did-navigate-in-page', {}, address, true)
        isNewDocument = false
      })
      return opened
    }

    function log(level: string, message: string, lineNumber = 0, sourceId = address): void {
      contents.emit('console-message', { level, message, lineNumber, sourceId })
    }

    let page = open()
    // Keeps a failed opening from being an unhandled rejection. Those who await `page` still get
    // the error.
    page.catch(() => {})
    /** Does nothing once the page has gone. */
    const onPage = (work: (opened: Page) => unknown) => void page.then(work).catch(() => {})

    async function navigate(to: string, go: (opened: Page) => Promise<unknown>): Promise<void> {
      // This is a counter and not a flag, because loads can overlap: the first to end must not
      // make the other look like the page's own navigation.
      loads += 1
      try {
        await go(await page)
      } catch (error) {
        // A message with `net::ERR_ABORTED` gives the code `ERR_ABORTED`, and one without such a
        // code, such as a timeout, gives `ERR_FAILED`.
        const code = /ERR_\w+/.exec(String(error))?.[0] ?? 'ERR_FAILED'
        throw Object.assign(new Error(`${code} loading '${to}'`), { code })
      } finally {
        loads -= 1
      }
    }

    async function load(to: string): Promise<void> {
      if (crashed) page = open()
      crashed = false
      await navigate(to, (opened) => opened.goto(drawn(to)))
    }

    // A crashed page can't reload, so its last address is loaded into a new one.
    const reload = () => (crashed ? load(address) : navigate(address, (opened) => opened.reload()))

    function updateFocus(): void {
      // The page has the focus only while its window has it and the page itself may. With
      // `followsWindow` false, a focused window isn't enough until `focus` has been called once;
      // from then on the page follows its window.
      const next = isWindowFocused && hasFocusInWindow
      if (next === focused) return
      focused = next
      contents.emit(focused ? 'focus' : 'blur')
      // `next` is kept for each change, so changes made before the page has opened are replayed in
      // their order and end in the latest state.
      onPage(() => devtools.send('Emulation.setFocusEmulationEnabled', { enabled: next }))
    }

    const capture = async () => (await page).screenshot({ omitBackground: transparent })

    const face = strict.object(
      'WebContents',
      Object.assign(contents, {
        id: ++lastId,
        mainFrame: { detached: false, isDestroyed: () => destroyed, parent: null },
        isDestroyed: () => destroyed,
        isCrashed: () => crashed,
        getURL: () => address,
        getOSProcessId: () => process.pid,
        setWindowOpenHandler(handler: typeof openWindow) {
          openWindow = handler
        },
        send(channel: string, ...args: unknown[]) {
          // Runs in the page, so it can use nothing from this scope but its argument. The message
          // is dropped where `electronHear` isn't defined.
          const hear = ([to, values]: [string, unknown[]]) =>
            (globalThis as unknown as { electronHear?(to: string, values: unknown[]): void }).electronHear?.(
              to,
              values,
            )
          // Copied at once, so that changes the caller makes during the delay don't reach the
          // page, and a value that can't be cloned throws at the call.
          const values = structuredClone(args)
          const deliver = (opened: Page) => opened.evaluate(hear, [channel, values] as [string, unknown[]])
          setTimeout(() => onPage(deliver), MESSAGE_DELAY_MS)
        },
        executeJavaScript: async (script: string) => (await page).evaluate(script),
        capturePage: async () => images.fromPng(await capture()),
        reload: () => void reload().catch(() => {}),
        focus() {
          hasFocusInWindow = true
          updateFocus()
        },
        setAudioMuted(on: boolean) {
          muted = on
        },
        isAudioMuted: () => muted,
        setBackgroundThrottling() {},
        startDrag() {},
        toggleDevTools() {},
      }),
      (member) => {
        // After `destroy` only `isDestroyed` still answers.
        if (destroyed && member !== 'isDestroyed') throw new TypeError('Object has been destroyed')
      },
    )

    return {
      contents: face,
      load,
      capture,
      setWindowFocused(on) {
        isWindowFocused = on
        updateFocus()
      },
      setSize(next) {
        // A viewport needs at least one pixel each way, so 0 by 300 becomes 1 by 300. The size is
        // also kept for a page opened after a crash.
        size = { width: Math.max(next.width, 1), height: Math.max(next.height, 1) }
        onPage((opened) => opened.setViewportSize(size))
      },
      destroy() {
        // Set before the event, so that its listeners already find the contents destroyed.
        destroyed = true
        contents.emit('destroyed')
        onPage((opened) => opened.close())
      },
    }
  }

  return {
    create,
    /** The page of a window by its file name. */
    pageOf: (file: string) =>
      [...owners.keys()].findLast((page) => !page.isClosed() && new URL(page.url()).pathname === `/${file}`),
  }
}
