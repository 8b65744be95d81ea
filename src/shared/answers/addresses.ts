import { trimmedText } from '../util/cut-text.ts'

/** Long enough for a signed address or a route on a map. A longer one is refused, because a part of it leads elsewhere. */
const URL_MAX = 4000

function addressWith(protocols: readonly string[], value: unknown): string {
  const address = trimmedText(value).replace(/^www\.(?=\S+$)/i, 'https://www.')
  return address.length <= URL_MAX && protocols.includes(URL.parse(address)?.protocol ?? '') ? address : ''
}

/** The value when it is an http or https address, else "". */
export const webAddress = (value: unknown): string => addressWith(['https:', 'http:'], value)

/** Also for pictures, which load without a click. */
export const secureAddress = (value: unknown): string => addressWith(['https:'], value)
