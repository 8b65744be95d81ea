import { asObject } from '../../../shared/util/json.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { parseWebAddress } from './web-address.ts'

const REACH_WAIT_MS = 800
const URL_MAX = 8192
/** A site that is only slow may still open. */
const REACH_REASONS: ReadonlySet<unknown> = new Set(['dns', 'offline', 'refused', 'tls'])

/** Returns the address to probe for a site, or an empty string when it is not a site. */
export function probeTarget(raw: unknown): string {
  const address = typeof raw === 'string' ? raw.trim().slice(0, URL_MAX) : ''
  const isWeb = /^https?:\/\//i.test(address)
  // "localhost:3000" has a port, "mailto:mara" a scheme.
  if (!address || (!isWeb && /^[a-z][a-z\d+.-]*:(?!\d)/i.test(address))) return ''
  const url = parseWebAddress(address)
  return url ? `${url.origin}/` : ''
}

/** Wraps the handler that opens an address, so that its result reports an unreachable site. */
export function withReachability(
  probe: (origin: string) => Promise<{ reachable: boolean; reason?: string }>,
  waitMs = REACH_WAIT_MS,
) {
  return <Event>(handler: (event: Event, payload: unknown) => unknown) =>
    async (event: Event, payload: unknown): Promise<unknown> => {
      const origin = probeTarget(asObject(payload)?.url)
      const probing = origin ? probe(origin).catch(() => null) : undefined
      const result = await handler(event, payload)
      const record = asObject(result)
      if (!probing || record?.ok !== true) return result
      const verdict = await settledWithin(probing, waitMs, null)
      if (!verdict || verdict.reachable || !REACH_REASONS.has(verdict.reason)) return result
      return { ...record, reachable: false, reachReason: verdict.reason }
    }
}
