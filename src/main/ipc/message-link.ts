import type { MessageEndpoint, MessageHandler, MessageListener } from '../../platform/messages.ts'
import type { PageEndpoint } from '../../platform/page-endpoint.ts'
import type { Page } from '../../platform/pages.ts'

export interface LinkedPage {
  /** The page as the main process has it: `send`, `isDestroyed` and `canReceive` work. */
  page: Page
  /** The page's own end. */
  endpoint: PageEndpoint
  /** The objects that the bridge gave the page. */
  exposed: Record<string, unknown>
}

/** For tests: the main process's messages and pages joined to them in memory, copying all that passes. */
export function createMessageLink() {
  const handlers = new Map<string, MessageHandler>()
  const listeners = new Map<string, MessageListener[]>()
  let pages = 0

  const messages: MessageEndpoint = {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`A second handler for '${channel}'`)
      handlers.set(channel, handler)
    },
    removeHandler: (channel) => void handlers.delete(channel),
    on: (channel, listener) => void listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
  }

  function connectPage(bootArguments: readonly string[] = []): LinkedPage {
    const heard = new Map<string, Set<(...args: unknown[]) => void>>()
    const exposed: Record<string, unknown> = {}
    pages += 1
    const page = {
      id: pages,
      isDestroyed: () => false,
      canReceive: () => true,
      send(channel: string, ...args: unknown[]) {
        const copy = structuredClone(args)
        for (const listener of heard.get(channel) ?? []) listener(...copy)
      },
    } as Page
    const endpoint: PageEndpoint = {
      bootArguments,
      systemName: 'darwin',
      async invoke(channel, ...args) {
        const handler = handlers.get(channel)
        if (!handler) throw new Error(`No handler for '${channel}'`)
        return structuredClone(await handler({ sender: page }, ...structuredClone(args)))
      },
      send(channel, ...args) {
        for (const listener of listeners.get(channel) ?? [])
          listener({ sender: page }, ...structuredClone(args))
      },
      on(channel, listener) {
        const set = heard.get(channel) ?? new Set()
        heard.set(channel, set.add(listener))
        return () => set.delete(listener)
      },
      expose(name, api) {
        exposed[name] = api
      },
      fixZoom() {},
    }
    return { page, endpoint, exposed }
  }

  return { messages, connectPage }
}
