import type { SurfaceInventory } from '../../../shared/connectors/surfaces.ts'
import { siteHost } from '../../../shared/util/site-host.ts'

/** The ways to services that this machine and the account have, as the router chooses among them. */
export interface RouteSurfaces extends SurfaceInventory {
  /** The hosts of services that the user visits, most visited first. */
  web: string[]
}

export interface RouteSurfacesDeps {
  surfaceInventory(): Promise<SurfaceInventory | null | undefined>
  /** The user's addresses that the page knows, with one entry for each visit. */
  visitedAddresses(): string[]
  isServiceHost(host: string): boolean
}

const MAX_HOSTS = 12

/** The hosts of known services, most frequent first. */
function serviceHosts(addresses: string[], isServiceHost: (host: string) => boolean): string[] {
  const hosts = addresses.map(siteHost)
  const known = Map.groupBy(
    hosts.filter((host) => host && isServiceHost(host)),
    (host) => host,
  )
  return [...known]
    .toSorted(([, one], [, other]) => other.length - one.length)
    .slice(0, MAX_HOSTS)
    .map(([host]) => host)
}

/** Undefined when the user has nothing of the kind. */
export async function routeSurfaces({
  surfaceInventory,
  visitedAddresses,
  isServiceHost,
}: RouteSurfacesDeps): Promise<RouteSurfaces | undefined> {
  const inventory = await surfaceInventory().catch(() => undefined)
  const { cli = [], mcp = [], connectors = [], connectorWrites = [] } = inventory ?? {}
  const web = serviceHosts(visitedAddresses(), isServiceHost)
  if ([cli, mcp, connectors, web].every(({ length }) => length === 0)) return undefined
  return { cli, mcp, connectors, ...(connectorWrites.length > 0 && { connectorWrites }), web }
}
