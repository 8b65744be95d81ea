/*
 * Builds the text that tells a worker which machines it can reach over ssh and which commands suit
 * them. remoteHostsNote joins sentences and leaves out those whose condition fails; remoteOsNote
 * adds advice by familyOf, which also decides the form of the commands in remote-commands.ts.
 * Nothing here connects to a machine.
 */
import { listWords } from '../../../shared/util/words.ts'
import type { RemoteHost } from './remote-host.ts'

type Family = 'linux' | 'windows' | 'posix'

/** Machines whose system is not known are taken for one of the user's Macs. */
export function familyOf({ os = '' }: Pick<RemoteHost, 'os'>): Family {
  const name = os.toLowerCase()
  return name === 'linux' || name === 'windows' ? name : 'posix'
}

/**
 * Shows only what the name doesn't say: the destination where it differs, and the system unless it
 * is macOS. So nas with ada@nas gives "nas (ada@nas)".
 */
function listed({ name, destination, os }: RemoteHost): string {
  const more = [destination !== name && destination, os && os !== 'macOS' && os].filter(Boolean)
  return more.length > 0 ? `${name} (${more.join(', ')})` : name
}

const runs = (hosts: readonly RemoteHost[], system: string): string =>
  `${hosts.map(({ name }) => name).join(', ')} ${hosts.length > 1 ? 'run' : 'runs'} ${system}`

/**
 * Hosts of the family "posix" get no sentence of their own. Without hosts the result is an empty
 * string, which remoteHostsNote filters out.
 */
function remoteOsNote(hosts: readonly RemoteHost[]): string {
  const of = (family: Family) => hosts.filter((host) => familyOf(host) === family)
  const [linux, windows] = [of('linux'), of('windows')]
  return [
    linux.length > 0 &&
      `${runs(linux, 'Linux')}: use GNU tools (journalctl, systemctl, ss, free, xdg-open), never macOS-only ones (open, pbcopy, sw_vers, launchctl, BSD stat flags).`,
    windows.length > 0 &&
      `${runs(windows, 'Windows')}: ssh lands in cmd.exe, so run PowerShell as powershell -NoProfile -Command "..." with paths in single quotes (Get-Content -Tail, Get-ChildItem, Select-String, Get-Process); no POSIX tools or ~ expansion in cmd.`,
    hosts.length > 0 &&
      'read_file, search and agent_sessions take a host field to read a file (the last lines by default, or offset and limit), search, or list Codex sessions on that machine; Jarn shapes the command for its OS.',
  ]
    .filter(Boolean)
    .join(' ')
}

/** Tells the worker which machines it can reach and how. */
export function remoteHostsNote(hosts: readonly RemoteHost[]): string {
  // An alias is explained only where the user's words differ from the name: "the build machine"
  // for build-box is, "shop-server" for itself is not.
  const aliases = hosts.flatMap(({ name, mentionedAs }) =>
    mentionedAs && mentionedAs !== name ? [`"${mentionedAs}" in the ask is ${name}`] : [],
  )
  // Only an explicit false counts, so a machine whose state is not known is not called offline.
  const offline = hosts.filter(({ online }) => online === false).map(({ name }) => name)
  const sentences = [
    `You can reach the user's other machines over ssh${hosts.length > 0 ? `: ${hosts.map(listed).join(', ')}` : ' when the ask names one (ssh user@host)'}.`,
    aliases.length > 0 && `${aliases.join('; ')}.`,
    `When the question is about one of them, look there yourself: run_command with command ssh and args [destination, "remote command"], for example a tail of its logs, ps, ls, cat of a config file, or a tool's --version. That machine has its own home folder and config files (its ~/.codex, ~/.config), separate from this Mac's.`,
    offline.length > 0 &&
      `${listWords(offline)} ${offline.length > 1 ? 'are' : 'is'} offline in Tailscale right now: say so instead of waiting on a connection.`,
    hosts.some(({ os = 'macOS' }) => os.toLowerCase() !== 'macos') &&
      "Use commands that exist on each machine's OS (no open or pbcopy on Linux).",
    remoteOsNote(hosts),
    'Jarn asks the user once per machine before the first look; read-only commands there then run without asking, and anything that would change that machine is asked one at a time.',
  ]
  return ` ${sentences.filter(Boolean).join(' ')}`
}
