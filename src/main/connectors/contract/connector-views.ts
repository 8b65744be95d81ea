import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import type { ConnectorView, FoundServerView, ReadChoice } from '../../../shared/connectors/views.ts'
import type { FoundServer } from './added-servers.ts'
import type { HeldTool } from './connector-host.ts'

export interface ViewsInput {
  catalog: readonly ConnectorCatalogEntry[]
  isBuiltIn(service: string): boolean
  connections: readonly ConnectorConnection[]
  writesEnabled(connectionId: string): boolean
  /** The tools that are held for a changed description. Absent when the tools were not read. */
  changedTools?: readonly HeldTool[]
  /** How many tools a model may use, by connection. */
  toolCounts?: ReadonlyMap<string, number>
  readChoices?: Readonly<Record<string, ReadChoice>>
  includeSoon: boolean
  /** Absent when no service needs the exchange. */
  edgeExchangeReady?: boolean
}

/** Builds what pages see of the services. */
export type ConnectorViews = (input: ViewsInput) => ConnectorView[]

/** Builds what pages see of the servers that other apps use, without those that are connected. */
export type FoundServerViews = (
  found: readonly FoundServer[],
  catalog: readonly ConnectorCatalogEntry[],
  connections: readonly ConnectorConnection[],
) => FoundServerView[]
