/*
 * Drives the page in one frame, turning the application's calls into calls to the Mac or messages
 * to the page's bridge, and the Mac's reports into page events. A load picks a host, has the Mac
 * load the served URL and then waits for the bridge, which arrives separately through the page
 * server and is matched by secret and origin. `connection`, `bridged` and `loaded` describe the
 * current document, and `leaveDocument` resets them when it ends.
 */
import type { ApplicationEvents } from '../application.ts'
import type { NavigationKind, Page, PageEvents } from '../pages.ts'
import { createEvents, type Events } from './events.ts'
import type { Mac } from './mac.ts'
import type { MessageHub } from './messages.ts'
import { type PageAddresses, pickHost } from './page-addresses.ts'
import type { PageConnection, PageServer } from './page-server.ts'
import type { PageStorage } from './page-storage.ts'
import type { Answers } from './peer.ts'
import type { AnswersPages } from './permissions.ts'
import type { HostCalls } from './protocol.ts'

export interface PageDeps {
  mac: Mac
  server: PageServer
  storage: PageStorage
  addresses: PageAddresses
  messages: MessageHub
  permissions: AnswersPages
  events: Events<ApplicationEvents>
}

type FrameCalls = Pick<
  Answers<HostCalls>,
  'frameNavigates' | 'frameNavigated' | 'frameLoaded' | 'frameConsole' | 'frameGone' | 'frameRefused'
>

/** The page in one frame of the practice Mac: the application's `Page`, plus the controls for its window. */
export interface FramePage {
  readonly page: Page
  /** The host name that serves it; undefined before the first load. */
  host(): string | undefined
  /**
   * Rejects if the window is destroyed, the address cannot be served, the Mac reports a failure or
   * the bridge stays away too long. Taken hosts are avoided even if one is this frame's own: with
   * `island` taken, an island page gets `island-2`.
   */
  load(address: string, takenHosts: readonly string[]): Promise<void>
  /** Handlers for the Mac's calls about this frame. */
  readonly calls: FrameCalls
  destroy(): void
}

const BRIDGE_TIMEOUT_MS = 10_000

/** Adds the engine's name of the error, which is part of the Mac's message. */
function withCode(error: unknown): Error {
  const failure = error instanceof Error ? error : new Error(String(error))
  // A message with `net::ERR_FAILED` in it gives the code `ERR_FAILED`. Without such a name,
  // `code` becomes undefined.
  return Object.assign(failure, { code: /\bERR_\w+/.exec(failure.message)?.[0] })
}

interface FrameIdentity {
  id: number
  name?: string
  /** Null for a page without a bridge. */
  secret: string | null
}

