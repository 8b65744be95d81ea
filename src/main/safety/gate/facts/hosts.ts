import { parse } from 'tldts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

export const HOST_LIKE_RE = /^(?:[a-z\d-]+\.)+[a-z\d-]+$/

/** The form in which hosts are compared: lower case, without a port and without trailing dots. */
export function normalizeHostname(host = ''): string {
  const name = host.trim().toLowerCase()
  return trimEndChars(name.replace(/^(\[.*\]|[^:]*):\d+$/, '$1'), '.')
}

export const isLoopbackHost = (host: string): boolean =>
  /^(?:localhost|127(?:\.\d{1,3}){3}|::1|\[::1\])$/.test(host)

export const matchesHostSuffix = (host: string, domain: string): boolean =>
  host === domain || host.endsWith(`.${domain}`)

/** Multi-tenant hosting suffixes count as public ones, so two customers of one host are different sites. */
export const parseHost = (host: string) => parse(host, { allowPrivateDomains: true })

function registrableDomain(host: string): string | null {
  const name = normalizeHostname(host)
  return HOST_LIKE_RE.test(name) ? parseHost(name).domain : null
}

/** Strictly, hosts align when they differ at most by "www."; loosely, when they share a registrable domain. */
export function hostsAlign(one: string, other: string, loose = false): boolean {
  const [a, b] = [normalizeHostname(one), normalizeHostname(other)]
  if (!a || !b) return false
  if (a === b) return true
  const bare = a.replace(/^www\./, '')
  if (bare === b.replace(/^www\./, '') && registrableDomain(bare)) return true
  const domain = loose && registrableDomain(a)
  return !!domain && domain === registrableDomain(b)
}
