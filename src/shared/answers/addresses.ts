import { trimmedText } from '../util/cut-text.ts'

const URL_MAX = 500
const IMAGE_URL_MAX = 600

function addressWith(protocols: readonly string[], value: unknown, max: number): string {
  const address = trimmedText(value, max).replace(/^www\.(?=\S+$)/i, 'https://www.')
  return protocols.includes(URL.parse(address)?.protocol ?? '') ? address : ''
}

/** The value when it is an http or https address, else "". */
export const webAddress = (value: unknown): string => addressWith(['https:', 'http:'], value, URL_MAX)

export const secureAddress = (value: unknown): string => addressWith(['https:'], value, URL_MAX)

/** Pictures load without a click, so http addresses are refused. */
export const imageAddress = (value: unknown): string => addressWith(['https:'], value, IMAGE_URL_MAX)
