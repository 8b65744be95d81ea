/*
 * Posts JSON to backend functions, either with whatever token the caller has or strictly as the
 * signed-in user. postEdge builds on postFunction: it gets a token first, and hands the request to
 * callWithAuthReplay together with the means to refresh that token.
 */
import type { JsonObject } from '../../shared/util/json.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { functionAddress } from '../config/function-address.ts'
import { authHeaders } from './auth-headers.ts'
import { callWithAuthReplay, type RefreshToken, UNAUTHORIZED, UnauthorizedError } from './auth-replay.ts'
import { readJson } from './session.ts'

type Backend = Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'>

/** Posts to a backend function. Without a token it calls as a signed-out install. */
export function postFunction(
  { supabaseUrl, supabaseAnonKey }: Backend,
  name: string,
  body: unknown,
  { token, timeoutMs }: { token?: string; timeoutMs?: number } = {},
): Promise<Response> {
  // Without timeoutMs there is no signal, so this call sets no time limit of its own.
  return fetch(functionAddress(supabaseUrl, name), {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      ...authHeaders(supabaseAnonKey, token),
    },
    body: JSON.stringify(body),
    signal: timeoutMs === undefined ? undefined : AbortSignal.timeout(timeoutMs),
  })
}

interface EdgePostDeps extends Backend {
  getAccessToken(): Promise<string | null | undefined>
  refresh?: RefreshToken
}

/** Calls a backend function for the signed-in user, and never for anybody else. */
export async function postEdge(
  { getAccessToken, refresh = async () => null, ...backend }: EdgePostDeps,
  name: string,
  body: object,
): Promise<'signed_out' | { status: number; json: JsonObject }> {
  // A token that can't be read counts as signed out, and no request is sent.
  const current = await getAccessToken().catch(() => null)
  if (!current) return 'signed_out'
  const post = async (token: string) => {
    const response = await postFunction(backend, name, body, { token })
    // Thrown rather than returned, because callWithAuthReplay has to tell a refused token from an
    // ordinary answer. Other error statuses go back to the caller as they are.
    if (response.status === UNAUTHORIZED) throw new UnauthorizedError(`${name} refused the token`)
    return { status: response.status, json: (await readJson(response)) ?? {} }
  }
  return callWithAuthReplay(post, current, refresh)
}
