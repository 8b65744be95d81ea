const PROBE_TIMEOUT_MS = 10_000
const PROTOCOL_VERSION = '2025-11-25'

/** Opens an MCP server, to learn how it signs its callers in or whether a key works. */
export function mcpProbe(send: typeof fetch, endpoint: string, key?: string): Promise<Response> {
  return send(endpoint, {
    method: 'POST',
    redirect: 'error',
    signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
    headers: {
      'Content-Type': 'application/json',
      Accept: 'application/json, text/event-stream',
      ...(key && { Authorization: `Bearer ${key}` }),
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
}
