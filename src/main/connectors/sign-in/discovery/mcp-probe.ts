import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { discard } from '../../../backend/call-frame.ts'

const PROBE_TIMEOUT_MS = 10_000
const END_TIMEOUT_MS = 2000
const PROTOCOL_VERSION = '2025-11-25'

const isClientError = ({ status }: Response) =>
  status >= 400 && status < 500 && status !== 401 && status !== 403 && status !== 429

/** Servers of the newest revision refuse the request that opens a session, and say so in the form of the protocol. */
const isProtocolError = async (response: Response): Promise<boolean> =>
  asObject(parseJson(await response.clone().text()))?.jsonrpc === '2.0'

/** Opens an MCP server, to learn how it signs its callers in or whether a key works. */
export async function mcpProbe(send: typeof fetch, endpoint: string, key?: string): Promise<Response> {
  const authorization = key && { Authorization: `Bearer ${key}` }
  const response = await send(endpoint, {
    method: 'POST',
    redirect: 'error',
    signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
    headers: {
      'Content-Type': 'application/json',
      Accept: 'application/json, text/event-stream',
      ...authorization,
    },
    body: JSON.stringify({
      jsonrpc: '2.0',
      id: 0,
      method: 'initialize',
      params: {
        protocolVersion: PROTOCOL_VERSION,
        capabilities: {},
        clientInfo: { name: 'Jarn', version: '1' },
      },
    }),
  })

  const session = response.headers.get('mcp-session-id')
  if (session) {
    discard(response)
    // Some servers have only one session, and would refuse the next.
    await send(endpoint, {
      method: 'DELETE',
      redirect: 'error',
      signal: AbortSignal.timeout(END_TIMEOUT_MS),
      headers: { 'Mcp-Session-Id': session, 'Mcp-Protocol-Version': PROTOCOL_VERSION, ...authorization },
    }).then(discard, () => {})
  }
  if (!isClientError(response)) return response
  if (await isProtocolError(response)) return new Response(null, { status: 200 })

  // The oldest servers take no request at the address at which their events are read.
  const events = await send(endpoint, {
    redirect: 'error',
    signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
    headers: { Accept: 'text/event-stream', ...authorization },
  }).catch(() => undefined)
  const isEvents = events?.headers.get('content-type')?.startsWith('text/event-stream')
  if (events && ((events.ok && isEvents) || events.status === 401)) {
    discard(response)
    return events
  }
  if (events) discard(events)
  return response
}
