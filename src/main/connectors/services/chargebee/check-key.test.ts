import { expect, it } from 'vitest'
import { chargebeeAddress, checkChargebeeKey } from './check-key.ts'

it.each([
  ['harbour', 'https://harbour.mcp.chargebee.com/data_lookup_agent'],
  [' https://Harbour-test.chargebee.com/ ', 'https://harbour-test.mcp.chargebee.com/data_lookup_agent'],
  ['harbour.mcp.eu.chargebee.com', 'https://harbour.mcp.eu.chargebee.com/data_lookup_agent'],
  ['https://harbour.mcp.chargebee.com/own_agent', 'https://harbour.mcp.chargebee.com/own_agent'],
  ['app.chargebee.com', undefined],
  ['harbour.evil.com', undefined],
  ['harbour/../x', undefined],
  ['', undefined],
])('finds the server of the site "%s" at %s', (typed, address) => {
  expect(chargebeeAddress(typed)).toBe(address)
})

it.each([
  ['harbour', 'live_ai_1', 200, '', undefined],
  ['har bour', 'live_ai_1', 200, '', 'before .chargebee.com'],
  ['harbour', 'live ai', 200, '', 'That key did not work.'],
  ['harbour', 'live_ai_1', 401, '', 'That key did not work.'],
  ['harbour', 'live_ai_1', 404, '', 'did not find that site'],
  ['harbour', 'live_ai_1', 400, 'MCP is not enabled', 'An admin turns it on'],
  ['harbour', 'live_ai_1', 500, '', 'answered 500'],
])(
  'checks the site %j and the key %j, which the server answers with %i %s',
  async (site, key, status, text, problem) => {
    const send: typeof fetch = async () => new Response(text, { status })
    const checked = checkChargebeeKey({ site, key }, { fetch: send })
    if (problem) await expect(checked).rejects.toThrow(problem)
    else
      expect(await checked).toEqual({
        secret: key,
        endpoint: 'https://harbour.mcp.chargebee.com/data_lookup_agent',
      })
  },
)
