import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { FAILED_HTML } from './completion-pages.ts'

interface LoopbackOptions {
  /** Closes the listener. */
  signal: AbortSignal
  /** The page that the browser shows after `accept` has accepted the callback. */
  page: string
  accept(answer: URLSearchParams): boolean
  /** Called for a request that could not be served. */
  onFailure?(error: unknown): void
  /** 0 picks a free port. */
  port?: number
}

/** Listens on loopback for a sign-in's callback. Returns the redirect address. */
export async function listenLoopback({
  signal,
  page,
  accept,
  onFailure,
  port = 0,
}: LoopbackOptions): Promise<string> {
  const server = createServer((request, response) => {
    // A connection that is kept open would keep the listener open too.
    response.setHeader('connection', 'close')
    try {
      const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1')
      if (pathname !== '/callback') {
        response.writeHead(404).end()
        return
      }
      const body = accept(searchParams) ? page : FAILED_HTML
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(body)
    } catch (error) {
      response.writeHead(500).end()
      onFailure?.(error)
    }
  })
  server.unref()
  server.listen({ host: '127.0.0.1', port, signal })
  await once(server, 'listening', { signal })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/callback`
}
