import { lookup } from 'node:dns/promises'
import { net, session } from 'electron'
import { connectTo } from '../connect.ts'
import type { Network } from '../network.ts'

type Change = Parameters<Network['changeRequestHeaders']>[1]

/** Chromium's network stack follows the system's proxy settings; Node's does not. */
function createFetch(): typeof fetch {
  const nodeFetch = globalThis.fetch
  return async (input, init) => {
    const request = input instanceof Request ? input : undefined
    const address = request?.url ?? String(input)
    // Electron's fetch cannot return a redirect response, and unlike Node's it reads "file:" addresses.
    if ((init?.redirect ?? request?.redirect) === 'manual' || !/^https?:/i.test(address))
      return nodeFetch(input, init)
    try {
      // A session of its own keeps the pages' cache and header rules out of these requests.
      const own = session.fromPartition('main-process', { cache: false })
      // Otherwise it would keep cookies, and send those of one account with the requests of the next.
      return await own.fetch(request ?? address, { credentials: 'omit', ...init })
    } catch (cause) {
      ;(init?.signal ?? request?.signal)?.throwIfAborted()
      // Callers recognise a network failure by Node's form of it.
      throw new TypeError('fetch failed', { cause })
    }
  }
}

export function createNetwork(): Network {
  const changes: { prefix: string; change: Change }[] = []
  return {
    fetch: createFetch(),
    lookup: async (host) =>
      (await lookup(host, { all: true, order: 'verbatim' })).map(({ address }) => address),
    connect: connectTo,
    isOnline: () => net.isOnline(),
    changeRequestHeaders(prefix, change) {
      changes.push({ prefix, change })
      // A session has only one such listener, so each call installs a new one for all prefixes.
      const urls = changes.map(({ prefix }) => `${new URL(prefix).origin}/*`)
      session.defaultSession.webRequest.onBeforeSendHeaders({ urls }, ({ url, requestHeaders }, proceed) => {
        const fitting = changes.filter(({ prefix }) => url.startsWith(prefix))
        proceed({
          requestHeaders: fitting.reduce((headers, { change }) => change(headers), requestHeaders),
        })
      })
    },
    async clearCaches() {
      await session.defaultSession.clearCache()
      await session.defaultSession.clearCodeCaches({ urls: [] })
    },
  }
}
