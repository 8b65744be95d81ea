import { createMessages } from '../../platform/chromium/messages.ts'
import type { PageEndpoint } from '../../platform/page-endpoint.ts'
import type { Page } from '../../platform/pages.ts'
import type { PageName } from './own-pages.ts'

interface LinkedPage {
  /** The main process's view of the page. Only `send`, `isDestroyed` and `canReceive` work. */
  page: Page
  /** The page's own end. */
  endpoint: PageEndpoint
  /** The objects that the bridge exposed to the page. */
  exposed: Record<string, unknown>
}

/** An in-memory message endpoint with connected pages. All values that pass are cloned. */
export function createMessageLink() {
  const { endpoint: messages, call, tell } = createMessages()
  let pages = 0

  function connectPage(name: PageName = 'character', bootArguments: readonly string[] = []): LinkedPage {
    const heard = new Map<string, Set<(...args: unknown[]) => void>>()
    const exposed: Record<string, unknown> = {}
    pages += 1
    const page = {
      id: pages,
      name,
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
