import { vi } from 'vitest'
import type { TokenSource } from '../../../src/main/connectors/contract/token-store.ts'
import type { PlayedVendor } from './vendor.ts'

type Answer = () => Response | Promise<Response>

/** Reaches a played vendor without a server. `next` answers the following request in its place. */
export function vendorForTests({ hosts }: PlayedVendor) {
  const calls: { method: string; url: string; headers: Headers; body: unknown }[] = []
  const next: Answer[] = []
  const send = async (input: string | URL | Request, init?: RequestInit) => {
    const request = new Request(input, init)
    const text = await request.clone().text()
    const { method, url, headers } = request
    calls.push({
      method,
      url: decodeURIComponent(url),
      headers,
      body: headers.get('content-type') === 'application/json' ? JSON.parse(text) : text,
    })
    const answer = next.shift()
    if (answer) return answer()
    const address = new URL(url)
    return hosts[address.host]!(request, address)
  }
  const tokens = {
    current: vi.fn(async () => 'first'),
    onUnauthorized: vi.fn(async (_rejected: string) => 'second'),
  } satisfies TokenSource
  return { send: send as typeof fetch, calls, next, tokens }
}

/** What a request rejects with when it runs out of time. */
export const timeout = () => {
  throw new DOMException('The operation was aborted due to timeout', 'TimeoutError')
}
