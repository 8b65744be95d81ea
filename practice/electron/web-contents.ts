import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import type { BrowserContext, Page, Route } from 'playwright'
import type { FakeImages } from './images.ts'
import { type IpcMain, pageSide } from './ipc.ts'
import type { Strict } from './strict.ts'

interface Preferences {
  preload?: string
  additionalArguments?: string[]
}

export interface FakeContents {
  /** What the application sees. */
  contents: EventEmitter
  emit: EventEmitter['emit']
  page: Promise<Page>
  load(address: string): Promise<void>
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

export type ProtocolHandler = (request: Request) => Response | Promise<Response>

const LEVELS: Record<string, string> = { warning: 'warning', error: 'error', debug: 'debug' }

/** Draws the application's pages in Chromium, which knows a registered scheme by an https address. */
export function createContentsFactory(
  context: BrowserContext,
  deps: { strict: Strict; ipcMain: IpcMain; images: FakeImages; system: string },
) {
  const { strict, ipcMain, images, system } = deps
  const handlers = new Map<string, ProtocolHandler>()
  const byPage = new Map<Page, { face: EventEmitter; judge(address: string): boolean }>()
  let lastId = 0

  function drawn(address: string): string {
    const { protocol, host, pathname, search, hash } = new URL(address)
    const scheme = protocol.slice(0, -1)
    return handlers.has(scheme) ? `https://${host}.${scheme}.test${pathname}${search}${hash}` : address
  }
  function named(address: string): string {
    const [start, host, scheme] = /^https:\/\/([\w-]+)\.([\w-]+)\.test(?=\/)/.exec(address) ?? []
    return start && handlers.has(scheme!) ? `${scheme}://${host}${address.slice(start.length)}` : address
  }

  async function answer(route: Route): Promise<void> {
    const request = route.request()
    const address = named(request.url())
    const frame = request.isNavigationRequest() ? request.frame() : null
    const isPage = frame !== null && frame.parentFrame() === null
    if (isPage && !byPage.get(frame.page())?.judge(address)) return route.abort('aborted')
    const handler = handlers.get(new URL(address).protocol.slice(0, -1))
    if (!handler) return route.continue()
    const response = await handler(new Request(address))
    await route.fulfill({
      status: response.status,
      headers: Object.fromEntries(response.headers),
      body: Buffer.from(await response.arrayBuffer()),
    })
  }

  const ready = Promise.all([
    context.route('**/*', (route) => answer(route).catch(() => {})),
    context.exposeBinding(
      'electronIpc',
      ({ page, frame }, kind: string, channel: string, args: unknown[]) => {
        const sender = byPage.get(page)?.face
        const event = { sender, senderFrame: { parent: frame.parentFrame() && {} } }
        return ipcMain.take(kind, channel, event, args)
      },
    ),
  ])

  function create({ preload, additionalArguments = [] }: Preferences): FakeContents {
    const contents = new EventEmitter()
    let address = ''
    let destroyed = false
    let crashed = false
    let muted = false
    let loading = false
    let isNewDocument = false
    let openWindow: (details: { url: string }) => unknown = () => {}
    const mainFrame = { detached: false, isDestroyed: () => destroyed, parent: null }

    const page = ready.then(async () => {
      const opened = await context.newPage()
      byPage.set(opened, { face, judge })
      if (preload)
        await opened.addInitScript(pageSide(readFileSync(preload, 'utf8'), system, additionalArguments))
      opened.on('load', () => contents.emit('did-finish-load'))
      opened.on('domcontentloaded', () => contents.emit('dom-ready'))
      opened.on('popup', (popup) => {
        openWindow({ url: popup.url() })
        void popup.close()
      })
      opened.on('crash', () => {
        crashed = true
        contents.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 5 })
      })
      opened.on('console', (message) => {
        const { url = '', lineNumber = 0 } = message.location()
        const level = LEVELS[message.type()] ?? 'info'
        contents.emit('console-message', {
          ...{ level, message: message.text(), lineNumber, sourceId: named(url) },
        })
      })
      opened.on('framenavigated', (frame) => {
        if (frame.parentFrame()) return
        address = named(frame.url())
        if (!isNewDocument) contents.emit('did-navigate-in-page', {}, address, true)
        isNewDocument = false
      })
      return opened
    })
    page.catch(() => {})

    function judge(to: string): boolean {
      isNewDocument = true
      if (loading) return true
      const event = cancellable({ url: to, isMainFrame: true })
      contents.emit('will-navigate', event)
      if (event.defaultPrevented) isNewDocument = false
      return !event.defaultPrevented
    }

    async function capturePage() {
      return images.fromPng(await (await page).screenshot())
    }

    const face = strict.object(
      'WebContents',
      Object.assign(contents, {
        id: ++lastId,
        mainFrame,
        isDestroyed: () => destroyed,
        isCrashed: () => crashed,
        getURL: () => address,
        getOSProcessId: () => process.pid,
        setWindowOpenHandler(handler: typeof openWindow) {
          openWindow = handler
        },
        send(channel: string, ...args: unknown[]) {
          const hear = ([to, values]: [string, unknown[]]) =>
            (globalThis as unknown as { electronHear?(to: string, values: unknown[]): void }).electronHear?.(
              to,
              values,
            )
          void page
            .then((opened) => opened.evaluate(hear, [channel, args] as [string, unknown[]]))
            .catch(() => {})
        },
        executeJavaScript: async (script: string) => (await page).evaluate(script),
        capturePage,
        reload: () => void page.then((opened) => opened.reload()).catch(() => {}),
        setAudioMuted(on: boolean) {
          muted = on
        },
        isAudioMuted: () => muted,
        setBackgroundThrottling() {},
        startDrag() {},
        toggleDevTools() {},
      }),
      (member) => {
        if (destroyed && member !== 'isDestroyed') throw new TypeError('Object has been destroyed')
      },
    )

    return {
      contents: face,
      emit: contents.emit.bind(contents),
      page,
      destroy() {
        destroyed = true
        contents.emit('destroyed')
        void page.then((opened) => opened.close()).catch(() => {})
      },
      async load(to) {
        const opened = await page
        loading = true
        try {
          await opened.goto(drawn(to))
        } catch (error) {
          const code = /ERR_\w+/.exec(String(error))?.[0] ?? 'ERR_FAILED'
          throw Object.assign(new Error(`${code} loading '${to}'`), { code })
        } finally {
          loading = false
        }
      },
    }
  }

  return {
    create,
    handle: (scheme: string, handler: ProtocolHandler) => void handlers.set(scheme, handler),
    /** The page of a window by its file name. */
    pageOf: (file: string) =>
      [...byPage.keys()].findLast((page) => !page.isClosed() && new URL(page.url()).pathname === `/${file}`),
  }
}
