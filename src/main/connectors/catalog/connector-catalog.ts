import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import { registeredClientId } from '../../../shared/replies/client-id.ts'
import type { Catalog } from '../contract/catalog.ts'

/** Returns why the service can't be connected yet, or undefined when it can. */
export function connectUnavailable(entry: ConnectorCatalogEntry): string | undefined {
  const needsClient = entry.authModes.length > 0 && entry.authModes.every((mode) => mode === 'registered')
  return entry.awaitingVendorAllowlist || (needsClient && !registeredClientId(entry))
    ? `${entry.name} can't be connected from Jarn yet.`
    : undefined
}

export function createCatalog(
  builtIn: readonly ConnectorCatalogEntry[],
  /** Read anew each time, because each account has its own. */
  readAdded: () => readonly ConnectorCatalogEntry[],
): Catalog {
  const builtInIds = new Set(builtIn.map(({ id }) => id))
  const entries = () => [...builtIn, ...readAdded().filter(({ id }) => !builtInIds.has(id))]
  return {
    entries,
    entry(service) {
      const isWanted = ({ id }: ConnectorCatalogEntry) => id === service
      return builtIn.find(isWanted) ?? readAdded().find(isWanted)
    },
    isBuiltIn: (service) => builtInIds.has(service),
  }
}
