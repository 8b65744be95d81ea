import type { Peer } from '../../../src/platform/chromium/peer.ts'
import type { HostCalls } from '../../../src/platform/chromium/protocol.ts'
import type { DevTools } from './devtools.ts'
import type { Frame } from './frame.ts'

export interface RequestsDeps {
  devtools: DevTools
  /** Returns the Jarn frame whose top document this is. */
  frameOf(chromiumId: string): Frame | undefined
  /** Returns the Jarn frame that a session belongs to. */
  frameAt(session: string | undefined): Frame | undefined
}

export interface Requests {
  /** Pauses a session's requests until they are checked. */
  watch(session: string): void
  leave(session: string): void
  /** Lets the host change the headers of requests to these addresses. */
  watchHeaders(host: Peer<HostCalls>, prefix: string): void
  forget(host: Peer<HostCalls>): void
}

interface Paused {
  requestId: string
  frameId: string
  resourceType: string
  redirectedRequestId?: string
  request: { url: string; headers: Record<string, string> }
}

/** Asks Jarn before its frames move to another document, and for the headers of the requests that it watches. */
export function watchRequests({ devtools, frameOf, frameAt }: RequestsDeps): Requests {
  const sessions = new Set<string>()
  const prefixes = new Map<Peer<HostCalls>, string[]>()

  function enable(session: string) {
    const watched = [...prefixes.values()].flat()
    const patterns = [
      { resourceType: 'Document' },
      // These characters are wildcards in a pattern unless they are escaped.
      ...watched.map((prefix) => ({ urlPattern: `${prefix.replace(/[\\*?]/g, '\\$&')}*` })),
    ]
    devtools.tell('Fetch.enable', { patterns }, session)
  }

  async function mayPass({ frameId, resourceType, redirectedRequestId, request }: Paused): Promise<boolean> {
    const frame = resourceType === 'Document' ? frameOf(frameId) : undefined
    if (!frame) return true
    const sent = frame.sent
    frame.sent = false
    if (redirectedRequestId === undefined && sent) return true
    const kind = redirectedRequestId === undefined ? 'navigation' : 'redirect'
    return frame.host.call('frameNavigates', { id: frame.id, address: request.url, kind })
  }

  async function headersFor({ frameId, request }: Paused, session?: string) {
    const host = (frameOf(frameId) ?? frameAt(session))?.host
    if (!host || !prefixes.get(host)?.some((prefix) => request.url.startsWith(prefix))) return undefined
    const headers = await host.call('requestHeaders', { address: request.url, headers: request.headers })
    return Object.entries(headers).map(([name, value]) => ({ name, value }))
  }

  devtools.on('Fetch.requestPaused', async (paused: Paused, session) => {
    if (!sessions.has(session ?? '')) return
    const { requestId } = paused
    try {
      if (await mayPass(paused)) {
        const headers = await headersFor(paused, session)
        await devtools.send('Fetch.continueRequest', { requestId, headers }, session)
        return
      }
    } catch {
      // Jarn or the document has gone, so the request is denied.
    }
    devtools.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' }, session)
  })

  return {
    watch(session) {
      sessions.add(session)
      enable(session)
    },
    leave: (session) => void sessions.delete(session),
    watchHeaders(host, prefix) {
      prefixes.set(host, [...(prefixes.get(host) ?? []), prefix])
      for (const session of sessions) enable(session)
    },
    forget: (host) => void prefixes.delete(host),
  }
}
