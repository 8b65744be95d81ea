import type { Network } from '../../../../platform/network.ts'

const PROBE_SITES = ['https://captive.apple.com/', 'https://www.cloudflare.com/']
const PROBE_TIMEOUT_MS = 1500

/** Tells a computer without internet from a backend that is down. */
export async function macOffline({ isOnline, fetch }: Pick<Network, 'isOnline' | 'fetch'>): Promise<boolean> {
  try {
    if (!isOnline()) return true
  } catch {
    // The probes decide.
  }
  const probe = (site: string) =>
    fetch(site, {
      method: 'HEAD',
      redirect: 'manual',
      credentials: 'omit',
      cache: 'no-store',
      signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
    })
  return Promise.any(PROBE_SITES.map(probe)).then(
    () => false,
    () => true,
  )
}
