import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { ConnectorAskRequest } from '../../../shared/connectors/asks.ts'
import { servicesNamedIn } from '../../../shared/connectors/named-services.ts'
import type { FolderReader } from '../../desktop/folder-reader.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'

/** In its folder, Google's own documents are only links. */
const KEEPS_LINKS = 'googledrive'

interface CloudFolderDeps {
  os: Pick<OperatingSystem, 'path' | 'homeFolder'>
  host: Pick<ConnectorHost, 'connections' | 'entry'>
  folders: Pick<FolderReader, 'entries'>
}

/** Whether a question names a service that isn't connected, but keeps a folder on this Mac, such as "OneDrive-Harbour". */
export async function hasCloudFolder(
  { ask, service, verb }: ConnectorAskRequest,
  { os, host, folders }: CloudFolderDeps,
): Promise<boolean> {
  const entry = host.entry(service)
  const isConnected = host.connections().some((connection) => connection.service === service)
  if (!entry || isConnected || verb !== 'read' || service === KEEPS_LINKS) return false
  const named = servicesNamedIn(ask, [entry]).map(({ word }) => word)
  if (named.length === 0) return false
  const clouds = await folders.entries(os.path.join(os.homeFolder, 'Library', 'CloudStorage'))
  return clouds.some(({ name }) => named.includes(name.replace(/-.*$/s, '').toLowerCase()))
}
