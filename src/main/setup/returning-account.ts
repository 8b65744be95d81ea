/*
 * Decides whether the user has used the app before, from the cheapest evidence first. A flag in
 * the local settings settles it without a request; otherwise the users table is asked for the
 * record of the signed-in account. That request runs under a time limit, and failures on the way
 * end in the shared unknown verdict, so the caller gets an answer in either case.
 */
import { asObject, textOr } from '../../shared/util/json.ts'
import { settledWithin } from '../../shared/util/settled-within.ts'
import { authHeaders } from '../account/auth-headers.ts'
import type { StoredSession } from '../account/session.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { REAL_ASK_KEY } from '../reporting/analytics/install-flags.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

const CHECK_TIMEOUT_MS = 4000

export interface ReturningVerdict {
  returning: boolean
  /** "local_ask_history", "used_desktop_before", "new_account" or "unknown". */
  reason: string
}

interface ReturningDeps {
  config: Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'>
  settings: Pick<KeyValueStore, 'get'>
  getCurrentSession(): Promise<Pick<StoredSession, 'access_token' | 'user'> | null>
}

const unknown: ReturningVerdict = { returning: false, reason: 'unknown' }

/** Tells whether the user has used Jarn before, and so needs no setup. */
export function createReturningAccount({ config, settings, getCurrentSession }: ReturningDeps) {
  async function readAccount(signal: AbortSignal): Promise<ReturningVerdict> {
    const session = await getCurrentSession()
    // Without a token or a user id there is no record to ask for, so no request is made.
    if (!session?.access_token || !session.user.id) return unknown
    const query = new URLSearchParams({
      select: 'desktop_first_used_at',
      auth_user_id: `eq.${session.user.id}`,
      limit: '1',
    })
    const response = await fetch(`${config.supabaseUrl.replace(/\/+$/, '')}/rest/v1/users?${query}`, {
      headers: { ...authHeaders(config.supabaseAnonKey, session.access_token), accept: 'application/json' },
      signal,
    })
    // A failed response must not look like an empty table: undefined gives 'unknown' below, while
    // an empty array has no first row and gives 'new_account'.
    const rows: unknown = response.ok ? await response.json() : undefined
    if (!Array.isArray(rows)) return unknown
    const firstUse = textOr(asObject(rows[0])?.desktop_first_used_at, '')
    return firstUse
      ? { returning: true, reason: 'used_desktop_before' }
      : { returning: false, reason: 'new_account' }
  }

  /** Asks the backend. Never rejects; an account that can't be checked counts as new. */
  async function checkReturningForAccount(): Promise<ReturningVerdict> {
    const stop = new AbortController()
    // The catch sits on the read itself, so a rejection that comes after the time limit, such as
    // the one from the abort below, is handled too.
    const verdict = await settledWithin(
      readAccount(stop.signal).catch(() => unknown),
      CHECK_TIMEOUT_MS,
      unknown,
    )
    // Ends a request that is still running after the limit; after a finished one it does nothing.
    stop.abort()
    return verdict
  }

  return {
    checkReturningForAccount,
    async returningAtFirstRun(): Promise<ReturningVerdict> {
      try {
        if (settings.get(REAL_ASK_KEY) === true) return { returning: true, reason: 'local_ask_history' }
      } catch {
        // The account can still be asked.
      }
      return checkReturningForAccount()
    },
  }
}
