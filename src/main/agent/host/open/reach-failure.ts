import type { Network } from '../../../../platform/network.ts'
import { probeTarget } from '../../../desktop/apps/site-reachability.ts'
import { probeSiteReachable } from '../../../network/site-probe.ts'

/**
 * The failures after which every browser shows an error page. A slow site may still open, and the user may have
 * accepted a certificate that Jarn does not trust.
 */
const FAILURES: Record<string, string> = {
  dns: 'site_not_found',
  refused: 'site_refused',
  offline: 'offline',
}

/** Returns the error of an address that the browser cannot reach. A browser may try https in place of http. */
export async function reachFailure(
  network: Pick<Network, 'fetch' | 'isOnline'>,
  address: string,
): Promise<string | undefined> {
  // Browsers take every name under "localhost" for this computer, but its resolver may not know them.
  const origin = probeTarget(address).replace(/^(https?:\/\/)[^/:]+\.(?=localhost[:/])/, '$1')
  if (!origin) return undefined
  const secure = origin.replace(/^http:(?=\/\/[^:]+\/$)/, 'https:')
  const replies = await Promise.all(
    [...new Set([origin, secure])].map((each) => probeSiteReachable(network, each)),
  )
  return replies.some(({ reachable }) => reachable) ? undefined : FAILURES[replies[0]?.reason ?? '']
}
