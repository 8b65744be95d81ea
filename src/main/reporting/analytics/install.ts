/*
 * Wires analytics into the application's lifecycle. On start it registers the handlers for
 * messages from pages, then waits for the account side to prepare the queue of one-time events,
 * and after that sets off configuration, identity and attribution without waiting for them. Page
 * events, the one-time events and attribution share the sealed store, while unsent events have a
 * store of their own. On quit and on relaunch the analytics are closed.
 */
import type { Platform } from '../../../platform/platform.ts'
import { lookupInstallAttribution } from '../../account/attribution.ts'
import type { Account } from '../../account/install.ts'
import type { DesktopConfig } from '../../config/configuration.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Storage } from '../../storage/install.ts'
import { getDeviceId } from '../../telemetry/analytics/device-id.ts'
import { setAttribution } from '../../telemetry/analytics/first-touch.ts'
import { readMarketingConsent } from '../../telemetry/analytics/marketing-consent.ts'
import { setWebDistinctId } from '../../telemetry/analytics/web-visitor.ts'
import { registerUsageSeries } from '../usage-series.ts'
import { createBackendReports } from './backend-events.ts'
import { createDesktopLifecycle } from './lifecycle-queue.ts'
import { registerPageEvents } from './page-events.ts'
import { registerPageFailures } from './page-failures.ts'
import { syncAnalyticsIdentity } from './sign-in.ts'
import { closeAnalytics, configureAnalytics } from './start.ts'

export interface AnalyticsDeps {
  platform: Platform
  lifecycle: Lifecycle
  config: DesktopConfig
  storage: Storage
  account: Account
  /**
   * `state` is asked again for each event, because a setup can begin or end while the app runs.
   */
  setup: { state(): { active: boolean }; isLiveSetupReplay(): boolean }
}

/**
 * If preparing the one-time events fails, this rejects and the steps after it do not run.
 */
async function startAnalytics({
  platform,
  lifecycle,
  config,
  storage,
  account,
  setup,
}: AnalyticsDeps): Promise<void> {
  const { application, messages, os } = platform
  const { version, packaged } = application
  const { auth, handoff, lifecycleReports } = account
  const store = storage.sealed
  const unsentStore = storage.openStore(lifecycle.keep('unsentEvents'))
  registerPageEvents({
    messages,
    storage: store,
    backend: createBackendReports({
      config,
      storage: store,
      // Wrapped so that the method is called on `auth`, and so that a report sees whoever is
      // signed in when it is made, not at start-up.
      getCurrentSession: () => auth.getCurrentSession(),
      getDeviceId: () => getDeviceId(store),
    }),
    isLiveSetupActive: () => setup.state().active,
    isLiveSetupReplay: setup.isLiveSetupReplay,
  })
  registerPageFailures(messages)
  registerUsageSeries({ messages, config, getCurrentSession: () => auth.getCurrentSession() })

  // Must come first: it recognises a first launch by the keys that analytics has not stored yet.
  await lifecycleReports.initializeDesktopLifecycle({
    config,
    auth,
    // The account side supplies `send` and decides when to create the queue; storage, clock, ids
    // and version are settled here.
    createQueue: (send) =>
      createDesktopLifecycle({
        storage: store,
        now: Date.now,
        uuid: () => crypto.randomUUID(),
        appVersion: version,
        send,
      }),
    readMarketingConsent: () => readMarketingConsent(store),
    // Passed as a function, so the wait for the handoff begins when the receiver asks for it.
    consentSettled: () => handoff.whenHandoffClaimSettled(),
  })
  // Not awaited: events of the areas that start next are queued until the stored state is read.
  void configureAnalytics({ config, storage: store, unsentStore, version, packaged, osName: os.name })
  void syncAnalyticsIdentity(auth, config)
  void lookupInstallAttribution({
    config,
    storage: store,
    // Attribution learns whether someone is signed in, not who.
    signedIn: async () => (await auth.getCurrentSession()) !== null,
    setAttribution,
    setWebDistinctId,
  })
}

/**
 * Registers callbacks and starts nothing itself: the work begins when the lifecycle runs its start
 * areas.
 */
export function installAnalytics(deps: AnalyticsDeps): void {
  deps.lifecycle.onStart('analytics', () => startAnalytics(deps))
  for (const phase of ['quit', 'relaunch'] as const)
    deps.lifecycle.onCleanUp(phase, 'analytics', closeAnalytics)
}
