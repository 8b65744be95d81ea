/*
 * Posts the stored first touch and attribution id to a backend function under the account's token,
 * and keeps a mark in storage so that later calls stop early. Each outcome is a returned word, and
 * failures do not reach the caller as exceptions.
 */
import { storedAttributionId } from '../account/attribution.ts'
import type { DesktopConfig } from '../app/configuration.ts'
import type { AnalyticsStorage } from './client.ts'
import { storedFirstTouch } from './first-touch.ts'

const SENT_KEY = 'jarn_signup_attribution_sent'
const SIGNUP_ATTRIBUTION_FUNCTION = 'desktop-signup-attribution'
const SEND_TIMEOUT_MS = 10_000

export interface SignupAttributionOptions {
  config: Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'>
  storage: Pick<AnalyticsStorage, 'get' | 'set'>
  accessToken: string
}

/** Tells the backend, once per install, what led the account to it. */
export async function reportSignupAttribution({
  config: { supabaseUrl, supabaseAnonKey },
  storage,
  accessToken,
}: SignupAttributionOptions): Promise<'sent' | 'already_sent' | 'no_attribution' | 'failed'> {
  if (!accessToken || !supabaseUrl) return 'failed'
  try {
    if ((await storage.get(SENT_KEY)) === true) return 'already_sent'
    const attribution = await storedFirstTouch(storage)
    const aid = await storedAttributionId(storage)
    // Either of the two is enough to send. With neither, no mark is set, so a later call can still
    // report.
    if (!attribution && aid === undefined) return 'no_attribution'
    const response = await fetch(`${supabaseUrl}/functions/v1/${SIGNUP_ATTRIBUTION_FUNCTION}`, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        apikey: supabaseAnonKey,
        Authorization: `Bearer ${accessToken}`,
      },
      body: JSON.stringify({ attribution: attribution ?? {}, source: 'desktop', aid }),
      signal: AbortSignal.timeout(SEND_TIMEOUT_MS),
    })
    if (!response.ok) return 'failed'
    // The mark follows an accepted answer only, so a refused or timed-out request can be tried
    // again. A failed write leaves the result at "sent", since the backend has the report.
    await storage.set(SENT_KEY, true).catch(() => {})
    return 'sent'
  } catch {
    return 'failed'
  }
}
