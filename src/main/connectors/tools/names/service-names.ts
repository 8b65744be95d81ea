import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import { capitalised } from '../../../../shared/util/words.ts'

type NamedEntry = Pick<ConnectorCatalogEntry, 'name' | 'local' | 'namespaces'>

/** The name under which a service is spoken of. A source on this computer goes by what the tool reads there. */
export function spokenServiceName({ name, local, namespaces = [] }: NamedEntry, toolName = ''): string {
  if (!local) return name
  const namespace = namespaces.find((prefix) => toolName.startsWith(`${prefix}_`)) ?? namespaces[0]
  return namespace ? capitalised(namespace) : name.replace(/\s*\(this mac\)$/i, '') || name
}

/** Says at which account of the service something happens. */
export function connectionAccount(
  service: string,
  { authMode, account, resource, endpoint }: ConnectorConnection,
): string {
  if (authMode === 'local') return `${service}, this Mac`
  const where = account || URL.parse(resource ?? endpoint)?.hostname
  return where ? `${service}, ${where}` : service
}
