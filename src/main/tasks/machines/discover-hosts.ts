import type { LocalNetworkFacts } from '../../desktop/terminals/machines.ts'
import { hostsNamedInGoal } from './named-hosts.ts'
import { mentionedHosts, type RemoteHost, sshConfigHosts, tailscalePeers } from './remote-host.ts'

const TEXT_CHARS = 20_000
const HOSTS_MAX = 20

/** The same machine counts once. A destination with a user is preferred to one without. */
function merged(found: readonly RemoteHost[]): RemoteHost[] {
  const hosts = new Map<string, RemoteHost>()
  for (const host of found) {
    const key = host.name.toLowerCase()
    const kept = hosts.get(key)
    const isBetter = !kept?.destination.includes('@') && host.destination.includes('@')
    hosts.set(key, { ...host, ...kept, ...(isBetter && { destination: host.destination }) })
  }
  return [...hosts.values()]
}

/**
 * The machines that a task may reach, beginning with those that its goal names. `facts` is what Jarn remembers of the
 * user's machines.
 */
export function discoverRemoteHosts(
  machines: LocalNetworkFacts,
  goal: string,
  facts: readonly string[],
): RemoteHost[] {
  const all = merged([
    ...[goal, ...facts].flatMap((text) => mentionedHosts(text.slice(0, TEXT_CHARS))),
    ...sshConfigHosts(machines),
    ...tailscalePeers(machines),
  ])
  const named = hostsNamedInGoal(goal, all)
  const others = all.filter(({ name }) => !named.some((host) => host.name === name))
  return [...named, ...others].slice(0, HOSTS_MAX)
}
