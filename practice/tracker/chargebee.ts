/*
 * Imitates a service that offers two read-only lists over MCP. A request is logged first, then
 * checked for its path and key, and only then passed to the shared endpoint. The calls, requests
 * and state are returned so that the caller can look at them.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createMcpEndpoint, type ServiceTool, sendJson } from './mcp-endpoint.ts'

const PATH = '/data_lookup_agent'
const KEY = 'test_ai_harbour1234'

const INVOICES = [
  { id: 'inv_7', customer: 'Mara Lind', total: 4200, currency_code: 'EUR', status: 'payment_due' },
  { id: 'inv_6', customer: 'Ben Okoro', total: 1900, currency_code: 'EUR', status: 'paid' },
]
const SUBSCRIPTIONS = [{ id: 'sub_3', customer: 'Ben Okoro', plan: 'Harbour club', status: 'active' }]

/**
 * Without a limit the whole list is returned; a limit of 1 gives only the first row, so the order
 * of the rows matters.
 */
const listing = (name: string, description: string, rows: object[]): ServiceTool => ({
  name,
  description,
  annotations: { readOnlyHint: true },
  inputSchema: { type: 'object', properties: { limit: { type: 'number' } } },
  run: ({ limit = rows.length }) => ({ list: rows.slice(0, Number(limit)) }),
})

/** Chargebee's server for one site, which takes a key and gives each client a session. */
export function createChargebee() {
  // The endpoint and the caller hold the same object.
  const state = { next: 'answer' as const }
  const tools = [
    listing('list_invoices', 'Lists invoices, newest first.', INVOICES),
    listing('list_subscriptions', 'Lists subscriptions.', SUBSCRIPTIONS),
  ]
  const { calls, handle } = createMcpEndpoint({ state, listTools: () => tools, hasSessions: true })
  const requests: string[] = []
  return {
    calls,
    requests,
    state,
    handle(request: IncomingMessage, response: ServerResponse): void {
      // The query is cut off, so it affects neither the check nor the log.
      const path = request.url?.split('?')[0]
      // Logged before the checks, so refused requests appear too.
      requests.push(`${request.method} ${request.headers.host}${path}`)
      if (path !== PATH) sendJson(response, 404, { message: 'Not found' })
      else if (request.headers.authorization !== `Bearer ${KEY}`)
        sendJson(response, 401, { message: 'Sorry, authentication failed. Invalid api key' })
      else handle(request, response).catch((error) => sendJson(response, 500, { message: String(error) }))
    },
  }
}
