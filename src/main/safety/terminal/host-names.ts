const PUBLIC_SITES = [
  ...['github.com', 'gitlab.com', 'bitbucket.org', 'codeberg.org', 'sr.ht'],
  ...['azure.com', 'heroku.com', 'huggingface.co'],
]
const PRIVATE_SUFFIX = /\.(?:local|lan|home|internal|localdomain|corp|home\.arpa|ts\.net)$/
/** Labels that are too common in ordinary asks to name a machine. */
const HOST_STOP_WORDS = new Set(
  'the www ssh git mac macbook imac iphone ipad air pro mini desktop laptop computer phone home work local localhost host main test mail web app new old'.split(
    ' ',
  ),
)
const NAME_MIN = 3

export interface HostFacts {
  ssh: { hosts: readonly { alias: string; hostName?: string }[] }
  tailscale: { peers: readonly { hostName: string; dnsName: string }[] }
  memoryHosts?: readonly string[]
}

/** Removes the user, the port and a final dot. Returns an empty string for a text that is no host name. */
function cleanHost(text: string): string {
  const host = text.trim().toLowerCase().replace(/^.*@/, '').replace(/:\d+$/, '').replace(/\.$/, '')
  return /^\w[\w.-]*$/.test(host) ? host : ''
}

function isPublicSiteHost(host: string): boolean {
  if (!host.includes('.') || PRIVATE_SUFFIX.test(host)) return false
  return /^[^.]+\.[a-z]{2,}$/.test(host) || PUBLIC_SITES.some((site) => `.${host}`.endsWith(`.${site}`))
}

/** The names by which a user would call these machines: whole names, and the parts of compound ones. */
export function hostCallNames(hosts: readonly string[]): { whole: string[]; pieces: string[] } {
  const isName = (name: string) => name.length >= NAME_MIN && !HOST_STOP_WORDS.has(name)
  const whole = new Set<string>()
  const pieces = new Set<string>()
  for (const host of hosts.map(cleanHost)) {
    if (!host || /^\d{1,3}(?:\.\d{1,3}){3}$/.test(host) || isPublicSiteHost(host)) continue
    const base = host.split('.')[0]!
    if (isName(base)) whole.add(base)
    const parts = base.split(/[-_]+/)
    if (parts.length < 2) continue
    const unnumbered = base.replace(/[-_]\d+$/, '')
    if (isName(unnumbered)) whole.add(unnumbered)
    for (const part of parts) if (isName(part) && !/^\d+$/.test(part)) pieces.add(part)
  }
  return { whole: [...whole], pieces: [...pieces].filter((name) => !whole.has(name)) }
}

export function knownHostsOf(facts: HostFacts | null | undefined): string[] {
  if (!facts) return []
  return [
    ...facts.ssh.hosts
      .map(({ alias, hostName = '' }) => [alias, hostName])
      .filter((names) => !names.some((name) => isPublicSiteHost(cleanHost(name))))
      .flat(),
    ...facts.tailscale.peers.flatMap(({ hostName, dnsName }) => [hostName, dnsName]),
    ...(facts.memoryHosts ?? []),
  ].filter((host) => host && host !== '*')
}
