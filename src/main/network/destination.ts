import { isIP } from 'node:net'
import type { Network } from '../../platform/network.ts'
import { isLocalName, isPrivateAddress, LOOPBACK_HOSTS, withoutBrackets } from './private-address.ts'

export const PRIVATE_DESTINATION = 'This server sent an address on your own network. Jarn stopped.'
export const UNUSABLE_DESTINATION = 'This server sent an address Jarn cannot use.'
export const SERVER_NOT_FOUND = 'Jarn could not find that server. Check the address.'

/** Proxies such as Clash answer every look-up with an address of 198.18.0.0/15, and know themselves where it leads. */
const PROXY_ADDRESS = /^198\.1[89]\./

export interface DestinationOptions extends Pick<Network, 'lookup'> {
  allowLoopback?: boolean
  /** For pages that are read without credentials. */
  allowHttp?: boolean
}

/** Connect only to `addresses`: a second look-up could give a private address. */
export type CheckedDestination = { addresses: string[]; problem?: undefined } | { problem: string }

/** Accepts only web addresses (by default https) whose host is public under every address that it resolves to. */
export async function checkDestination(
  address: unknown,
  options: DestinationOptions,
): Promise<CheckedDestination> {
  const url = typeof address === 'string' ? URL.parse(address) : null
  if (!url || url.username || url.password) return { problem: UNUSABLE_DESTINATION }
  const host = withoutBrackets(url.hostname)
  if (LOOPBACK_HOSTS.includes(url.hostname)) {
    if (!options.allowLoopback) return { problem: PRIVATE_DESTINATION }
    if (!/^https?:$/.test(url.protocol)) return { problem: UNUSABLE_DESTINATION }
    return { addresses: isIP(host) ? [host] : ['127.0.0.1', '::1'] }
  }
  if (url.protocol !== 'https:' && !(options.allowHttp && url.protocol === 'http:'))
    return { problem: UNUSABLE_DESTINATION }
  if (!isIP(host) && isLocalName(host)) return { problem: PRIVATE_DESTINATION }
  if (isIP(host)) return isPrivateAddress(host) ? { problem: PRIVATE_DESTINATION } : { addresses: [host] }
  const addresses = await options.lookup(host).catch(() => [])
  if (addresses.length === 0) return { problem: SERVER_NOT_FOUND }
  const isRefused = (each: string) => !isIP(each) || (isPrivateAddress(each) && !PROXY_ADDRESS.test(each))
  return addresses.some(isRefused) ? { problem: PRIVATE_DESTINATION } : { addresses }
}

/** Why the address may not be fetched; undefined when it may. To fetch it, use `guardedFetch`. */
export async function destinationProblem(
  address: unknown,
  options: DestinationOptions,
): Promise<string | undefined> {
  return (await checkDestination(address, options)).problem
}
