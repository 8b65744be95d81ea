import type { Network } from '../../platform/network.ts'
import { asObject } from '../../shared/util/json.ts'

const PROBE_TIMEOUT_MS = 3000

/** Matches the error codes of both Node and Chromium. */
const REASONS = [
  ['dns', /ENOTFOUND|NAME_NOT_RESOLVED/],
  ['refused', /ECONNREFUSED|CONNECTION_REFUSED/],
  ['timeout', /Timeout|TIMED_?OUT/],
  ['tls', /CERT|SSL|TLS/],
  ['offline', /INTERNET_DISCONNECTED|ENETUNREACH/],
] as const

/** Whether a site answers at all; any HTTP status counts. Never rejects. */
export async function probeSiteReachable(
  network: Pick<Network, 'fetch' | 'isOnline'>,
  origin: string,
): Promise<{ reachable: boolean; reason?: string }> {
  try {
    const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS)
    await network.fetch(origin, { method: 'HEAD', credentials: 'omit', cache: 'no-store', signal })
    return { reachable: true }
  } catch (error) {
    if (!network.isOnline()) return { reachable: false, reason: 'offline' }
    const text = `${error} ${asObject(asObject(error)?.cause)?.code}`
    return { reachable: false, reason: REASONS.find(([, pattern]) => pattern.test(text))?.[0] ?? 'other' }
  }
}
