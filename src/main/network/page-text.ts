/*
 * Fetches an address hop by hop and turns the final answer into bounded text. Redirects are
 * followed here, so each new address passes through the given fetch again. JSON and plain text are
 * kept as they came, while HTML goes through describePage with the last address as its base.
 */
import { readCapped } from '../../shared/page-text/read-capped.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'
import { describePage } from './describe-page.ts'

const TIME_LIMIT_MS = 10_000
/**
 * Four redirects mean at most five requests.
 */
const HOPS_MAX = 4
const PAGE_MAX_BYTES = 1024 * 1024
const TEXT_MAX = 20_000
const ACCEPT = 'text/html,text/plain;q=0.9,application/json;q=0.8'
const VERBATIM_TYPE = /application\/(?:[\w.-]+\+)?json|text\/(?:plain|markdown|csv)/
/**
 * An answer without a content type is read as HTML.
 */
const HTML_TYPE = /^$|text\/html|application\/xhtml/

async function bodyText(response: Response, address: string): Promise<string | null> {
  const type = response.headers.get('content-type')?.toLowerCase() ?? ''
  if (!response.ok || !(VERBATIM_TYPE.test(type) || HTML_TYPE.test(type))) {
    await response.body?.cancel()
    return null
  }
  const body = await readCapped(response, PAGE_MAX_BYTES)
  const text = cutCharsSafe(VERBATIM_TYPE.test(type) ? body : describePage(body, address), TEXT_MAX)
  return text.trim() ? text : null
}

/** Reads one public page without a browser; null for every failure. Pass a `guardedFetch`, which checks each hop. */
export async function fetchPageText(
  url: string,
  stop: AbortSignal,
  guarded: typeof fetch,
): Promise<string | null> {
  // One deadline covers all hops and the reading of the body.
  const signal = AbortSignal.any([stop, AbortSignal.timeout(TIME_LIMIT_MS)])
  try {
    let address = url
    for (let hop = 0; hop <= HOPS_MAX; hop++) {
      const response = await guarded(address, { redirect: 'manual', headers: { accept: ACCEPT }, signal })
      if (response.status < 300 || response.status > 399) return await bodyText(response, address)
      // The body of a redirect is not needed, and cancelling it frees the connection.
      await response.body?.cancel()
      const location = response.headers.get('location')
      if (!location) return null
      address = new URL(location, address).href
    }
    return null
  } catch {
    return null
  }
}
