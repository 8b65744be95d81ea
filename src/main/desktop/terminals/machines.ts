import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OperatingSystem, SystemName } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'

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
}

function sshHostsOf(config: string): SshHost[] {
  const hosts: SshHost[] = []
  let block: SshHost[] = []
  for (const line of config.split('\n')) {
    const [, word = '', quoted = ''] = /^([a-z]+)[\s=]+(.+)$/i.exec(line.trim()) ?? []
    const [keyword, value] = [word.toLowerCase(), quoted.replace(/^"(.*)"$/, '$1')]
    if (keyword === 'match') block = []
    if (keyword === 'hostname') for (const host of block) host.hostName = value
    if (keyword !== 'host') continue
    const aliases = value.split(/\s+/).filter((name) => !/[*?!]/.test(name))
    block = aliases.slice(0, ALIASES_PER_BLOCK).map((alias) => ({ alias }))
    hosts.push(...block)
  }
  return hosts
}

function tailscalePeersOf(status: string) {
  try {
    return Object.values(asObject(JSON.parse(status).Peer) ?? {}).map((peer) => ({
      hostName: textOr(asObject(peer)?.HostName, ''),
      dnsName: textOr(asObject(peer)?.DNSName, '').replace(/\.$/, ''),
    }))
  } catch {
    return []
  }
}

/** Returns a cached reader of the user's other machines, from the ssh configuration and Tailscale. */
export function createMachinesReader(os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>) {
  async function read() {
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

  let cached: { at: number; machines: ReturnType<typeof read> } | undefined
  return () => {
    if (!cached || Date.now() - cached.at > CACHE_MS) cached = { at: Date.now(), machines: read() }
    return cached.machines
  }
}
