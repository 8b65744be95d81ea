import { type AnalyticsOptions, keepUnsentEvents, openClient } from '../../telemetry/analytics/client.ts'
import { saveMarketingConsents } from '../../telemetry/analytics/marketing-consent.ts'
import { deliverInstallEvent } from './install-event.ts'
import { sendPendingSignIns } from './sign-in.ts'

/** Starts product analytics; resolves once the stored identity is read. Nobody has to wait for it. */
export function configureAnalytics(options: AnalyticsOptions): Promise<void> {
  const opened = openClient(options)
  deliverInstallEvent()
  return opened
}

/** For the end of the run, after the last event. What could not be sent goes with the next one. */
export function closeAnalytics(): void {
  sendPendingSignIns()
  saveMarketingConsents()
  keepUnsentEvents()
}
