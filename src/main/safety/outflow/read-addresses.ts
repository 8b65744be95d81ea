import { ADDRESS_REST } from '../../../shared/util/address-pattern.ts'
import { webAddress } from './places.ts'

const ADDRESS = new RegExp(`https?://${ADDRESS_REST}`, 'gi')
/** An app may show such a text as a link. */
const WITHOUT_SCHEME = new RegExp(
  String.raw`(?<![\w.-])(?:[\w-]{1,63}\.){1,9}[a-z]{2,}(?::\d+)?[/?#]${ADDRESS_REST}`,
  'gi',
)
const CLOSING_MARKS = /[.,;:!?*_|]+$/

/** The addresses in what is sent. A line that begins with one may belong to it as a whole, and needs no scheme. */
export const addressesIn = (text: string): string[] =>
  text.split('\n').flatMap((line) => (webAddress(line) ? [line.trim()] : (line.match(ADDRESS) ?? [])))

/** Returns undefined for a text that is no address, such as "https://...". */
function keyOf(address: string): string | undefined {
  const url = webAddress(address)
  return url
    ? `${url.host.replace(/^www\./, '')}${url.pathname.replace(/\/$/, '')}${url.search}${url.hash}`
    : undefined
}

/** Each address as it stands, and without the marks that may end its sentence. */
const keysIn = (text: string, pattern = ADDRESS): string[] =>
  (text.match(pattern) ?? []).flatMap((address) =>
    [address, address.replace(CLOSING_MARKS, '')].flatMap((each) => keyOf(each) ?? []),
  )

/** The web addresses in all that was read. One of these may be opened as it stands, such as a meeting link in a mail. */
export function createReadAddresses() {
  const addresses = new Set<string>()
  /** What the model has written into a note or a file is no address of somebody else when it is read there. */
  const written = new Set<string>()
  /** It may have written the rest of an address later. A host alone says nothing. */
  const isWritten = (key: string) =>
    written.has(key) || [...written].some((start) => /[/?#]./.test(start) && key.startsWith(start))

  return {
    read(text: string): void {
      for (const key of keysIn(text)) if (!isWritten(key)) addresses.add(key)
    },
    wrote(text: string): void {
      for (const key of [...keysIn(text), ...keysIn(text, WITHOUT_SCHEME)])
        if (!addresses.has(key)) written.add(key)
    },
    has(address: string): boolean {
      const key = keyOf(address)
      return key !== undefined && addresses.has(key)
    },
  }
}
