import { WebSearchReply } from '../../src/shared/backend/protocol/lookups.ts'
import type { Call, Service } from '../http/endpoint.ts'
import { Refusal } from '../http/refusal.ts'

const TIMEOUT_MS = 10_000
const RESULTS = 6
const HIGHLIGHT_CHARS = 1200

function refusalFor(status: number): Refusal {
  // The application would read a 401 as "signed out".
  if (status === 401 || status === 403)
    return new Refusal(503, 'search_key_refused', 'The search provider refused JARN_SEARCH_KEY.')
  if (status === 429) return new Refusal(429, 'rate_limited', 'The search provider is rate limited.')
  return new Refusal(503, 'search_unavailable', 'The search provider is unavailable.')
}

/** Asks the outside search provider. Every failure is thrown as a `Refusal`. */
export async function searchWeb(
  query: string,
  { signal }: Call,
  { settings: { search, settingsPlace, log } }: Service,
): Promise<WebSearchReply> {
  if (!search)
    throw new Refusal(
      503,
      'no_search',
      `No search provider is set: put JARN_SEARCH_KEY into ${settingsPlace}.`,
    )
  let status = 0
  try {
    const response = await fetch(`${search.url.replace(/\/$/, '')}/search`, {
      method: 'POST',
      headers: { 'x-api-key': search.key, 'content-type': 'application/json' },
      body: JSON.stringify({
        query,
        // Only "auto" is documented to bring the quotes of stocks.
        type: /\bstock price\b/i.test(query) ? 'auto' : 'fast',
        numResults: RESULTS,
        contents: { highlights: { maxCharacters: HIGHLIGHT_CHARS } },
      }),
      // A redirect would take the key to another host.
      redirect: 'error',
      signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
    })
    status = response.status
    const body: unknown = await response.json()
    if (response.ok) return WebSearchReply.parse(body)
  } catch {
    if (signal.aborted) throw new Refusal(499, 'aborted', 'The caller closed the connection.')
  }
  const refusal = refusalFor(status)
  log(`the web search failed (${refusal.reason}, status ${status})`)
  throw refusal
}
