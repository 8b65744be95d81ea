import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'

/**
 * Adds the ids under which Jarn is registered at services. They come from the configuration, in a form such as
 * "google=abc microsoft=def".
 */
export function withRegisteredClients(
  entries: readonly ConnectorCatalogEntry[],
  setting: string,
): ConnectorCatalogEntry[] {
  const ids = new Map(Array.from(setting.matchAll(/([a-z\d]+)=(\S+)/g), ([, service, id]) => [service, id]))
  return entries.map((entry) => {
    const registeredClientId = ids.get(entry.id)
    return registeredClientId ? { ...entry, registeredClientId } : entry
  })
}
