/*
 * Turns an address from the user into plain text or a reason for failure. The name is judged
 * before any look-up, guardedFetch then checks the addresses behind it, and both steps repeat for
 * each redirect because redirects are followed by hand here. The first response that is no
 * redirect goes to readPage, which refuses by status, type and size before it extracts and cuts
 * the text.
 */
import type { Network } from '../../platform/network.ts'
import { htmlToText } from '../../shared/page-text/html-to-text.ts'
import { normalizeText } from '../../shared/page-text/normalize-text.ts'
import { readCapped } from '../../shared/page-text/read-capped.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'
import { PRIVATE_DESTINATION } from './destination.ts'
import { BlockedDestinationError, guardedFetch } from './guarded-fetch.ts'
import { isSignInPage } from './sign-in-page.ts'

const MAX_URL_CHARS = 2000
const NAMED_SOURCE_TIMEOUT_MS = 10_000
const NAMED_SOURCE_MAX_REDIRECTS = 4
export const NAMED_SOURCE_MAX_BYTES = 2 * 1024 * 1024
export const NAMED_SOURCE_MAX_TEXT_CHARS = 40_000
const ACCEPT = 'text/html,text/plain;q=0.9,*/*;q=0.1'
const TEXT_TYPE = /^(?:text\/|application\/(?:json|xml|[\w.-]+\+(?:json|xml))\b)/i
const NOT_A_PUBLIC_NAME =
  /^[\d.]+$|^0x|^[^.]*$|[^a-z\d.-]|\.(?:localhost|local|internal|lan|home|corp|intranet|test|invalid|example|onion)$/

export type NamedSourceFailure = 'bad-url' | 'unreachable' | 'needs-sign-in' | 'too-large'

export type NamedSourceResult =
  { ok: true; text: string; finalUrl: string; truncated?: true } | { ok: false; reason: NamedSourceFailure }

const failed = (reason: NamedSourceFailure): NamedSourceResult => ({ ok: false, reason })

/** Accepts only a web address that names a public host by name. */
function publicHttpUrl(value: unknown): URL | null {
  const url = typeof value === 'string' && value.length <= MAX_URL_CHARS ? URL.parse(value.trim()) : null
  // The port is empty when it is the scheme's default, so http with :80 passes and :8080 does not.
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password || url.port) return null
  const host = url.hostname.replace(/\.$/, '')
  if (NOT_A_PUBLIC_NAME.test(host)) return null
  return Object.assign(url, { hostname: host, hash: '' })
}

function refusalOf({ status, headers }: Response): NamedSourceFailure | undefined {
  if (status === 401 || status === 403) return 'needs-sign-in'
  const type = headers.get('content-type')?.trim()
  if (status !== 200 || (type && !TEXT_TYPE.test(type))) return 'unreachable'
  return Number(headers.get('content-length')) > NAMED_SOURCE_MAX_BYTES ? 'too-large' : undefined
}

async function readPage(response: Response, finalUrl: string): Promise<NamedSourceResult> {
  const refusal = refusalOf(response)
  if (refusal) {
    await response.body?.cancel()
    return failed(refusal)
  }
  // The extra byte tells a page of exactly the limit from a longer one.
  const body = await readCapped(response, NAMED_SOURCE_MAX_BYTES + 1)
  if (Buffer.byteLength(body) > NAMED_SOURCE_MAX_BYTES) return failed('too-large')
  const isHtml =
    /html/i.test(response.headers.get('content-type') ?? '') || /^\s*<(?:!doctype|html)/i.test(body)
  const whole = normalizeText(isHtml ? htmlToText(body) : body).trim()
  if (!whole) return failed('unreachable')
  const text = cutCharsSafe(whole, NAMED_SOURCE_MAX_TEXT_CHARS)
  return { ok: true, text, finalUrl, ...(text !== whole && { truncated: true }) }
}

/** Reads the text of a public page that the user named. Every hop is checked before it is fetched. Never rejects. */
export async function fetchNamedSource(
  rawUrl: unknown,
  network: Pick<Network, 'lookup' | 'connect'>,
): Promise<NamedSourceResult> {
  let url = publicHttpUrl(rawUrl)
  if (!url) return failed('bad-url')
  const hopFetch = guardedFetch(network, { allowHttp: true })
  // One signal serves all hops, so the ten seconds cover the whole chain and the reading of the
  // body.
  const signal = AbortSignal.timeout(NAMED_SOURCE_TIMEOUT_MS)
  let hop = 0
  try {
    // Hops 0 to 4 make at most five requests, so four redirects are followed.
    for (; url && hop <= NAMED_SOURCE_MAX_REDIRECTS; hop++) {
      const response: Response = await hopFetch(url, {
        redirect: 'manual',
        headers: { accept: ACCEPT },
        signal,
      })
      // The await keeps a failure during reading inside this try.
      if (response.status < 300 || response.status > 399) return await readPage(response, url.href)
      await response.body?.cancel()
      const location = response.headers.get('location')
      // A relative location is resolved against the current address. A missing or refused one
      // gives null, which ends the loop.
      const next: URL | null = location ? publicHttpUrl(URL.parse(location, url.href)?.href) : null
      if (next && isSignInPage(next) && !isSignInPage(url)) return failed('needs-sign-in')
      url = next
    }
  } catch (error) {
    // Only the address that the user named can be a bad one. A private address behind a redirect,
    // a failed look-up or a timeout ends as unreachable.
    if (hop === 0 && error instanceof BlockedDestinationError && error.message === PRIVATE_DESTINATION)
      return failed('bad-url')
  }
  return failed('unreachable')
}
