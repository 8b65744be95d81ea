import type { ConnectorHost } from '../contract/connector-host.ts'
import type { ListedTool } from '../contract/session.ts'
import { LOCAL_SOURCE_TOOLS } from './tools/tools.ts'

/** The user's own data, for which the system asks at its first use. */
export const OWN_DATA_SOURCES: readonly string[] = ['calendar', 'contacts', 'notes']

/** A source on this computer that is connected when one of its tools is first called. */
export interface OfferedSource {
  id: string
  name: string
  /** Only those that read. */
  tools: readonly Pick<ListedTool, 'name' | 'description' | 'inputSchema'>[]
}

type Host = Pick<ConnectorHost, 'catalogEntries' | 'connections' | 'isTurnedOff'>

/** Those that are not connected yet, without those that the user has disconnected. */
export function offeredSources(host: Host): OfferedSource[] {
  const connected = host.connections().map(({ service }) => service)
  return host
    .catalogEntries()
    .filter(({ id, local }) => local && OWN_DATA_SOURCES.includes(id) && !connected.includes(id))
    .filter(({ id }) => !host.isTurnedOff(id))
    .map(({ id, name }) => ({
      id,
      name,
      tools: (LOCAL_SOURCE_TOOLS.get(id) ?? []).filter(({ annotations }) => annotations?.readOnlyHint),
    }))
}
