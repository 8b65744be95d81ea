import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'

/** The services that can be connected: the built-in ones, and the servers that the user added or found. */
export interface Catalog {
  entries(): readonly ConnectorCatalogEntry[]
  entry(service: string): ConnectorCatalogEntry | undefined
  isBuiltIn(service: string): boolean
}
