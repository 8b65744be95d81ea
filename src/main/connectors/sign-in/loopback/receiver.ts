import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { type Outcome, outcomeOf, outcomePage } from './outcome-page.ts'

const MAX_ENDED = 20

/** A sign-in that waits for the browser to come back. */
export interface Waiter {
  state?: string
  /** The query of the first redirect. */
  received?: URLSearchParams
  deliver?(query: URLSearchParams): void
}

/** Receives the redirects of all sign-ins that use one port, and tells them apart by their state. */
export class Receiver {
  readonly port: number
  readonly waiting = new Set<Waiter>()
  /** The last sign-ins that ended here, oldest first. A late redirect still gets their page. */
  readonly #ended: { state?: string | undefined; outcome: Outcome }[] = []
  readonly #server: Server
  #closed?: Promise<unknown>

  private constructor(server: Server) {
    this.#server = server
    this.port = (server.address() as AddressInfo).port
    server.on('request', (request, response) => this.#answer(request, response))
  }

  /** 0 takes any free port. */
  static async listen(port: number): Promise<Receiver> {
    const server = createServer()
    server.listen(port, '127.0.0.1')
    await once(server, 'listening')
    return new Receiver(server)
  }

  /** Removes a waiter, and calls back once the receiver has had none for a while. */
  remove(waiter: Waiter, { lingerMs, onIdle }: { lingerMs: number; onIdle(): void }): void {
    if (!this.waiting.delete(waiter)) return
    const { received } = waiter
    const state = waiter.state ?? received?.get('state') ?? undefined
    this.#ended.push({ state, outcome: outcomeOf(received) })
    if (this.#ended.length > MAX_ENDED) this.#ended.shift()
    if (this.waiting.size === 0) unrefTimer(setTimeout(() => this.waiting.size === 0 && onIdle(), lingerMs))
  }

  end(): Promise<unknown> {
    this.#closed ??= new Promise((resolve) => {
      this.#server.close(resolve)
      this.#server.closeAllConnections()
    })
    return this.#closed
  }

  #waiterFor(state: string | null): Waiter | undefined {
    const waiting = [...this.waiting]
    const named = state === null ? undefined : waiting.find((waiter) => waiter.state === state)
    if (named || (state !== null && this.#ended.some((sign) => sign.state === state))) return named
    return waiting.find((waiter) => waiter.state === undefined)
  }

  #answer({ method, url = '/' }: IncomingMessage, response: ServerResponse): void {
    const address = URL.parse(url, 'http://127.0.0.1')
    if (method !== 'GET' || address?.pathname !== '/callback') {
      response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not found')
      return
    }
    const { searchParams: query } = address
    const state = query.get('state')
    const waiter = this.#waiterFor(state)
    const isFirst = waiter !== undefined && !waiter.received
    if (isFirst) waiter.received = query
    const outcome = waiter
      ? outcomeOf(waiter.received)
      : (this.#ended.find((each) => state !== null && each.state === state)?.outcome ?? 'expired')
    const headers = {
      'Content-Type': 'text/html; charset=utf-8',
      'Cache-Control': 'no-store',
      'Referrer-Policy': 'no-referrer',
    }
    // The browser may also leave before it has the whole page.
    response.once('close', () => {
      if (isFirst) waiter.deliver?.(query)
    })
    response.writeHead(200, headers).end(outcomePage(outcome))
  }
}
