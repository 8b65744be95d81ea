import type { Network } from '../../../../platform/network.ts'
import { probeSiteReachable } from '../../../network/site-probe.ts'

const PROBE_SITES = ['https://captive.apple.com/', 'https://www.cloudflare.com/']
const PROBE_TIMEOUT_MS = 1500

/** Tells a computer without internet from a backend that is down. */
export async function macOffline(network: Pick<Network, 'isOnline' | 'fetch'>): Promise<boolean> {
  try {
    if (!network.isOnline()) return true
  } catch {
    // The probes decide.
  }
  const probes = PROBE_SITES.map((site) => probeSiteReachable(network, site, PROBE_TIMEOUT_MS))
  return Promise.any(probes.map(async (probe) => (await probe).reachable || Promise.reject())).then(
    () => false,
    () => true,
  )
}
