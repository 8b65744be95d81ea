import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OperatingSystem, SystemName } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { listOf, objectsOf } from '../../../shared/util/present.ts'

const CACHE_MS = 5 * 60_000
const SSH_CONFIG_MAX = 64_000
const ALIASES_PER_BLOCK = 4
const TAILSCALE_LIMITS = { timeoutMs: 3000, maxBytes: 2 * 1024 * 1024 }
const TAILSCALE_PROGRAMS: Record<SystemName, string[]> = {
  darwin: [
    '/Applications/Tailscale.app/Contents/MacOS/Tailscale',
    '/opt/homebrew/bin/tailscale',
    '/usr/local/bin/tailscale',
  ],
  win32: ['C:\\Program Files\\Tailscale\\tailscale.exe'],
  linux: ['/usr/bin/tailscale'],
}

interface SshHost {
  alias: string
  hostName?: string
  user?: string
}

interface TailscalePeer {
  hostName: string
  dnsName: string
  /** IPv4 first. */
  ips?: string[]
  online?: boolean
  /** As Tailscale names it: "linux", "macOS". */
  os?: string
}

/** The user's other machines. */
export interface Machines {
  ssh: { hosts: SshHost[] }
  tailscale: { peers: TailscalePeer[] }
}

function sshHostsOf(config: string): SshHost[] {
  const hosts: SshHost[] = []
  let block: SshHost[] = []
  for (const line of config.split('\n')) {
    const [, word = '', quoted = ''] =
      /^([a-z]+)[\s=]+(.+)$/i.exec(line.replace(/(?:^|\s)#.*$/, '').trim()) ?? []
    const [keyword, value] = [word.toLowerCase(), quoted.replace(/^"(.*)"$/, '$1')]
    if (keyword === 'match') block = []
    // ssh uses the first value of each.
    if (keyword === 'hostname') for (const host of block) host.hostName ??= value
    if (keyword === 'user') for (const host of block) host.user ??= value
    if (keyword !== 'host') continue
    const aliases = value.split(/\s+/).filter((name) => !/[*?!]/.test(name))
    block = aliases.slice(0, ALIASES_PER_BLOCK).map((alias) => ({ alias }))
    hosts.push(...block)
  }
  return hosts
}

const tailscalePeersOf = (status: string): TailscalePeer[] =>
  objectsOf(Object.values(asObject(asObject(parseJson(status))?.Peer) ?? {})).map((peer) => ({
    hostName: textOr(peer.HostName, ''),
    dnsName: textOr(peer.DNSName, '').replace(/\.$/, ''),
    ips: listOf(peer.TailscaleIPs)
      .map(String)
      .sort((a, b) => Number(a.includes(':')) - Number(b.includes(':'))),
    ...(typeof peer.Online === 'boolean' && { online: peer.Online }),
    ...(typeof peer.OS === 'string' && { os: peer.OS }),
  }))

/** Returns a cached reader of the user's other machines, from the ssh configuration and Tailscale. */
export function createMachinesReader(os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>) {
  async function read(): Promise<Machines> {
    const tailscale = TAILSCALE_PROGRAMS[os.name].find((program) => existsSync(program))
    const [config, status] = await Promise.all([
      readFile(join(os.homeFolder, '.ssh', 'config'), 'utf8').catch(() => ''),
      tailscale ? toolOutput(os, tailscale, ['status', '--json'], TAILSCALE_LIMITS) : '',
    ])
    return {
      ssh: { hosts: sshHostsOf(config.slice(0, SSH_CONFIG_MAX)) },
      tailscale: { peers: tailscalePeersOf(status) },
    }
  }

  let cached: { at: number; machines: Promise<Machines> } | undefined
  return () => {
    if (!cached || Date.now() - cached.at > CACHE_MS) cached = { at: Date.now(), machines: read() }
    return cached.machines
  }
}
