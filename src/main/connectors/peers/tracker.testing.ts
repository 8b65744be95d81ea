import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createTracker } from '../../../../practice/tracker/tracker.ts'

const HOST = 'mcp.tracker.test'
const AUTH_HOST = 'auth.tracker.test'

/** Starts the practice tracker for one test file, under https names that only its own `fetch` knows. */
export async function startTracker(options: { issueCount?: number; tokenTtlSeconds?: number } = {}) {
  const tracker = createTracker({ host: HOST, authHost: AUTH_HOST, ...options })
  const server = createServer(tracker.handle)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo

  /** Reaches the tracker under its https names, and every other address as usual. */
  const trackerFetch: typeof fetch = async (input, init) => {
    const request = new Request(input, init)
    const url = new URL(request.url)
    if (url.host !== HOST && url.host !== AUTH_HOST) return fetch(request)
    const headers = new Headers(request.headers)
    headers.set('x-forwarded-host', url.host)
    headers.set('x-forwarded-proto', 'https')
    const body = request.body && (await request.arrayBuffer())
    const { method, redirect, signal } = request
    return fetch(`http://127.0.0.1:${port}${url.pathname}${url.search}`, {
      method,
      headers,
      body,
      redirect,
      signal,
    })
  }

  return {
    ...tracker,
    fetch: trackerFetch,
    /** Takes the place of the browser: signs in, agrees, and follows the redirect back to this computer. */
    async openBrowser(address: string): Promise<void> {
      const cookies = new Map<string, string>()
      let next: string | null = address
      for (let hops = 0; next; hops++) {
        if (hops > 20) throw new Error(`The sign-in redirects without end: ${next}.`)
        const cookie = [...cookies].map(([name, value]) => `${name}=${value}`).join('; ')
        const reply: Response = await trackerFetch(next, { headers: { cookie }, redirect: 'manual' })
        for (const line of reply.headers.getSetCookie()) {
          const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
          cookies.set(name, value)
        }
        const location = reply.headers.get('location')
        next = location && new URL(location, next).href
        if (!next && !reply.ok)
          throw new Error(`The sign-in page answered ${reply.status}: ${await reply.text()}`)
      }
    },
    close(): void {
      server.closeAllConnections()
      server.close()
    },
  }
}
