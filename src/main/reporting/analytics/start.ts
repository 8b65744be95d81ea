import { type AnalyticsOptions, keepUnsentEvents, openClient } from '../../telemetry/analytics/client.ts'
import { saveMarketingConsents } from '../../telemetry/analytics/marketing-consent.ts'
import { deliverInstallEvent } from './install-event.ts'
import { sendPendingSignIns } from './sign-in.ts'

/** Starts product analytics. Resolves once the stored identity is read; callers need not wait. */
export function configureAnalytics(options: AnalyticsOptions): Promise<void> {
  const opened = openClient(options)
  deliverInstallEvent()
  return opened
}

/** Call at the end of the run, after the last event. Unsent events are kept for the next run. */
export function closeAnalytics(): void {
  sendPendingSignIns()
  saveMarketingConsents()
  keepUnsentEvents()
}
