/*
 * Posts the signup attribution stored on this install to a backend function and records in storage
 * that it was sent. Each outcome is returned as a word instead of thrown, so a caller may leave
 * the promise unawaited. Only a successful response sets the marker, so every other outcome leaves
 * a later call free to try again.
 */
import type { SignupAttribution } from '../../../shared/backend/protocol/attribution.ts'
import { storedAttributionId } from '../../account/attribution.ts'
import { postFunction } from '../../account/edge-post.ts'
import type { DesktopConfig } from '../../config/configuration.ts'
import type { AnalyticsStorage } from '../../telemetry/analytics/client.ts'
import { storedSignupAttribution } from '../../telemetry/analytics/first-touch.ts'

const SENT_KEY = 'jarn_signup_attribution_sent'
const SIGNUP_ATTRIBUTION_FUNCTION = 'desktop-signup-attribution'
const SEND_TIMEOUT_MS = 10_000

interface SignupAttributionOptions {
  config: Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'>
  storage: Pick<AnalyticsStorage, 'get' | 'set'>
  accessToken: string
}

/** Sends the account's attribution to the backend, once per install. */
export async function reportSignupAttribution({
  config,
  storage,
  accessToken,
}: SignupAttributionOptions): Promise<'sent' | 'already_sent' | 'no_attribution' | 'failed'> {
  if (!accessToken || !config.supabaseUrl) return 'failed'
  try {
    // The marker has to be exactly `true`; any other stored value counts as not sent.
    if ((await storage.get(SENT_KEY)) === true) return 'already_sent'
    const attribution = await storedSignupAttribution(storage)
    const aid = await storedAttributionId(storage)
    // Either one is enough. With only the id "visit-1" stored, the body is { attribution: {},
    // source: 'desktop', aid: 'visit-1' }.
    if (!attribution && aid === undefined) return 'no_attribution'
    const response = await postFunction(
      config,
      SIGNUP_ATTRIBUTION_FUNCTION,
      { attribution: attribution ?? {}, source: 'desktop', aid } satisfies SignupAttribution,
      { token: accessToken, timeoutMs: SEND_TIMEOUT_MS },
    )
    if (!response.ok) return 'failed'
    // The backend already has the attribution, so a failed write does not change the result. It
    // does mean that the next call sends it again.
    await storage.set(SENT_KEY, true).catch(() => {})
    return 'sent'
  } catch {
    return 'failed'
  }
}
