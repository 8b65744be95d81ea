import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { discard } from '../../backend/call-frame.ts'
import { ConnectorAuthError } from '../contract/errors.ts'
import type { CheckedKey, VendorServices } from '../contract/vendor-service.ts'
import { errorReason } from './error-reason.ts'

const MAX_KEY_CHARS = 512
const MAX_FIELDS_CHARS = 16_384
const MAX_FIELD_CHARS = 4096
const VERIFY_TIMEOUT_MS = 10_000
const REVOKE_TIMEOUT_MS = 8000

/** The services whose keys can revoke themselves, by their endpoints. */
const SELF_REVOKE = new Map([['vercel', { method: 'DELETE', path: '/v3/user/tokens/current' }]])

export interface PastedKeysDeps {
  vendors: VendorServices
  fetchFor(entry: ConnectorCatalogEntry): typeof fetch
  /** Opens an MCP server with the key, and returns its reply. */
  probe(send: typeof fetch, endpoint: string, key: string): Promise<Response>
  /** What to tell the user of the status with which a key was checked. */
  problem(service: string, status: number, isMcp: boolean): ConnectorAuthError | undefined
}

const doesNotWork = () => new ConnectorAuthError('That key did not work.', 'token')

/** Reads the pasted values of a key that is made of several. */
function readFields({ name, staticKey }: ConnectorCatalogEntry, pasted: string): Record<string, string> {
  const typed = asObject(parseJson(pasted))
  if (!typed) throw new ConnectorAuthError(`Fill in every field to connect ${name}.`, 'unsupported')
  const values = (staticKey?.fields ?? []).map(({ id, label }) => {
    const value = typeof typed[id] === 'string' ? typed[id].trim() : ''
    if (!value) throw new ConnectorAuthError(`Fill in ${label} to connect ${name}.`, 'unsupported')
    if (value.length > MAX_FIELD_CHARS) throw new ConnectorAuthError(`${label} is too long.`, 'token')
    return [id, value]
  })
  return Object.fromEntries(values)
}

/** Checks the keys that users paste, and revokes them where a service lets us. */
export function createPastedKeys({ vendors, fetchFor, probe, problem }: PastedKeysDeps) {
  /** Returns undefined when there is no way to check a key of this service. */
  function ask(entry: ConnectorCatalogEntry, key: string): Promise<Response> | undefined {
    const send = fetchFor(entry)
    const { verifyUrl = '', mcp } = entry.staticKey ?? {}
    if (verifyUrl.startsWith('https://'))
      return send(verifyUrl, {
        headers: { Authorization: `Bearer ${key}`, Accept: 'application/json' },
        redirect: 'error',
        signal: AbortSignal.timeout(VERIFY_TIMEOUT_MS),
      })
    return mcp || entry.origin === 'custom' ? probe(send, entry.endpoint, key) : undefined
  }

  return {
    /** Throws `ConnectorAuthError` for a key that does not work. */
    async check(entry: ConnectorCatalogEntry, pasted: string): Promise<CheckedKey> {
      const { name, staticKey } = entry
      if (staticKey?.fields?.length) {
        if (pasted.length > MAX_FIELDS_CHARS) throw doesNotWork()
        const checkKey = vendors.get(entry.id)?.checkKey
        if (!checkKey)
          throw new ConnectorAuthError(`Jarn does not know how to connect ${name}.`, 'unsupported')
        return checkKey(readFields(entry, pasted), { fetch: fetchFor(entry) })
      }

      if (/\s/.test(pasted) || pasted.length > MAX_KEY_CHARS) throw doesNotWork()
      let status: number | undefined
      try {
        const response = await ask(entry, pasted)
        if (response) discard(response)
        status = response?.status
      } catch {
        throw new ConnectorAuthError(`Could not reach ${name} to check the key.`, 'timeout')
      }
      const refused = status !== undefined && problem(name, status, !staticKey?.verifyUrl)
      if (refused) {
        console.warn(
          `[connectors] key check failed service=${entry.id} http=${status} reason=${errorReason(refused)}`,
        )
        throw refused
      }
      return { secret: pasted }
    },

    /** Returns whether the service revoked the key. Never rejects. */
    async revoke(entry: ConnectorCatalogEntry, key: string): Promise<boolean> {
      const call = entry.staticKey?.revoke === 'vendor-api' ? SELF_REVOKE.get(entry.id) : undefined
      const address = call && trimEndChars(entry.endpoint, '/') + call.path
      if (!address?.startsWith('https://') || !key.trim()) return false
      try {
        const response = await fetchFor(entry)(address, {
          method: call!.method,
          headers: { Authorization: `Bearer ${key.trim()}`, Accept: 'application/json' },
          redirect: 'error',
          signal: AbortSignal.timeout(REVOKE_TIMEOUT_MS),
        })
        discard(response)
        return response.ok
      } catch {
        return false
      }
    },
  }
}
