import { ADDRESS_REST } from '../../../shared/util/address-pattern.ts'

const ADDRESS = new RegExp(`https?://${ADDRESS_REST}`, 'gi')
const CLOSING_MARKS = /[.,;:!?*_|]+$/

function keyOf(address: string): string {
  const { host = '', pathname = '', search = '', hash = '' } = URL.parse(address) ?? {}
  return `${host.replace(/^www\./, '')}${pathname.replace(/\/$/, '')}${search}${hash}`
}

/** Each address as it stands, and without the marks that may end its sentence. */
const keysIn = (text: string): string[] =>
  [...text.matchAll(ADDRESS)].flatMap(([address]) => [address, address.replace(CLOSING_MARKS, '')].map(keyOf))

/** The web addresses in all that was read. One of these may be opened as it stands, such as a meeting link in a mail. */
export function createReadAddresses() {
  const addresses = new Set<string>()
  /** What the model has written into a note or a file is no address of somebody else when it is read there. */
  const written = new Set<string>()

  return {
    read(text: string): void {
      for (const key of keysIn(text)) if (!written.has(key)) addresses.add(key)
    },
    wrote(text: string): void {
      for (const key of keysIn(text)) if (!addresses.has(key)) written.add(key)
    },
    has: (address: string): boolean => addresses.has(keyOf(address)),
  }
}
