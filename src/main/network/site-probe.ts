/*
 * Checks whether the web server behind an address answers and sorts a failure into a short reason.
 * The request goes to the root of the origin, so the path and query aren't sent. A rejected fetch
 * is matched against the patterns in their order.
 */
import type { Network } from '../../platform/network.ts'
import { asObject } from '../../shared/util/json.ts'

const TIMEOUT_MS = 2500

/** Matches the error codes of both Node and Chromium. */
const REASONS = [
  ['dns', /ENOTFOUND|EAI_AGAIN|getaddrinfo|ERR_NAME_NOT_RESOLVED|name not resolved|dns/i],
  ['refused', /ECONNREFUSED|ERR_CONNECTION_REFUSED/i],
  ['timeout', /AbortError|timed?[ _]?out/i],
  ['tls', /CERT|SSL|TLS/i],
  ['offline', /ERR_INTERNET_DISCONNECTED|ENETUNREACH|offline/i],
] as const

export interface SiteProbe {
  reachable: boolean
  ms: number
  /** Absent for a site that answered. */
  reason?: (typeof REASONS)[number][0] | 'other'
}

/** Whether the site of an address answers at all; any HTTP status counts. Never rejects. */
export async function probeSiteReachable(
  network: Pick<Network, 'fetch' | 'isOnline'>,
  address: string,
  timeoutMs = TIMEOUT_MS,
): Promise<SiteProbe> {
  const url = URL.parse(address)
  if (!url) return { reachable: false, ms: 0, reason: 'other' }
  // Other schemes, such as `file:`, aren't requested and count as reachable after 0 ms.
  if (!/^https?:$/.test(url.protocol)) return { reachable: true, ms: 0 }
  const start = performance.now()
  const ms = () => Math.round(performance.now() - start)
  try {
    await network.fetch(`${url.origin}/`, {
      method: 'HEAD',
      redirect: 'manual',
      credentials: 'omit',
      cache: 'no-store',
      signal: AbortSignal.timeout(timeoutMs),
    })
    return { reachable: true, ms: ms() }
  } catch (error) {
    // This comes before the patterns, since a failed lookup while offline would otherwise be
    // reported as `dns`.
    if (!network.isOnline()) return { reachable: false, ms: ms(), reason: 'offline' }
    const { code, cause } = asObject(error) ?? {}
    // Node's fetch puts the network code in `cause`, so the patterns must see that too.
    const text = [error, code, asObject(cause)?.code, asObject(cause)?.message].join(' ')
    return {
      reachable: false,
      ms: ms(),
      reason: REASONS.find(([, pattern]) => pattern.test(text))?.[0] ?? 'other',
    }
  }
}
