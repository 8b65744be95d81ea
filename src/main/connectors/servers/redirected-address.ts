import { discard } from '../../backend/call-frame.ts'

const TIMEOUT_MS = 10_000
/** Only these keep the request as it is. */
const REDIRECTS = [307, 308]

/** The address to which a server sends requests for `url`, such as "/mcp/" for "/mcp". Another origin's is not taken. */
export async function redirectedAddress(send: typeof fetch, url: string): Promise<string> {
  const response = await send(url, {
    method: 'POST',
    redirect: 'manual',
    signal: AbortSignal.timeout(TIMEOUT_MS),
    headers: { 'Content-Type': 'application/json', Accept: 'application/json, text/event-stream' },
    body: JSON.stringify({ jsonrpc: '2.0', id: 0, method: 'ping' }),
  }).catch(() => undefined)
  if (!response) return url
  discard(response)
  const location = REDIRECTS.includes(response.status) && response.headers.get('location')
  const target = location ? URL.parse(location, url) : null
  // A server behind a proxy may believe that it is asked without encryption.
  if (target && url.startsWith('https:')) target.protocol = 'https:'
  return target?.origin === new URL(url).origin ? target.href : url
}
