import { definedFields } from '../../../shared/util/present.ts'
import type { LocalNetworkFacts } from '../../desktop/terminals/machines.ts'
import { parseSsh } from '../../safety/commands/remote/ssh.ts'

/** A machine of the user's that a task may reach over ssh. */
export interface RemoteHost {
  name: string
  /** What ssh connects to. */
  destination: string
  /** Known from Tailscale only. */
  online?: boolean
  os?: string
  /** How the goal named it. */
  mentionedAs?: string
}

export const HOST_NAME = /^[a-z\d][\w.-]{0,62}$/i
const USER_NAME = /^[\w.-]{1,32}$/
const OS_NAMES: Record<string, string> = {
  macos: 'macOS',
  linux: 'Linux',
  windows: 'Windows',
  ios: 'iOS',
  android: 'Android',
}

const hostOf = (name: string, user = ''): RemoteHost => ({
  name,
  destination: USER_NAME.test(user) ? `${user}@${name}` : name,
})

/** The machines of the user's ssh configuration. */
export const sshConfigHosts = ({ ssh }: Pick<LocalNetworkFacts, 'ssh'>): RemoteHost[] =>
  ssh.hosts.filter(({ alias }) => HOST_NAME.test(alias)).map(({ alias, user }) => hostOf(alias, user))

const SSH_LINE = /\b(?:ssh|mosh)\s+(?:(?:in\s*)?to\s+)?(-[^\n]*|\S+)/gi
const SCP_PLACE = /\bscp\s[^\n]*?(?:^|\s)(?:([a-z_][\w.-]{0,31})@)?([a-z\d][\w.-]*[a-z\d]):/gi
/** What follows "ssh" in ordinary sentences. */
const WORDS =
  /^(?:a|an|and|any|access|agent|as|at|but|by|can|client|command|config\w*|connect\w*|does|each|error|fail\w*|for|from|has|host\w*|i|in|into|is|it|its|key\w*|login|me|my|not|of|on|onto|or|our|over|password|port|server\w*|session\w*|so|that|the|them|then|there|this|to|tunnel\w*|using|via|was|when|with|work\w*|you|your)$/i

/** The machines of the ssh, scp and mosh commands in a text. */
export function mentionedHosts(text: string): RemoteHost[] {
  const commands = [...text.matchAll(SSH_LINE)].map(([, line = '']) => {
    const target = parseSsh(line.split(/\s+/).map((word) => word.replace(/^["'`(]+|["'`),.:;!?]+$/g, '')))
    const [user, host = ''] = target?.destination.includes('@')
      ? target.destination.split('@')
      : ['', target?.destination]
    return hostOf(host, user)
  })
  const copies = [...text.matchAll(SCP_PLACE)].map(([, user, host = '']) => hostOf(host, user))
  return [...commands, ...copies].filter(
    ({ name, destination }) =>
      name.length > 1 &&
      HOST_NAME.test(name) &&
      !/^\d+$/.test(name) &&
      (destination !== name || !WORDS.test(name)),
  )
}

/** The peers of the user's Tailscale network. */
export const tailscalePeers = ({ tailscale }: Pick<LocalNetworkFacts, 'tailscale'>): RemoteHost[] =>
  tailscale.peers.flatMap(({ hostName, dnsName, online, os }) => {
    const name = (dnsName.split('.')[0] || hostName)
      .toLowerCase()
      .replace(/[^a-z\d.-]/g, '-')
      .replace(/^-+|-+$/g, '')
    if (!HOST_NAME.test(name)) return []
    return [{ ...hostOf(name), ...definedFields({ online, os: os && (OS_NAMES[os.toLowerCase()] ?? os) }) }]
  })
