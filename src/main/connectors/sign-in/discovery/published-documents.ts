import type { JsonObject } from '../../../../shared/util/json.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { discard } from '../../../backend/call-frame.ts'
import { readJsonObject } from '../../../backend/reply-text.ts'

const TIMEOUT_MS = 10_000
const MAX_BYTES = 1_000_000

export const isHttps = (address: unknown): address is string =>
  typeof address === 'string' && URL.parse(address)?.protocol === 'https:'

/** Where a document about this address may be: with the address's path first, then for the whole host. */
export function wellKnownAddresses(address: string, name: string): string[] {
  const { origin, pathname } = new URL(address)
  const ofHost = `${origin}/.well-known/${name}`
  const path = trimEndChars(pathname, '/')
  return path ? [ofHost + path, ofHost] : [ofHost]
}

/** Returns null when there is no such document, or none that can be read. */
export async function fetchDocument(send: typeof fetch, address: string): Promise<JsonObject | null> {
  try {
    const response = await send(address, {
      headers: { Accept: 'application/json' },
      redirect: 'error',
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
    if (response.ok) return await readJsonObject(response, MAX_BYTES)
    discard(response)
    return null
  } catch {
    return null
  }
}
