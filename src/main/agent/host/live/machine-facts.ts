/*
 * Puts a row about this computer and the user's other machines in front of the remembered rows
 * when the wording of an ask calls for it. The wrapped search runs first, and the local facts are
 * read only after the patterns match. The facts are then written out as plain sentences for the
 * planner.
 */
import type { LocalNetworkFacts, TailscalePeer } from '../../../desktop/terminals/machines.ts'
import type { SituationSources } from '../../situation/live/sources.ts'

const MACHINES_MAX = 20
const NETWORK_FACT_RE =
  /\b(?:tailscale|tailnet|magic ?dns|ssh|sftp|host ?names?|ip address(?:es)?|ips?|(?:lan|local) address|100(?:\.\d{1,3}){3}|known hosts?)\b/i
/**
 * Naming a machine is not enough: the same line must also match CONNECTION_RE. A machine on one
 * line and "connect" on the next do not count.
 */
const MACHINE_RE =
  /\b(?:mac ?mini|mac ?studio|imac|macbook|my (?:other )?(?:mac|server|machine|computer|box|desktop|laptop|nas|pi|raspberry pi))\b/i
const CONNECTION_RE = /\b(?:connect|connection|address|host|ssh|reach|remote|network)\b/i

/** Whether an ask needs facts about the user's own machines and how to reach them. */
const looksLikeLocalFactsAsk = (ask: string): boolean =>
  NETWORK_FACT_RE.test(ask) ||
  ask.split('\n').some((line) => MACHINE_RE.test(line) && CONNECTION_RE.test(line))

/**
 * Drops empty, false and undefined parts, so callers can write optional parts as conditions
 * without leaving stray commas.
 */
const joined = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join(', ')

const onTailscale = ({ dnsName, ips = [] }: TailscalePeer): string =>
  `on Tailscale: ${joined(dnsName, ips[0])}`

function factsOf({ machine, ssh, tailscale, missing }: LocalNetworkFacts): string {
  const configured = ssh.hosts.map(({ alias, hostName, user, port, identityFile }) => {
    const address = hostName && hostName !== alias ? ` (${hostName})` : ''
    const login = `ssh ${user ? `${user}@` : ''}${alias}`
    return `${alias}${address}: ${joined(login, port !== undefined && `port ${port}`, identityFile && `key ${identityFile}`)}`
  })
  const peers = tailscale.peers.map((peer) => {
    const { hostName, dnsName, online, os } = peer
    return `${hostName || dnsName} ${joined(onTailscale(peer), os, online !== undefined && (online ? 'online' : 'offline'))}`
  })
  // Configured hosts come first, so the limit cuts peers before them: 15 hosts and 10 peers leave
  // room for 5 peers.
  const others = [...configured, ...peers].slice(0, MACHINES_MAX)
  const own = joined(machine.hostName, ...machine.ips, tailscale.self && onTailscale(tailscale.self))
  return [
    `This computer: ${own}.`,
    `The user's other machines: ${others.join('; ') || 'none known'}.`,
    missing.length > 0 && `Not read: ${missing.join('; ')}.`,
  ]
    .filter(Boolean)
    .join(' ')
}

type Search = SituationSources['memory']

/** Adds this computer's addresses and the user's other machines to what is remembered, for an ask about them. */
export const withMachineFacts =
  (search: Search, readLocalFacts: () => Promise<LocalNetworkFacts>): Search =>
  async (query, limit) => {
    const known = await search(query, limit)
    if (!looksLikeLocalFactsAsk(query)) return known
    // A null result, as from a search without memory, still yields the machines row. That row is
    // added on top of what the limit allowed.
    const { always, rows } = known ?? { always: [], rows: [] }
    return { always, rows: [{ id: 'machines', text: factsOf(await readLocalFacts()) }, ...rows] }
  }
