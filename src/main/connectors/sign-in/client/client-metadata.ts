/*
 * Asks for a client metadata document at its own address and remembers the answer for a time.
 * `isLive` turns every failure into `false`, and the check that `createClientMetadataCheck`
 * returns keeps one answer for each address.
 */
import { discard } from '../../../backend/call-frame.ts'
import { readJsonObject } from '../../../backend/reply-text.ts'
import { isHttps } from '../discovery/published-documents.ts'

export const CIMD_OK_TTL_MS = 6 * 60 * 60_000
/**
 * Shorter than for a success, so that a passing failure is soon forgotten.
 */
export const CIMD_MISS_TTL_MS = 5 * 60_000
const TIMEOUT_MS = 5000
const MAX_BYTES = 100_000
/**
 * Takes `application/json; charset=utf-8` and `application/ld+json`, but not `text/json`.
 */
const JSON_TYPE = /^application\/(?:json|[^;]+\+json)\s*(?:;|$)/i

async function isLive(send: typeof fetch, address: string): Promise<boolean> {
  if (!isHttps(address)) return false
  try {
    const response = await send(address, {
      headers: { Accept: 'application/json' },
      redirect: 'error',
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
    if (response.ok && JSON_TYPE.test(response.headers.get('content-type') ?? ''))
      return (await readJsonObject(response, MAX_BYTES))?.client_id === address
    discard(response)
  } catch {
    // The document can't be read, so no service could read it either.
  }
  return false
}

/** Creates the check whether Jarn's client metadata document can be read at its address. */
export function createClientMetadataCheck(now = Date.now) {
  const answers = new Map<string, { live: boolean; until: number }>()
  return async function clientMetadataLive(send: typeof fetch, address: string): Promise<boolean> {
    const known = answers.get(address)
    // An answer whose time is just up is asked for again.
    if (known && known.until > now()) return known.live
    const live = await isLive(send, address)
    answers.set(address, { live, until: now() + (live ? CIMD_OK_TTL_MS : CIMD_MISS_TTL_MS) })
    return live
  }
}
