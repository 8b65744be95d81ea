/*
 * Wraps Electron's web contents in the application's `Page` and remembers which page belongs to
 * which contents. `createPage` refuses new windows and guest views from the start and registers
 * the page, so that `pageOf` can find it for the sender of a message or a permission request.
 * Events are subscribed to on demand through one table.
 */
import type { Event, WebContents } from 'electron'
import type { NavigationKind, Page, PageEvents } from '../pages.ts'
import { nativeOf } from './images.ts'
import { listen, type Subscriptions } from './listen.ts'
import { whileAlive } from './while-alive.ts'

/**
 * The keys are held weakly, so an entry doesn't keep its contents in memory.
 */
const pages = new WeakMap<WebContents, Page>()

/** Returns undefined for contents outside Jarn's windows, such as the developer tools. */
export function pageOf(contents: WebContents): Page | undefined {
  return pages.get(contents)
}

export function createPage(contents: WebContents, name?: string): Page {
  // These listeners are only told of a refusal. It stands even when there are none.
  const refusedListeners: ((what: 'window' | 'guest', address: string) => void)[] = []
  const refuse = (what: 'window' | 'guest', address: string) => {
    for (const listener of refusedListeners) listener(what, address)
  }
  contents.setWindowOpenHandler(({ url }) => {
    refuse('window', url)
    return { action: 'deny' }
  })
  contents.on('will-attach-webview', (event, _preferences, { src }) => {
    event.preventDefault()
    refuse('guest', src ?? '')
  })

  const events: Subscriptions<PageEvents> = {
    loaded: (listener) => listen(contents, 'did-finish-load', () => listener()),
    'moved-within': (listener) =>
      listen(contents, 'did-navigate-in-page', (_event, address, isMainFrame) => {
        // Moves inside a subframe are dropped, as they don't change the page's own address.
        if (isMainFrame) listener(address)
      }),
    console: (listener) =>
      listen(contents, 'console-message', ({ level, message, lineNumber, sourceId }) =>
        listener({ level, message, line: lineNumber, source: sourceId }),
      ),
    'process-gone': (listener) =>
      listen(contents, 'render-process-gone', (_event, { reason, exitCode }) =>
        listener({ reason, exitCode }),
      ),
    destroyed: (listener) => listen(contents, 'destroyed', () => listener()),
  }

  const alive = whileAlive(contents)
  let lastAddress = ''
  const page: Page = {
    id: contents.id,
    name,
    address() {
      // Destroyed contents can't be asked any more. The answer is then what the latest earlier
      // call saw, which may be older than the page's last move.
      if (!contents.isDestroyed()) lastAddress = contents.getURL()
      return lastAddress
    },
    isDestroyed: () => contents.isDestroyed(),
    canReceive() {
      try {
        if (contents.isDestroyed() || contents.isCrashed()) return false
        // Despite its type, the frame is null while one document replaces another.
        const frame: typeof contents.mainFrame | null = contents.mainFrame
        return frame !== null && !frame.isDestroyed() && !frame.detached
      } catch {
        // A check that throws counts as a no, so callers need no handler of their own.
        return false
      }
    },
    send: alive((channel, ...args) => contents.send(channel, ...args)),
    run: async (script) => contents.executeJavaScript(script),
    async capture() {
      const image = await contents.capturePage(undefined, { stayHidden: true })
      return image.toPNG()
    },
    // The image is dropped: the capture is made for the drawing that it causes.
    async paint() {
      await contents.capturePage(undefined, { stayHidden: true })
    },
    reload: alive(() => contents.reload()),
    setAudioMuted: alive((muted) => contents.setAudioMuted(muted)),
    isAudioMuted: () => !contents.isDestroyed() && contents.isAudioMuted(),
    dragFile: alive((file, image) => contents.startDrag({ file, icon: nativeOf(image) })),
    toggleDeveloperTools: alive(() => contents.toggleDevTools()),
    on: (event, listener) => events[event](listener),
    judgeNavigation(allow) {
      // Both events share this rule, each with its own kind. Subframes are not judged. Calling
      // `judgeNavigation` again adds a judge and replaces none, so one refusal is enough to stop a
      // move.
      const judge = (kind: NavigationKind) => (move: Event<{ url: string; isMainFrame: boolean }>) => {
        if (move.isMainFrame && !allow(move.url, kind)) move.preventDefault()
      }
      contents.on('will-navigate', judge('navigation'))
      contents.on('will-redirect', judge('redirect'))
    },
    onRefused: (listener) => void refusedListeners.push(listener),
  }
  pages.set(contents, page)
  return page
}
