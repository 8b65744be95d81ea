import type { FoundServerView } from '../../../../shared/connectors/views.ts'
import { connectUnavailable } from '../../catalog/connector-catalog.ts'
import type { FoundServerViews } from '../../contract/connector-views.ts'

/** Lists the servers of other apps that the user could still connect. */
export const foundServerViews: FoundServerViews = (found, catalog, connections) =>
  found.flatMap(({ key, url, name, sources, catalogId }): FoundServerView[] => {
    const known = catalog.find(({ id }) => id === catalogId)
    // The endpoints of servers that were added or found are stored as their cleaned address.
    const entry = known ?? catalog.find(({ endpoint }) => endpoint === key)
    if (
      entry &&
      (entry.hidden || connectUnavailable(entry) || connections.some(({ service }) => service === entry.id))
    )
      return []
    return [
      {
        key,
        name: known?.name ?? name,
        icon: known?.icon ?? 'mcp',
        host: new URL(url).host,
        sources: [...sources],
        ...(known && { service: known.id }),
        ...(known?.readOnlyEndpoint && { readOnlyAvailable: true }),
      },
    ]
  })
