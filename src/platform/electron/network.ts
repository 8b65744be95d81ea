import { net, session } from 'electron'
import type { Network } from '../network.ts'

type Change = Parameters<Network['changeRequestHeaders']>[1]

export function createNetwork(): Network {
  const changes: { prefix: string; change: Change }[] = []
  return {
    isOnline: () => net.isOnline(),
    changeRequestHeaders(prefix, change) {
      changes.push({ prefix, change })
      // A session has one such listener, so each call puts up a new one that knows all prefixes.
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
