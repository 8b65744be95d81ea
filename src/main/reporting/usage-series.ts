/*
 * Answers a page's question about usage by posting to a backend function with the user's access
 * token. The page gets either a list of days or one fixed empty answer, whatever went wrong on the
 * way.
 */
import type { MessageEndpoint } from '../../platform/messages.ts'
import type { UsageSeriesRequest } from '../../shared/backend/protocol/usage.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { clamp } from '../../shared/util/clamp.ts'
import { asObject } from '../../shared/util/json.ts'
import { postFunction } from '../account/edge-post.ts'
import type { StoredSession } from '../account/session.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'

const DAYS = { least: 7, most: 366, usual: 120 }
const TIMEOUT_MS = 15_000
const UNAVAILABLE = { ok: false, days: [] }

interface UsageDeps {
  messages: MessageEndpoint
  config: Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'>
  getCurrentSession(): Promise<Pick<StoredSession, 'access_token'> | null>
}

/** Lets the pages read how much the signed-in user has used Jarn. */
export function registerUsageSeries({ messages, config, getCurrentSession }: UsageDeps): void {
  async function fetchDesktopUsageSeries(given: unknown) {
    const token = (await getCurrentSession())?.access_token
    if (!token) return UNAVAILABLE
    // Fractions are dropped before the range is applied: 30.9 asks for 30, 2 for 7 and 9000 for
    // 366. Anything but a finite number asks for 120.
    const asked = typeof given === 'number' && Number.isFinite(given) ? Math.trunc(given) : DAYS.usual
    const request: UsageSeriesRequest = { days: clamp(asked, DAYS.least, DAYS.most) }
    const options = { token, timeoutMs: TIMEOUT_MS }
    const response = await postFunction(config, 'extension-usage-series', request, options)
    // A failed response is not parsed; its null becomes an empty object, so `ok` is undefined and
    // the check below fails.
    const { ok, days } = asObject(response.ok ? await response.json() : null) ?? {}
    return ok === true && Array.isArray(days) ? { ok, days } : UNAVAILABLE
  }

  // The catch covers a rejected session read, a failed post and an unreadable body alike.
  registerDomainOp(
    messages,
    IPC_DOMAIN.memory,
    'jarn:usage:series',
    { callers: TASK_PAGES },
    (_event, days) => fetchDesktopUsageSeries(days).catch(() => UNAVAILABLE),
  )
}
