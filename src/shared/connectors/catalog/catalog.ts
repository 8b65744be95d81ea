import type { ConnectorCatalogEntry } from '../catalog-entry.ts'
import { BUSINESS } from './business.ts'
import { DATA } from './data.ts'
import { DEVELOPMENT } from './development.ts'
import { WORK } from './work.ts'

/** The built-in services. The local sources come with the provider that reads them. */
export const CONNECTOR_CATALOG: readonly ConnectorCatalogEntry[] = [
  ...WORK,
  ...DEVELOPMENT,
  ...DATA,
  ...BUSINESS,
]

export const catalogRow = (service: string): ConnectorCatalogEntry | undefined =>
  CONNECTOR_CATALOG.find(({ id }) => id === service)
