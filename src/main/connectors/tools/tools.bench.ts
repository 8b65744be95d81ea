/*
 * Measures two waits: listing the tools of ten services when one answers late, and choosing the
 * definitions for an ask once all lists are there. The second measurement must come after the late
 * list has arrived, or it would run over fewer tools.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Figure } from '../../../../scripts/figure.ts'
import { CONNECTOR_CATALOG } from '../../../shared/connectors/catalog/catalog.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import type { Connections } from '../host/connections.ts'
import { SafeConnectorHost } from '../host/safe-host.ts'
import { ConnectorSafetyStore } from '../writes/safety-store.ts'
import { ToolCache } from './listing/tool-cache.ts'
import { createTestSource, listedTool } from './source.testing.ts'
import { createToolUse } from './tool-use.ts'

const SERVICES = 10
const TOOLS = 100
const WAIT_MS = 500
const RUNS = 30
const NOUNS = 'issue project comment customer invoice file page event message deployment'.split(' ')
const SENTENCES = 'Returns the newest ones first, and takes a filter for the state and the owner. '.repeat(8)

const field = {
  type: 'string',
  description: 'The value by which the result is narrowed, or nothing for all of them.',
}
/**
 * The ten nouns repeat, and the index keeps the names apart: 0 gives "list_issues_0" and 10 gives
 * "list_issues_10". Long descriptions and twelve fields give each tool some weight.
 */
const tools = Array.from({ length: TOOLS }, (_, index) => {
  const noun = NOUNS[index % NOUNS.length]!
  const fields = Array.from({ length: 12 }, (_each, place) => [`${noun}_${place}`, field])
  return listedTool(`list_${noun}s_${index}`, {
    description: `Lists every ${noun}. ${SENTENCES}`,
    inputSchema: { type: 'object', properties: Object.fromEntries(fields) },
  })
})

export default async function measureTools(): Promise<Figure[]> {
  const { source, connections, session } = createTestSource(CONNECTOR_CATALOG.slice(0, SERVICES))
  for (const { service } of connections) session(service).listTools.mockResolvedValue({ tools })
  const slow: ConnectorConnection = connections[0]!
  // Has to follow the loop, which would otherwise overwrite it. The answer takes 1000 ms, twice as
  // long as the cache is told to wait.
  session(slow.service).listTools.mockImplementation(() => wait(2 * WAIT_MS, { tools }))
  const host = new SafeConnectorHost({
    connections: source as unknown as Connections,
    safety: new ConnectorSafetyStore(),
    directory: new ToolCache(source, { waitMs: WAIT_MS }),
    // Nothing here calls a tool, so no write ever asks for this confirmation.
    toolsOver: (safeHost) =>
      createToolUse({ source, host: safeHost, gate: { confirmWriteArgs: () => Promise.reject() } }),
  })

  const start = performance.now()
  await host.tools()
  const listed = performance.now() - start
  // The late list still arrives after `tools()` has returned. Without this wait, the first runs
  // could miss a tenth of the tools.
  while (host.discoveryStatus(slow.id)?.state !== 'ok') await wait(10)

  const times: number[] = []
  for (let run = 0; run < RUNS; run++) {
    const from = performance.now()
    await host.forTask().definitions('which invoices of the new customer are still open')
    times.push(performance.now() - from)
  }
  // Of 30 sorted times this takes the one at index 15, the upper of the two in the middle.
  const [median = 0] = times.sort((a, b) => a - b).slice(RUNS / 2)
  return [
    { name: 'Tools of ten services, one of them hanging', value: listed, unit: 'ms', limit: WAIT_MS + 1000 },
    { name: 'Tools of an ask, from the cache', value: median, unit: 'ms', limit: 20 },
  ]
}
