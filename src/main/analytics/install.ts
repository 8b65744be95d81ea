/*
 * Connects analytics to the desktop application: it takes events and failures from the pages,
 * closes on quit and starts in the background. The handlers are registered before any waiting
 * begins; then `begin` runs the lifecycle, the configuration and the attribution lookup one after
 * another, all on the same store.
 */
import { lookupInstallAttribution } from '../account/attribution.ts'
import type { Jarn } from '../jarn.ts'
import { createBackendReports } from './backend-events.ts'
import { getDeviceId } from './device-id.ts'
import { setAttribution } from './first-touch.ts'
import { createDesktopLifecycle } from './lifecycle-queue.ts'
import { readMarketingConsent } from './marketing-consent.ts'
import { registerPageEvents } from './page-events.ts'
import { registerPageFailures } from './page-failures.ts'
import { closeAnalytics, configureAnalytics } from './start.ts'
import { setWebDistinctId } from './web-visitor.ts'

export function installAnalytics(jarn: Jarn): void {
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
      // The session is asked for at the time of a report, so a later sign-in or sign-out counts.
      getCurrentSession: () => auth.getCurrentSession(),
      getDeviceId: () => getDeviceId(store),
    }),
    isLiveSetupActive: () => setup.state().active,
    isLiveSetupReplay: () => false,
  })
  registerPageFailures(messages)

  async function begin(): Promise<void> {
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
      // Passed as a function, so the wait starts only when the lifecycle calls it.
      consentSettled: () => jarn.handoff.whenHandoffClaimSettled(),
    })
    await configureAnalytics({ config, storage: store, version, packaged, osName: os.name })
    await lookupInstallAttribution({
      config,
      storage: store,
      signedIn: async () => (await auth.getCurrentSession()) !== null,
      setAttribution,
      setWebDistinctId,
    })
  }
  // The start is not awaited, so installing returns at once. A failure in one step skips the steps
  // after it and ends as a warning here instead of an unhandled rejection.
  begin().catch((error) => console.warn('[jarn-desktop] analytics did not start:', error))
}
