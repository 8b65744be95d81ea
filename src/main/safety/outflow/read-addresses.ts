import { ADDRESS_REST } from '../../../shared/util/address-pattern.ts'

const ADDRESS = new RegExp(`https?://${ADDRESS_REST}`, 'gi')
const CLOSING_MARKS = /[.,;:!?*_|]+$/

function keyOf(address: string): string {
  const { host = '', pathname = '', search = '', hash = '' } = URL.parse(address) ?? {}
  return `${host.replace(/^www\./, '')}${pathname.replace(/\/$/, '')}${search}${hash}`
}

/** The web addresses in all that was read. One of these may be opened as it stands, such as a meeting link in a mail. */
export function createReadAddresses() {
  const addresses = new Set<string>()
  return {
    add(text: string): void {
      for (const [address] of text.matchAll(ADDRESS)) {
        addresses.add(keyOf(address))
        addresses.add(keyOf(address.replace(CLOSING_MARKS, '')))
      }
    },
    has: (address: string): boolean => addresses.has(keyOf(address)),
  }
}
