/*
 * Imitates a payment service whose data can be listed, read and changed through a single generic
 * tool. A call arrives through the service made by `createMcpService` and ends in `request`, which
 * picks a list by the service's name and then acts by the method. The same `rows` object is
 * returned to the caller, who therefore sees what the tool calls changed.
 */
import { asObject, type JsonObject } from '../../src/shared/util/json.ts'
import type { FailureState, ServiceTool } from './mcp-endpoint.ts'
import { createMcpService, type McpServiceOptions } from './mcp-service.ts'

const text = { type: 'string' }

/** Square's server, whose one tool reads or writes by its `method`. */
export function createSquare(options: McpServiceOptions) {
  const state: FailureState = { next: 'answer' }
  const rows: Record<string, JsonObject[]> = {
    payments: [1250, 4200, 800].map((amount, index) => ({
      id: `pay_${index + 1}`,
      status: 'COMPLETED',
      amount_money: { amount, currency: 'USD' },
      created_at: new Date(Date.now() - (index + 1) * 60_000).toISOString(),
    })),
    customers: [{ id: 'cus_1', given_name: 'Ben' }],
  }

  function request({ service, method, request: given }: JsonObject): unknown {
    const kind = String(service)
    const list = rows[kind]
    const fields = asObject(given) ?? {}
    const found = list?.find(({ id }) => id === fields.id)
    if (!list) return { errors: [{ detail: `There is no service "${kind}".` }] }
    if (method === 'list') return { [kind]: list }
    if (method === 'create') {
      // The id comes after the spread, so it replaces one that the caller gave. The first customer
      // created here becomes `customers_2`.
      const row = { ...fields, id: `${kind}_${list.length + 1}` }
      list.push(row)
      return row
    }
    // Listing and creating have returned by now, as they need no existing row. The methods below
    // do.
    if (!found) return { errors: [{ detail: 'Not found.' }] }
    if (method === 'get') return found
    // Changes the stored row itself, so later reads see the new fields.
    if (method === 'update') return Object.assign(found, fields)
    if (method === 'delete') return list.splice(list.indexOf(found), 1)[0]
    return { errors: [{ detail: `There is no method "${method}".` }] }
  }

  // Only the first tool is marked as reading, so the read-only path leaves out `make_api_request`
  // altogether, even for its `list` and `get`.
  const tools: ServiceTool[] = [
    {
      name: 'get_service_info',
      description: 'Lists the methods of a service.',
      inputSchema: { type: 'object', properties: { service: text }, required: ['service'] },
      annotations: { readOnlyHint: true },
      run: ({ service }) => ({ service, methods: ['list', 'get', 'create', 'update', 'delete'] }),
    },
    {
      name: 'make_api_request',
      description: 'Calls a method of a service, such as payments or customers.',
      inputSchema: {
        type: 'object',
        properties: { service: text, method: text, request: { type: 'object' } },
        required: ['service', 'method'],
      },
      run: request,
    },
  ]
  return { ...createMcpService(options, state, () => tools), rows }
}
