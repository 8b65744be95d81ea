import type { ConnectorView } from '../../../shared/connectors/views.ts'
import type { ConnectorListOptions } from '../../../shared/ipc/connectors.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { Catalog } from '../contract/catalog.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import type { ConnectorViews } from '../contract/connector-views.ts'
import type { LocalSources } from '../contract/local-sources.ts'
import { readChoicesOf } from './read-choices.ts'

/** An ask waits for the answer, so it does not wait longer for the backend. */
const ROUTING_WAIT_MS = 400
/** A service that hangs leaves the list without the number of tools. */
const TOOLS_WAIT_MS = 10_000

interface ListDeps {
  host: Pick<
    ConnectorHost,
    'connections' | 'catalogEntries' | 'toolStates' | 'writesOn' | 'edgeExchangeReady'
  >
  catalog: Pick<Catalog, 'isBuiltIn'>
  local?: Pick<LocalSources, 'messagesRead'>
  views: ConnectorViews
}

/** Lists the services for a page. With `routing` it only starts to read the tools, so that an ask finds them later. */
export async function listServices(
  { host, catalog, local, views }: ListDeps,
  { includeSoon = false, routing = false }: ConnectorListOptions = {},
): Promise<ConnectorView[]> {
  const reading = host.toolStates().catch(() => undefined)
  const entries = host.catalogEntries()

  async function isExchangeReady() {
    if (!entries.some(({ tokenExchange }) => tokenExchange)) return undefined
    const ready = host.edgeExchangeReady()
    return routing ? settledWithin(ready, ROUTING_WAIT_MS, false) : ready.catch(() => false)
  }
  const [states, choices, edgeExchangeReady] = await Promise.all([
    routing ? undefined : settledWithin(reading, TOOLS_WAIT_MS, undefined),
    readChoicesOf(entries, local?.messagesRead),
    isExchangeReady(),
  ])
  return views({
    catalog: entries,
    isBuiltIn: catalog.isBuiltIn,
    connections: host.connections(),
    writesEnabled: (id) => host.writesOn(id),
    ...(states && {
      changedTools: states.held.filter(({ reason }) => reason === 'description_changed'),
      toolCounts: states.exposedCounts,
    }),
    ...(choices && { readChoices: choices }),
    includeSoon,
    ...(edgeExchangeReady !== undefined && { edgeExchangeReady }),
  })
}
