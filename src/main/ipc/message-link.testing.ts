import { createMessages } from '../../platform/chromium/messages.ts'
import type { PageEndpoint } from '../../platform/page-endpoint.ts'
import type { Page } from '../../platform/pages.ts'

interface LinkedPage {
  /** The page as the main process has it: `send`, `isDestroyed` and `canReceive` work. */
  page: Page
  /** The page's own end. */
  endpoint: PageEndpoint
  /** The objects that the bridge gave the page. */
  exposed: Record<string, unknown>
}

/** For tests: the main process's messages and pages joined to them in memory, copying all that passes. */
export function createMessageLink() {
  const { endpoint: messages, call, tell } = createMessages()
  let pages = 0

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
      invoke: async (channel, ...args) => structuredClone(await call(page, channel, structuredClone(args))),
      send: (channel, ...args) => tell(page, channel, structuredClone(args)),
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
