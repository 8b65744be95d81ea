import type { MemoryRow } from '../../../../shared/loop/situation.ts'
import type { Machines } from '../../../desktop/terminals/machines.ts'

const MACHINES_MAX = 20
const NETWORK_FACT_RE =
  /\b(?:tailscale|tailnet|magic ?dns|ssh|sftp|host ?names?|ip address(?:es)?|ips?|(?:lan|local) address|100(?:\.\d{1,3}){3}|known hosts?)\b/i
const MACHINE_RE =
  /\b(?:mac ?mini|mac ?studio|imac|macbook|my (?:other )?(?:mac|server|machine|computer|box|desktop|laptop|nas|pi|raspberry pi))\b/i
const CONNECTION_RE = /\b(?:connect|connection|address|host|ssh|reach|remote|network)\b/i

/** Whether an ask needs facts about the user's own machines and how to reach them. */
const asksForMachines = (ask: string): boolean =>
  NETWORK_FACT_RE.test(ask) ||
  ask.split('\n').some((line) => MACHINE_RE.test(line) && CONNECTION_RE.test(line))

function factsOf({ ssh, tailscale }: Machines): string {
  const configured = ssh.hosts.map(({ alias, hostName, user }) => {
    const address = hostName && hostName !== alias ? ` (${hostName})` : ''
    return `${alias}${address}: ssh ${user ? `${user}@` : ''}${alias}`
  })
  const peers = tailscale.peers.map(({ hostName, dnsName, ips = [], online, os }) =>
    [
      `${hostName || dnsName} on Tailscale: ${[dnsName, ips[0]].filter(Boolean).join(', ')}`,
      os,
      online === undefined ? '' : online ? 'online' : 'offline',
    ]
      .filter(Boolean)
      .join(', '),
  )
  return [...configured, ...peers].slice(0, MACHINES_MAX).join('; ')
}

type Search = (query: string, limit: number) => Promise<MemoryRow[] | null>

/** Adds the user's other machines to what is remembered, for an ask that is about them. */
export const withMachineFacts =
  (search: Search, readMachines: () => Promise<Machines>): Search =>
  async (query, limit) => {
    const rows = await search(query, limit)
    const facts = asksForMachines(query) && factsOf(await readMachines())
    return facts ? [{ id: 'machines', text: `The user's other machines: ${facts}` }, ...(rows ?? [])] : rows
  }
