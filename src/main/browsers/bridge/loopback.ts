// The bridge talks only to this machine.
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { BridgeEndpoint } from './contract.ts'

/**
 * The IPv6 entry has brackets because URL.hostname keeps them.
 */
const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']
export const WS_SCHEMES = ['ws:', 'wss:']
export const HTTP_SCHEMES = ['http:', 'https:']

/**
 * Judges the parsed host, not the text, so 127.0.0.1.evil.test does not pass. An address with a
 * user name or password is refused even on loopback.
 */
export function isLoopbackUrl(address: string, schemes: readonly string[]): boolean {
  const url = URL.parse(address)
  if (!url || url.username || url.password) return false
  // Trailing dots are cut, so "localhost." counts as "localhost".
  return schemes.includes(url.protocol) && LOOPBACK_HOSTS.includes(url.hostname.replace(/\.+$/, ''))
}

/**
 * Builds a new record from the known fields only, so anything else in the source is left behind.
 */
export function sanitizeLoopbackEndpoint(record: unknown): BridgeEndpoint | undefined {
  const { transport, browser, tabId, authToken, ...addresses } = asObject(record) ?? {}
  const [wsUrl, httpUrl] = [trimmedText(addresses.wsUrl), trimmedText(addresses.httpUrl)]
  if (transport !== 'cdp' && transport !== 'bidi') return undefined
  // A bad httpUrl sinks the whole record, while a missing one is fine.
  if (!isLoopbackUrl(wsUrl, WS_SCHEMES) || (httpUrl && !isLoopbackUrl(httpUrl, HTTP_SCHEMES)))
    return undefined
  const texts = { browser: textOr(browser, ''), tabId: textOr(tabId, ''), authToken: textOr(authToken, '') }
  return { transport, wsUrl, ...presentFields({ httpUrl, ...texts }) }
}

/** Returns undefined on any failure. A redirect is one, since it could lead off this machine. */
export async function fetchJsonWithTimeout(
  address: string,
  fetchImpl: typeof fetch,
  timeoutMs: number,
): Promise<unknown> {
  if (!isLoopbackUrl(address, HTTP_SCHEMES)) return undefined
  try {
    // The time limit also covers reading the body, as the signal stays tied to the reply.
    const reply = await fetchImpl(address, { redirect: 'error', signal: AbortSignal.timeout(timeoutMs) })
    // Awaited inside the try, so a body that is not JSON also ends as undefined.
    return reply.ok ? await reply.json() : undefined
  } catch {
    return undefined
  }
}
