import { untilAborted } from '../../shared/util/until-aborted.ts'
import type { SupabaseAuth } from '../account/auth-client.ts'
import type { DesktopConfig } from '../config/configuration.ts'

const CLIENT_VERSION_HEADER = 'x-jarn-client-version'
const UNAUTHORIZED = 401

/** The dependencies of every client of the backend's functions. */
export interface EdgeClientDeps extends Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'> {
  /** Returns null when signed out. */
  getAccessToken(): Promise<string | null | undefined>
  /** A fresh token in place of one that the backend refused. */
  refresh?(rejectedAccessToken: string): Promise<string | null>
  fetchImpl?: typeof fetch
  now?(): number
}

/** Creates backend access for the signed-in user. */
export function createEdgeAccess(
  { supabaseUrl, supabaseAnonKey }: DesktopConfig,
  auth: Pick<SupabaseAuth, 'getCurrentSession' | 'refreshAfterUnauthorized'>,
): EdgeClientDeps {
  return {
    supabaseUrl,
    supabaseAnonKey,
    getAccessToken: async () => (await auth.getCurrentSession())?.access_token,
    refresh: (rejected) => auth.refreshAfterUnauthorized(rejected),
  }
}

let clientAppVersion = ''

/** Call once at start-up, so that requests carry the application's version. */
export function setClientAppVersion(version: string): void {
  clientAppVersion = version
}

interface EdgeAuthHeaders extends Record<string, string> {
  apikey: string
  Authorization: string
}

/** The headers of every function call. Signed-out callers use the public key alone. */
export async function edgeAuthHeaders(
  anonKey: string,
  getAccessToken?: EdgeClientDeps['getAccessToken'],
): Promise<EdgeAuthHeaders> {
  let token: string | null | undefined
  try {
    token = await getAccessToken?.()
  } catch {
    // Treated as signed out.
  }
  return {
    apikey: anonKey,
    Authorization: `Bearer ${token || anonKey}`,
    ...(clientAppVersion && { [CLIENT_VERSION_HEADER]: clientAppVersion }),
  }
}

export interface AuthedRequest {
  method?: 'GET'
  headers?: Record<string, string>
  body?: string | Uint8Array<ArrayBuffer>
  signal: AbortSignal
}

/**
 * Posts as the signed-in user. A call refused because of the token is replayed once with a fresh one; without
 * a fresh token the refusal is returned.
 */
export async function fetchAuthed(
  { supabaseAnonKey, getAccessToken, refresh, fetchImpl = fetch }: EdgeClientDeps,
  address: string,
  { method, headers, body, signal }: AuthedRequest,
): Promise<Response> {
  const auth = await untilAborted(edgeAuthHeaders(supabaseAnonKey, getAccessToken), signal)
  const send = (withAuth: EdgeAuthHeaders) =>
    fetchImpl(address, { method: method ?? 'POST', headers: { ...headers, ...withAuth }, body, signal })
  const response = await send(auth)
  const token = auth.Authorization.slice('Bearer '.length)
  if (response.status !== UNAUTHORIZED || token === supabaseAnonKey || !refresh) return response
  const refreshed = refresh(token).catch(() => null)
  const fresh = await untilAborted(refreshed, signal)
  if (!fresh || fresh === supabaseAnonKey) return response
  discard(response)
  return send({ ...auth, Authorization: `Bearer ${fresh}` })
}

/** Releases the connection of a response that is not read. */
export function discard(response: Response): void {
  response.body?.cancel().catch(() => {})
}
