/*
 * Gathers facts about this computer and the user's other machines from Node's network calls, the
 * ssh configuration and the output of `tailscale status --json`. The file and the program are read
 * at the same time, two pure parsers turn their text into objects, and an absent source leaves
 * empty lists and a sentence in `missing`. The result is kept for five minutes as one shared
 * object, so callers must not change it.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { hostname, networkInterfaces } from 'node:os'
import { join } from 'node:path'
import type { OperatingSystem, SystemName } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { listOf, objectsOf } from '../../../shared/util/present.ts'

const CACHE_MS = 5 * 60_000
/**
 * Counted in characters and cut before parsing, so the last line may be parsed only in part.
 */
const SSH_CONFIG_MAX = 64_000
const SSH_HOSTS_MAX = 100
const ALIASES_PER_BLOCK = 4
const PEERS_MAX = 100
const PEER_TEXT_MAX = 200
const TAILSCALE_LIMITS = { timeoutMs: 3000, maxBytes: 2 * 1024 * 1024 }
/**
 * The first path that exists is used, and the later ones are not tried if it gives no answer.
 */
const TAILSCALE_PROGRAMS: Record<SystemName, string[]> = {
  darwin: [
    '/Applications/Tailscale.app/Contents/MacOS/Tailscale',
    '/opt/homebrew/bin/tailscale',
    '/usr/local/bin/tailscale',
  ],
  win32: ['C:\\Program Files\\Tailscale\\tailscale.exe'],
  linux: ['/usr/bin/tailscale'],
}

/**
 * Holds only what the alias's own block says; values from a `Host *` block are not merged in. An
 * alias that stands in two blocks gives two entries.
 */
interface SshHost {
  alias: string
  hostName?: string
  user?: string
  port?: number
  identityFile?: string
}

export interface TailscalePeer {
  hostName: string
  dnsName: string
  /** IPv4 first. */
  ips?: string[]
  online?: boolean
  /** As Tailscale names it: "linux", "macOS". */
  os?: string
}

interface TailscaleStatus {
  running: boolean
  /** This computer. */
  self?: TailscalePeer
  /** Those that are online come first. */
  peers: TailscalePeer[]
  magicDnsSuffix?: string
}

/** This computer in its networks, and the user's other machines. */
export interface LocalNetworkFacts {
  machine: { hostName: string; ips: string[] }
  tailscale: TailscaleStatus
  ssh: {
    hosts: SshHost[]
    /** The configuration names a key for every host. */
    defaultIdentity: boolean
  }
  /** What could not be read, as sentences without a full stop. */
  missing: string[]
}

