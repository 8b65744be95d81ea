/*
 * Finds the icon of a site and returns it with a week of public caching, or a 404 if there is
 * none.
 */
import { z } from 'zod'
import { findFavicon } from '../favicons/find-favicon.ts'
import { fetchPublic } from '../favicons/public-fetch.ts'
import { open, readQuery } from '../http/endpoint.ts'
import { Refusal } from '../http/refusal.ts'

const SEARCH_TIMEOUT_MS = 8000
const CACHE_SECONDS = 7 * 24 * 60 * 60

/**
 * Query values are text, so the size is coerced to a number before its range is checked.
 */
const Query = z.object({
  domain: z.string().max(253).regex(z.regexes.domain),
  sz: z.coerce.number().int().min(16).max(256).default(32),
})

/** Open to anyone, since an image element sends no key. */
export const GET = open(async (call) => {
  const { domain, sz } = readQuery(call, Query)
  // One signal serves all fetches of a search, so the limit covers their sum. A caller who leaves
  // ends it too.
  const signal = AbortSignal.any([call.signal, AbortSignal.timeout(SEARCH_TIMEOUT_MS)])
  const icon = await findFavicon(domain, sz, (url) => fetchPublic(url, signal))
  if (!icon) throw new Refusal(404, 'not_found', 'That site has no icon.')
  return {
    headers: {
      'content-type': icon.type,
      'cache-control': `public, max-age=${CACHE_SECONDS}`,
      'x-content-type-options': 'nosniff',
    },
    body: icon.body,
  }
})
