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
  ::/128 ::1/128 fc00::/7 fe80::/10 fec0::/10 ff00::/8 2001:db8::/32 100::/64`)

export const withoutBrackets = (host: string): string => host.replace(/^\[|\]$/g, '')

/** The IPv4 address that an IPv6 address carries, in its dotted or its hexadecimal form. */
function embeddedV4(address: string): string | undefined {
  const [, dotted, high, low] =
    /^::(?:ffff:)?(?:(\d+(?:\.\d+){3})|([\da-f]{1,4}):([\da-f]{1,4}))$/i.exec(address) ?? []
  if (!high || !low) return dotted
  return [high, low]
    .flatMap((group) => [Number.parseInt(group, 16) >> 8, Number.parseInt(group, 16) & 255])
    .join('.')
}

/** False for a text that is not an IP address. */
export function isPrivateAddress(text: string): boolean {
  const literal = withoutBrackets(text).replace(/%.*/, '')
  const address = embeddedV4(literal) ?? literal
  const version = isIP(address)
  return version !== 0 && REFUSED.check(address, version === 4 ? 'ipv4' : 'ipv6')
}

/** Whether a host name can only mean something on the user's own network. */
export const isLocalName = (host: string): boolean =>
  !host.includes('.') || host.endsWith('.') || LOCAL_NAME.test(host)
