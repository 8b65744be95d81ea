import { expect, it, vi } from 'vitest'
import { connectorRoutes } from './connectors.ts'

it.each([
  ['/connectors', 'no json', 200, { ok: true, views: [] }],
  ['/connector-tools', 'no json', 400, { ok: false, error: 'bad json' }],
  ['/connector-tools', '{}', 400, { ok: false, error: 'service required' }],
  ['/connector-tools', '{"service":"linear"}', 200, { ok: false, error: 'not_connected' }],
  ['/connector-read', '{"service":"linear"}', 503, { ok: false, error: 'not ready' }],
])('answers %s with the body %s', async (path, body, status, reply) => {
  const routes = connectorRoutes({
    list: async () => ({ ok: true, views: [] }),
    tools: async () => ({ ok: false, error: 'not_connected' }),
    read: vi.fn().mockRejectedValue(new Error('not ready')),
  })
  const answer = await routes[`POST ${path}`]!(body)
  expect({ status: 200, ...answer }).toEqual({ status, body: reply })
})
