/*
 * Prepares the quick hosts in two separate ways: one looks up their names, the other sends each a
 * HEAD request so that a connection is open. Both ask skipReason first and log what they did or
 * why they did nothing. The HEAD requests are also held back by a shared gap of 10 minutes and by
 * a back-off of 30 minutes for a host that failed.
 */
import pMap from 'p-map'
import type { Network } from '../../../platform/network.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { QUICK_HOSTS, QUICK_USER_AGENT } from './hosts.ts'

const QUICK_DNS_CONCURRENCY = 2
const QUICK_WARM_TIMEOUT_MS = 3000
export const QUICK_WARM_MIN_GAP_MS = 10 * 60_000
export const QUICK_HOST_BACKOFF_MS = 30 * 60_000

interface WarmUpDeps {
  network: Pick<Network, 'fetch' | 'lookup'>
  /** Why nothing should be warmed now. */
  skipReason(): string | undefined
  now?(): number
  log?(line: string): void
}

/** Resolves the quick hosts' names and opens connections before an answer is needed. */
export function createQuickWarmUp({ network, skipReason, now = Date.now, log = console.log }: WarmUpDeps) {
  // Lets the first warm-up pass the gap whatever the clock says.
  let warmedAt = Number.NEGATIVE_INFINITY
  const unreachableUntil = new Map<string, number>()

  async function reaches(host: string, kind: string, call: () => Promise<unknown>): Promise<boolean> {
    const startedAt = now()
    // A rejection becomes text for the log line, so callers get false instead of an error.
    const failure = await call().then(
      () => '',
      (error) => ` failed=${messageOf(error)}`,
    )
    log(`[jarn-quick] warm host=${host} ms=${now() - startedAt} kind=${kind}${failure}`)
    return !failure
  }

  async function sendHead(host: string, reason: string): Promise<void> {
    const reached = await reaches(host, `head reason=${reason}`, () =>
      network.fetch(`https://${host}/`, {
        method: 'HEAD',
        headers: { 'user-agent': QUICK_USER_AGENT },
        signal: AbortSignal.timeout(QUICK_WARM_TIMEOUT_MS),
      }),
    )
    // Any HTTP status counts as reached, since fetch rejects only when no answer came.
    if (!reached) unreachableUntil.set(host, now() + QUICK_HOST_BACKOFF_MS)
  }

  return {
    /** Resolves to the number of names that resolved. */
    async resolveQuickHosts(): Promise<number> {
      const skip = skipReason()
      if (skip) {
        log(`[jarn-quick] warm skipped kind=dns (${skip})`)
        return 0
      }
      const resolve = (host: string) => reaches(host, 'dns', () => network.lookup(host))
      return (await pMap(QUICK_HOSTS, resolve, { concurrency: QUICK_DNS_CONCURRENCY })).filter(Boolean).length
    },

    /** Returns whether a warm-up was started. */
    warmQuickHosts(reason: string): boolean {
      if (now() - warmedAt < QUICK_WARM_MIN_GAP_MS) return false
      const hosts = QUICK_HOSTS.filter((host) => now() >= (unreachableUntil.get(host) ?? 0))
      const skip = skipReason() ?? (hosts.length === 0 ? 'hosts unreachable recently' : undefined)
      if (skip) {
        log(`[jarn-quick] warm skipped kind=head reason=${reason} (${skip})`)
        return false
      }
      // Set only when requests really start, so a skipped attempt does not use up the gap.
      warmedAt = now()
      // The caller is not kept waiting: the results only reach the log and the back-off times.
      for (const host of hosts) void sendHead(host, reason)
      return true
    },
  }
}
