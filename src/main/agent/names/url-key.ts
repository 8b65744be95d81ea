import { isIP } from 'node:net'
import { parse } from 'tldts'

export interface UrlKey {
  /** In lower case, with its port and without a leading "www.". */
  host: string
  /** Without trailing slashes; empty for the root. */
  path: string
}

/** "localhost:3000" is a host and a port, not a scheme. */
const SCHEME = /^[a-z][a-z\d+.-]*:(?!\d+(?:[/?#]|$))/i
/** File extensions that are also top-level domains. ".pl" is left out: its sites are opened far more often than its files. */
const FILE_NAME = /^(?!www\.)[^/]+\.(?:md|py|sh|rs|zip|mov|ps)$/i

/** Parses an address, reading one without a scheme as https. */
export function parseAddress(text: string): URL | null {
  const address = text.trim()
  return address ? URL.parse(SCHEME.test(address) ? address : `https://${address}`) : null
}

/** The key by which two web addresses are compared. Query and fragment play no part. */
export function urlKey(text: string): UrlKey | null {
  const url = parseAddress(text)
  const host = url?.host.toLowerCase().replace(/^www\./, '')
  return url && host ? { host, path: url.pathname.replace(/\/+$/, '') } : null
}

/** Whether a target is written as a web address rather than an app or file name. */
export function looksLikeUrl(text: string): boolean {
  const target = text.trim()
  if (/^https?:\/\//i.test(target)) return true
  if (/^[~./\\]|[\s@]/.test(target) || SCHEME.test(target) || FILE_NAME.test(target)) return false
  const { hostname, isIcann } = parse(target)
  if (!hostname) return false
  // Some suffixes, such as "gov.uk", are sites themselves.
  return (
    /(?:^|\.)localhost$|\.local$/.test(hostname) ||
    isIP(hostname) > 0 ||
    (!!isIcann && hostname.includes('.'))
  )
}

/** Whether an address carries more than a host and a path. */
export function urlRest(text: string): boolean {
  const url = parseAddress(text)
  return !!url && url.search + url.hash + url.username !== ''
}

/** Equal for two addresses of the same page; empty for a text that is no address. */
export function placeKey(text: string): string {
  const key = urlKey(text)
  return key ? key.host + key.path : ''
}

/** The same with the query, which may choose another search or video. */
export const pageKey = (text: string): string => placeKey(text) + (parseAddress(text)?.search ?? '')
