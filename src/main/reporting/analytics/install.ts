import { lookupInstallAttribution } from '../../account/attribution.ts'
import type { Jarn } from '../../jarn.ts'
import { getDeviceId } from '../../telemetry/analytics/device-id.ts'
import { setAttribution } from '../../telemetry/analytics/first-touch.ts'
import { readMarketingConsent } from '../../telemetry/analytics/marketing-consent.ts'
import { setWebDistinctId } from '../../telemetry/analytics/web-visitor.ts'
import { createBackendReports } from './backend-events.ts'
import { createDesktopLifecycle } from './lifecycle-queue.ts'
import { registerPageEvents } from './page-events.ts'
import { registerPageFailures } from './page-failures.ts'
import { syncAnalyticsIdentity } from './sign-in.ts'
import { closeAnalytics, configureAnalytics } from './start.ts'

export async function installAnalytics(jarn: Jarn): Promise<void> {
  const { platform, config, store, account, setup } = jarn
  const { application, messages, os } = platform
  const { version, packaged } = application
  const { auth, lifecycle } = account
  application.on('quit', closeAnalytics)
  registerPageEvents({
    messages,
    storage: store,
    backend: createBackendReports({
      config,
      storage: store,
      getCurrentSession: () => auth.getCurrentSession(),
      getDeviceId: () => getDeviceId(store),
    }),
    isLiveSetupActive: () => setup.state().active,
    isLiveSetupReplay: setup.isLiveSetupReplay,
  })
  registerPageFailures(messages)

  // An install's first launch is told by what analytics has not stored yet.
  await lifecycle.initializeDesktopLifecycle({
    config,
    auth,
    createQueue: (send) =>
      createDesktopLifecycle({
        storage: store,
        now: Date.now,
        uuid: () => crypto.randomUUID(),
        appVersion: version,
        send,
      }),
    readMarketingConsent: () => readMarketingConsent(store),
    consentSettled: () => jarn.handoff.whenHandoffClaimSettled(),
  })
  // What the installers that follow track is counted from here on, whenever the stored state is read.
  void configureAnalytics({ config, storage: store, version, packaged, osName: os.name })
  void syncAnalyticsIdentity(auth, config)
  void lookupInstallAttribution({
    config,
    storage: store,
    signedIn: async () => (await auth.getCurrentSession()) !== null,
    setAttribution,
    setWebDistinctId,
  })
}
