import type { SupabaseAuth } from '../../account/auth-client.ts'
import { authHeaders } from '../../account/auth-headers.ts'
import { callWithAuthReplay, UnauthorizedError } from '../../account/auth-replay.ts'
import type { SignInMethod } from '../../account/browser-sign-in.ts'
import type { DesktopConfig } from '../../config/configuration.ts'
import { currentClient } from '../../telemetry/analytics/client.ts'
import { identify } from '../../telemetry/analytics/identity.ts'
import { track } from '../../telemetry/analytics/track.ts'
import { reportSignupAttribution } from './signup-attribution.ts'

const IS_TEAM_TIMEOUT_MS = 5000
const SIGNED_IN_IDENTIFY_WAIT_MS = 8000

type Auth = Pick<SupabaseAuth, 'getCurrentSession' | 'refreshAfterUnauthorized'>

/** Whether the account is an internal one. Returns null when the backend gives no answer. */
async function fetchIsTeam(
  { supabaseUrl, supabaseAnonKey }: DesktopConfig,
  token: string,
): Promise<boolean | null> {
  const response = await fetch(`${supabaseUrl}/rest/v1/rpc/is_admin`, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      ...authHeaders(supabaseAnonKey, token),
    },
    body: '{}',
    signal: AbortSignal.timeout(IS_TEAM_TIMEOUT_MS),
  })
  if (response.status === 401) throw new UnauthorizedError('is_admin refused the token')
  const answer = response.ok ? (await response.text()).trim() : ''
  return answer === 'true' ? true : answer === 'false' ? false : null
}

/** Identifies the signed-in user to analytics, with the sign-in method if they just signed in. Never rejects. */
export async function syncAnalyticsIdentity(
  auth: Auth,
  config: DesktopConfig,
  signInMethod?: SignInMethod | 'handoff',
): Promise<void> {
  try {
    const session = await auth.getCurrentSession()
    if (!session) return
    const { access_token, user } = session
    const isTeam = await callWithAuthReplay(
      (token) => fetchIsTeam(config, token),
      access_token,
      (rejected) => auth.refreshAfterUnauthorized(rejected),
    ).catch(() => null)
    // The user may have signed out or switched accounts in the meantime.
    const latest = await auth.getCurrentSession()
    if (latest?.user.id !== user.id) return

    const { full_name, name, given_name } = user.user_metadata ?? {}
    identify(user.id, {
      isTeam: isTeam ?? undefined,
      email: user.email,
      // Providers leave out what they don't know, or send null.
      name: full_name?.trim() || name?.trim(),
      firstName: given_name,
      createdAt: user.created_at,
      signInMethod,
    })
    const storage = currentClient()?.storage
    if (storage && signInMethod !== 'handoff')
      void reportSignupAttribution({ config, storage, accessToken: latest.access_token })
  } catch {
    // The sign-in continues without analytics.
  }
}

/** Sign-ins that wait for their account to be identified. */
const pending = new Set<() => void>()

/** Tracks "signed_in" once the account is identified, or under the current id after a timeout. */
export function trackSignedInAfterIdentity(
  identified: Promise<unknown>,
  properties: Record<string, unknown>,
  waitMs = SIGNED_IN_IDENTIFY_WAIT_MS,
): void {
  const send = () => {
    if (!pending.delete(send)) return
    clearTimeout(timer)
    track('signed_in', properties)
  }
  pending.add(send)
  const timer = setTimeout(send, waitMs).unref()
  identified.then(send, send)
}

/** Call at the end of the run. */
export function sendPendingSignIns(): void {
  for (const send of pending) send()
}
