import type { Platform } from '../../platform/platform.ts'
import type { Account } from '../account/install.ts'
import type { PermissionServices } from '../permissions/permissions.ts'
import type { Storage } from '../storage/install.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { pickAdAttribution, setAttribution } from '../telemetry/analytics/first-touch.ts'
import { recordMarketingConsent } from '../telemetry/analytics/marketing-consent.ts'
import { track } from '../telemetry/analytics/track.ts'
import { setWebDistinctId } from '../telemetry/analytics/web-visitor.ts'
import { createDeepLinks } from './deep-links.ts'
import { createReopenHandler, createSecondLaunchHandler, type InstanceIdentity } from './second-launch.ts'

interface LinksDeps {
  platform: Platform
  self: InstanceIdentity
  storage: Storage
  account: Account
  surfaces: Surfaces
  permissions: PermissionServices
  firstRun: { resumeOnboarding(why: string): Promise<void> }
  setup: { isOnboardingOpen(): boolean; openOnboardingWindow(): void }
}

/** Handles "jarn://" links and second launches. */
export function installLinks(deps: LinksDeps) {
  const { platform, self, storage, account, surfaces, permissions, firstRun, setup } = deps
  const handleDeeplink = createDeepLinks({
    application: platform.application,
    isOnboardingOpen: setup.isOnboardingOpen,
    openOnboardingWindow: setup.openOnboardingWindow,
    resumePermissionCardAfterSettings: permissions.resumePermissionCardAfterSettings,
    liveCharacter: surfaces.liveCharacter,
    completeHandoff: account.handoff.completeHandoff,
    handleCallbackUrl: (link) => account.auth.handleCallbackUrl(link),
    setAttribution,
    setWebDistinctId,
    pickAdAttribution,
    track,
    recordMarketingConsent: (value) => recordMarketingConsent(storage.sealed, value),
  })
  const comingForward = {
    showIsland: surfaces.showIsland,
    liveCharacter: surfaces.liveCharacter,
    resumeOnboarding: firstRun.resumeOnboarding,
  }
  return {
    handleDeeplink,
    handleSecondLaunch: createSecondLaunchHandler({
      ...comingForward,
      os: platform.os,
      self,
      handleDeeplink,
    }),
    handleReopen: createReopenHandler(comingForward),
  }
}