export function createFramePage({ id, name, secret }: FrameIdentity, deps: PageDeps): FramePage {
  const { mac, server, storage, addresses, messages, permissions } = deps
  const events = createEvents<PageEvents>()
  let host: string | undefined
  let origin: string | undefined
  let address = ''
  let destroyed = false
  let audioMuted = false
  let loaded = false
  let connection: PageConnection | undefined
  let bridged = Promise.withResolvers<void>()
  let allow: (address: string, kind: NavigationKind) => boolean = () => true
  const refusedListeners: ((what: 'window' | 'guest', address: string) => void)[] = []

  // Replies on the connection that asked, not on the current one: each document counts its ids
  // from the start, so a new document could mistake an old answer for its own.
  async function answer(to: PageConnection, id: unknown, work: () => Promise<unknown>) {
    try {
      to.send(['answer', id, await work()])
    } catch (error) {
      to.send(['failure', id, error instanceof Error ? error.message : String(error)])
    }
  }

  function connected(next: PageConnection) {
    connection?.close()
    connection = next
    bridged.resolve()
    return {
      take([kind, ...rest]: unknown[]) {
        // Drops what still arrives from a document that has been left, for example after `reload`.
        if (connection !== next) return
        if (kind === 'tell') {
          const [channel, args] = rest as [string, unknown[]]
          messages.tell(page, channel, args)
        } else if (kind === 'call') {
          const [call, channel, args] = rest as [number, string, unknown[]]
          void answer(next, call, () => messages.call(page, channel, args))
        } else if (kind === 'permission') {
          const [call, permission] = rest as [number, string]
          void answer(next, call, () => permissions.ask(page, permission))
        } else storage.take(next, [kind, ...rest])
      },
      closed() {
        storage.forget(next)
        // An old connection may end after its successor took over, and must not reset the new
        // document's state.
        if (connection === next) leaveDocument()
      },
    }
  }
  // The origin is a function because each load can change it. Before the first load it is
  // undefined, which matches no connection.
  if (secret) server.expect(secret, { origin: () => origin, connected })

  function leaveDocument() {
    loaded = false
    // Without a connection, `bridged` is still pending and a load may be waiting for it. Replacing
    // it here would strand that load until its timeout.
    if (!connection) return
    connection.close()
    connection = undefined
    bridged = Promise.withResolvers()
  }

  /** Waits for the bridge, because a load listener may send the page messages at once. */
  async function whenBridged() {
    if (!secret || connection) return
    let timer: NodeJS.Timeout | undefined
    const late = new Promise<never>((_resolve, reject) => {
      const text = `${address} has loaded, but its bridge did not start`
      timer = setTimeout(() => reject(new Error(text)), BRIDGE_TIMEOUT_MS)
    })
    await Promise.race([bridged.promise, late]).finally(() => clearTimeout(timer))
  }

  const page: Page = {
    id,
    name,
    address: () => address,
    isDestroyed: () => destroyed,
    canReceive: () => (secret ? connection !== undefined : loaded),
    // Without a connection the message is dropped, not queued.
    send: (channel, ...args) => connection?.send(['tell', channel, args]),
    run: (script) => mac.call('runInFrame', { id, script }),
    capture: async () => Buffer.from(await mac.call('captureFrame', { id }), 'base64'),
    async paint() {
      await page.run('new Promise((resolve) => requestAnimationFrame(() => resolve(null)))')
    },
    reload() {
      // Comes first, so that the page cannot receive, and the old document is no longer heard,
      // while the Mac reloads.
      leaveDocument()
      mac.tell('reloadFrame', { id })
    },
    setAudioMuted(muted) {
      audioMuted = muted
      mac.tell('muteFrame', { id, muted })
    },
    isAudioMuted: () => audioMuted,
    dragFile: (path, { png }) => mac.tell('dragFile', { path, image: Buffer.from(png).toString('base64') }),
    // Chromium's own tools show the practice screen with all its frames.
    toggleDeveloperTools() {},
    on: events.on,
    judgeNavigation(judge) {
      allow = judge
    },
    onRefused: (listener) => void refusedListeners.push(listener),
  }

  return {
    page,
    host: () => host,
    async load(wanted, takenHosts) {
      if (destroyed) throw new Error('the window has gone')
      const next = pickHost(wanted, takenHosts)
      const served = addresses.served(wanted, next)
      const [document, place] = wanted.split('#')
      // From `island.html#a`, loading `island.html#b` only moves within the document, so its
      // bridge stays. Loading `island.html` without a fragment counts as a new document.
      const stays = place !== undefined && document === address.split('#')[0]
      if (!stays) leaveDocument()
      // These are set before the Mac is called, because the bridge connects during the load and
      // the server compares its origin with this one.
      host = next
      origin = new URL(served).origin
      address = wanted
      await mac.call('loadFrame', { id, address: served }).catch((error) => {
        throw withCode(error)
      })
      await whenBridged()
    },
    calls: {
      frameNavigates: (move) => allow(addresses.reported(move.address), move.kind),
      frameNavigated(frame) {
        const [before, next] = [address, addresses.reported(frame.address)]
        address = next
        // Moving from `#a` to `#b` is reported, while a reload at the same address is not. Nor is
        // a move by `load` if it has already stored that address.
        const within = next !== before && next.split('#')[0] === before.split('#')[0]
        if (within) events.emit('moved-within', next)
      },
      async frameLoaded() {
        // A missing bridge only warns here, so `loaded` still goes out; the waiting `load` is what
        // rejects.
        await whenBridged().catch((error) => console.warn(error.message))
        loaded = true
        events.emit('loaded')
      },
      frameConsole: ({ message }) =>
        events.emit('console', { ...message, source: addresses.reported(message.source) }),
      frameGone({ details }) {
        leaveDocument()
        events.emit('process-gone', details)
        deps.events.emit('page-process-gone', page, details)
      },
      frameRefused({ what, address }) {
        for (const listener of refusedListeners) listener(what, address)
      },
    },
    destroy() {
      // Forgotten first, so that no late bridge can connect to a destroyed window.
      if (secret) server.forget(secret)
      leaveDocument()
      // Releases a load that is still waiting, since no bridge will come any more.
      bridged.resolve()
      // Set before the event, so that its listeners already find the page destroyed.
      destroyed = true
      events.emit('destroyed')
    },
  }
}
