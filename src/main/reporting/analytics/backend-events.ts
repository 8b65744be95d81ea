import type { BackendEvent } from '../../../shared/backend/protocol/attribution.ts'
import { postFunction } from '../../account/edge-post.ts'
import type { StoredSession } from '../../account/session.ts'
import type { DesktopConfig } from '../../config/configuration.ts'
import type { AnalyticsStorage } from '../../telemetry/analytics/client.ts'

/** Distinguishes this application's events from other clients' at the backend. */
const SURFACE = 'desktop'

interface TrackedEvent {
  config: Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'>
  eventName: string
  authUserId?: string | null
  accessToken?: string | null
  distinctId?: string
  properties?: Record<string, unknown>
}

/** Sends an event to the backend. Never rejects; an event that fails to arrive is dropped. */
export async function trackEvent({
  config,
  eventName,
  authUserId = null,
  accessToken,
  distinctId,
  properties = {},
}: TrackedEvent): Promise<void> {
  try {
    const distinct_id = distinctId || authUserId || 'anonymous-desktop'
    const response = await postFunction(
      config,
      'extension-track-event',
      { eventName, authUserId, distinct_id, properties } satisfies BackendEvent,
      { token: accessToken || undefined },
    )
    await response.body?.cancel()
    if (!response.ok) console.warn(`[jarn/shared] trackEvent ${eventName} → ${response.status}`)
  } catch {
    // As above.
  }
}

type Session = Pick<StoredSession, 'access_token' | 'user'>

interface BackendReportsDeps {
  config: TrackedEvent['config']
  storage: Pick<AnalyticsStorage, 'get' | 'set'>
  getCurrentSession(): Promise<Session | null>
  getDeviceId(): Promise<string>
}

/** Sends events to the backend as the signed-in user, or else as the device, without waiting. */
export function createBackendReports(deps: BackendReportsDeps) {
  const { config, storage, getCurrentSession, getDeviceId } = deps
  const milestonesFiredThisRun = new Set<string>()

  function report(
    eventName: string,
    properties: Record<string, unknown>,
    [session, deviceId]: readonly [Session | null, string],
  ): void {
    void trackEvent({
      config,
      eventName,
      authUserId: session?.user.id,
      accessToken: session?.access_token,
      distinctId: session?.user.id ?? deviceId,
      properties: { ...properties, surface: SURFACE },
    })
  }

  async function mirrorMilestone(eventName: string, properties: Record<string, unknown> = {}): Promise<void> {
    const session = getCurrentSession().catch(() => null)
    const deviceId = getDeviceId().catch(() => '')
    report(eventName, properties, await Promise.all([session, deviceId]))
  }

  return {
    mirrorMilestone,

    /** Once per install; the flag that says so is stored under the key. */
    async mirrorMilestoneOnce(
      flagKey: string,
      eventName: string,
      properties: Record<string, unknown>,
    ): Promise<void> {
      if (milestonesFiredThisRun.has(flagKey)) return
      milestonesFiredThisRun.add(flagKey)
      try {
        if (await storage.get(flagKey)) return
        await storage.set(flagKey, true)
        await mirrorMilestone(eventName, properties)
      } catch {
        // Losing the event is preferred to sending it twice.
      }
    },

    /** A task without a known owner is not counted. */
    async reportTask(eventName: string, properties: Record<string, unknown>): Promise<void> {
      try {
        report(eventName, properties, await Promise.all([getCurrentSession(), getDeviceId()]))
      } catch {
        // Reporting is best effort.
      }
    },
  }
}

export type BackendReports = ReturnType<typeof createBackendReports>