/** ssh uses the first value of each keyword. */
export function parseSshConfig(text: string): LocalNetworkFacts['ssh'] {
  const hosts: SshHost[] = []
  // The hosts that the following keywords apply to. They are the same objects as in `hosts`, so
  // setting a field here fills in the result.
  let block: SshHost[] = []
  let isForAll = false
  let defaultIdentity = false
  for (const line of text.split('\n')) {
    // `Port = 2222 # lab` gives `Port` and `2222`. A `#` inside a word, as in `web#1`, starts no
    // comment, and a blank line leaves both parts empty.
    const [, word = '', quoted = ''] =
      /^([a-z]+)[\s=]+(.+)$/i.exec(line.replace(/(?:^|\s)#.*$/, '').trim()) ?? []
    const [keyword, value] = [word.toLowerCase(), quoted.replace(/^"(.*)"$/, '$1')]
    if (keyword === 'match' || keyword === 'host') {
      // A pattern names no single machine, so `Host web *.lab !old` yields only `web`.
      const aliases = keyword === 'host' ? value.split(/\s+/).filter((name) => !/[*?!]/.test(name)) : []
      // Replacing the block ends the previous one. After `Match` it is empty, so the values of
      // that section reach no host.
      block = aliases.slice(0, ALIASES_PER_BLOCK).map((alias) => ({ alias }))
      isForAll = keyword === 'host' && aliases.length === 0
      hosts.push(...block)
      continue
    }
    if (keyword === 'identityfile') defaultIdentity ||= isForAll
    for (const host of block) {
      if (keyword === 'hostname') host.hostName ??= value
      if (keyword === 'user') host.user ??= value
      // A value that is not a plain number leaves the port unset, and a later line of the block
      // can still set it.
      if (keyword === 'port' && /^\d{1,5}$/.test(value)) host.port ??= Number(value)
      if (keyword === 'identityfile') host.identityFile ??= value
    }
  }
  // The limit keeps the first hosts in file order, while `defaultIdentity` takes in every parsed
  // line.
  return { hosts: hosts.slice(0, SSH_HOSTS_MAX), defaultIdentity }
}

function peerOf(raw: unknown): TailscalePeer | undefined {
  const peer = asObject(raw) ?? {}
  // Somebody else may have named a machine that is shared with the user.
  const nameIn = (value: unknown) => oneLine(textOr(value, ''), PEER_TEXT_MAX)
  const hostName = nameIn(peer.HostName)
  // A fully qualified name ends in a dot: `box.lab.` becomes `box.lab`.
  const dnsName = nameIn(peer.DNSName).replace(/\.$/, '')
  // One of the two names is enough. Without both, the callers leave the entry out.
  if (!hostName && !dnsName) return undefined
  // A colon marks IPv6 and counts as 1 in the sort, so IPv4 leads and each family keeps its given
  // order. A missing `online` means unknown, not offline.
  return {
    hostName,
    dnsName,
    ips: listOf(peer.TailscaleIPs)
      .map(String)
      .sort((a, b) => Number(a.includes(':')) - Number(b.includes(':'))),
    ...(typeof peer.Online === 'boolean' && { online: peer.Online }),
    ...(typeof peer.OS === 'string' && { os: nameIn(peer.OS) }),
  }
}

export function parseTailscaleStatus(text: string): TailscaleStatus {
  const status = asObject(parseJson(text)) ?? {}
  const self = peerOf(status.Self)
  // `||` rather than `??`, so that an empty suffix also falls back to that of the current tailnet.
  const suffix = status.MagicDNSSuffix || asObject(status.CurrentTailnet)?.MagicDNSSuffix
  // Sorting comes before the limit, so offline peers are dropped first. With b and c online and a
  // offline, the order is b, c, a; an unknown state sorts as offline.
  return {
    running: status.BackendState === 'Running',
    ...(self && { self }),
    peers: objectsOf(Object.values(asObject(status.Peer) ?? {}))
      .flatMap((raw) => peerOf(raw) ?? [])
      .sort(
        (a, b) =>
          Number(b.online ?? false) - Number(a.online ?? false) || a.hostName.localeCompare(b.hostName),
      )
      .slice(0, PEERS_MAX),
    ...(typeof suffix === 'string' && suffix && { magicDnsSuffix: suffix }),
  }
}

/** The addresses under which other machines of the same network reach this one. */
const ownAddresses = (): string[] =>
  Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .filter(({ internal, family }) => !internal && family === 'IPv4')
    .map(({ address }) => address)

/** Returns a cached reader of this computer's names and addresses, the ssh configuration and Tailscale. */
export function createLocalFactsReader(os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>) {
  async function read(): Promise<LocalNetworkFacts> {
    const program = TAILSCALE_PROGRAMS[os.name].find((path) => existsSync(path))
    // An unreadable configuration becomes null and an empty one stays an empty string, which is
    // how `missing` tells them apart below.
    const [config, status] = await Promise.all([
      readFile(join(os.homeFolder, '.ssh', 'config'), 'utf8').catch(() => null),
      program ? toolOutput(os, program, ['status', '--json'], TAILSCALE_LIMITS) : '',
    ])
    const tailscale = parseTailscaleStatus(status)
    // Used only when Tailscale is not running, so the last case means that it answered with
    // another state.
    const withoutTailscale = !program
      ? 'Tailscale is not installed'
      : !status
        ? 'Tailscale did not answer'
        : 'Tailscale is not connected'
    return {
      machine: { hostName: hostname(), ips: ownAddresses() },
      tailscale,
      ssh: parseSshConfig((config ?? '').slice(0, SSH_CONFIG_MAX)),
      missing: [
        ...(tailscale.running ? [] : [withoutTailscale]),
        ...(config === null ? ['no ~/.ssh/config'] : []),
      ],
    }
  }

  let cached: { at: number; facts: Promise<LocalNetworkFacts> } | undefined
  return function readLocalFacts(): Promise<LocalNetworkFacts> {
    // The promise is stored, not its result, so calls during a read join it instead of starting
    // another. The age counts from the start of the read.
    if (!cached || Date.now() - cached.at > CACHE_MS) cached = { at: Date.now(), facts: read() }
    return cached.facts
  }
}
