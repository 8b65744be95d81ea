import { BlockList, isIP } from 'node:net'

export const LOOPBACK_HOSTS: readonly string[] = ['localhost', '127.0.0.1', '[::1]']
const LOCAL_NAME = /(?:^|\.)(?:local|internal|intranet|lan|home\.arpa|localdomain|corp|localhost)$/i

function blockListOf(blocks: string): BlockList {
  const list = new BlockList()
  for (const block of blocks.split(/\s+/)) {
    const [address, prefix] = block.split('/')
    list.addSubnet(address!, Number(prefix), block.includes(':') ? 'ipv6' : 'ipv4')
  }
  return list
}

const REFUSED =
  blockListOf(`0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.0.0.0/24
  192.0.2.0/24 192.88.99.0/24 192.168.0.0/16 198.18.0.0/15 198.51.100.0/24 203.0.113.0/24 224.0.0.0/4 240.0.0.0/4
  ::/128 ::1/128 64:ff9b:1::/48 fc00::/7 fe80::/10 fec0::/10 ff00::/8 2001:db8::/32 100::/64`)

export const withoutBrackets = (host: string): string => host.replace(/^\[|\]$/g, '')

/** The eight groups of an IPv6 address; nothing for another text. */
function groupsOf(address: string): number[] {
  // The parser writes an embedded dotted address in groups too.
  const host = isIP(address) === 6 ? withoutBrackets(URL.parse(`http://[${address}]`)?.hostname ?? '') : ''
  if (!host) return []
  const [head = [], tail = []] = host.split('::').map((part) => part.split(':').filter(Boolean))
  return [...head, ...Array<string>(8 - head.length - tail.length).fill('0'), ...tail].map((group) =>
    Number.parseInt(group, 16),
  )
}

/** Where an IPv6 address has an IPv4 one: mapped, translated (NAT64) or in 6to4. */
const EMBEDDED_AT: readonly (readonly [start: readonly number[], at: number])[] = [
  [[0, 0, 0, 0, 0, 0], 6],
  [[0, 0, 0, 0, 0, 0xffff], 6],
  [[0x64, 0xff9b, 0, 0, 0, 0], 6],
  [[0x2002], 1],
]

/** The IPv4 address that an IPv6 address carries. */
function embeddedV4(address: string): string | undefined {
  const groups = groupsOf(address)
  const found = EMBEDDED_AT.find(([start]) => start.every((group, at) => groups[at] === group))
  if (!found || groups.length === 0) return undefined
  const [high, low] = groups.slice(found[1], found[1] + 2)
  return [high! >> 8, high! & 255, low! >> 8, low! & 255].join('.')
}

/** False for a text that is not an IP address. */
export function isPrivateAddress(text: string): boolean {
  const literal = withoutBrackets(text).replace(/%.*/, '')
  const version = isIP(literal)
  const inner = embeddedV4(literal)
  return (
    (version !== 0 && REFUSED.check(literal, version === 4 ? 'ipv4' : 'ipv6')) ||
    (inner !== undefined && REFUSED.check(inner, 'ipv4'))
  )
}

/** Whether a host name can only mean something on the user's own network. */
export const isLocalName = (host: string): boolean =>
  !host.includes('.') || host.endsWith('.') || LOCAL_NAME.test(host)
