import { untilAborted } from '../../shared/util/until-aborted.ts'
import type { SupabaseAuth } from '../account/auth-client.ts'
import type { DesktopConfig } from '../config/configuration.ts'

const CLIENT_VERSION_HEADER = 'x-jarn-client-version'
const UNAUTHORIZED = 401

/** What every client of the backend's functions is built with. */
export interface EdgeClientDeps extends Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'> {
  /** Nothing when nobody is signed in. */
  getAccessToken(): Promise<string | null | undefined>
  /** A fresh token in place of one that the backend refused. */
  refresh?(rejectedAccessToken: string): Promise<string | null>
  fetchImpl?: typeof fetch
  now?(): number
}

/** The backend as whoever is signed in reaches it. */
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

/** Once at the start, so that the backend learns which version calls it. */
export function setClientAppVersion(version: string): void {
  clientAppVersion = version
}

interface EdgeAuthHeaders extends Record<string, string> {
  apikey: string
  Authorization: string
}

/** The headers of every function call; whoever is signed out calls with the public key alone. */
export async function edgeAuthHeaders(
  anonKey: string,
  getAccessToken?: EdgeClientDeps['getAccessToken'],
): Promise<EdgeAuthHeaders> {
  let token: string | null | undefined
  try {
    token = await getAccessToken?.()
  } catch {
    // Counts as signed out.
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
 * Posts as whoever is signed in. A call that is refused for the user's token is sent once more with a fresh
 * one; without a fresh one, the refusal is the answer.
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

/** Frees the connection of an answer that nobody reads. */
export function discard(response: Response): void {
  response.body?.cancel().catch(() => {})
}
