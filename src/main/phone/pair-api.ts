/*
 * Posts pairing requests to the service on behalf of the signed-in user and turns refusals into a
 * `PairApiError` with a code and a status. Two of these errors arise here, before anything is
 * sent: no service address and no token.
 */
import type { PairingRequest } from '../../shared/backend/protocol/phone-pairing.ts'
import type { JsonObject } from '../../shared/util/json.ts'
import { postFunction } from '../account/edge-post.ts'
import { readJson } from '../account/session.ts'
import type { DesktopConfig } from '../config/configuration.ts'

const TIMEOUT_MS = 10_000

export class PairApiError extends Error {
  readonly code: string
  readonly status: number

  constructor(code: string, status: number) {
    super(`The pairing service refused: ${code}`)
    this.code = code
    this.status = status
  }
}

export interface PhoneBackend extends Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'> {
  /** Returns null when signed out. */
  getAccessToken(): Promise<string | null | undefined>
}

export type PairApi = (request: PairingRequest) => Promise<JsonObject>

/**
 * The general sign-in message gives way to a more exact `code` if there is one; otherwise `error`
 * comes first. An empty reply with status 500 gives the code "500".
 */
function refusalOf({ error, code }: JsonObject, status: number): PairApiError {
  const said = error === 'Sign in required' ? (code ?? error) : (error ?? code)
  return new PairApiError(String(said || status), status)
}

/** Creates the client of the pairing service. It rejects with a `PairApiError` when the service refuses. */
export function createPairApi(backend: PhoneBackend): PairApi {
  return async function pairApi(request) {
    if (!backend.supabaseUrl) throw new PairApiError('not_configured', 0)
    // A token that can't be fetched counts as being signed out.
    const token = await backend.getAccessToken().catch(() => null)
    if (!token) throw new PairApiError('auth_required', 401)
    const response = await postFunction(backend, 'companion-pair', request, { token, timeoutMs: TIMEOUT_MS })
    const reply = (await readJson(response)) ?? {}
    if (!response.ok) throw refusalOf(reply, response.status)
    return reply
  }
}
