import { siteUrlOf } from '../config/configuration.ts'
import { maybeDevAutoSignIn } from '../config/developer.ts'
import { isDevBuild } from '../config/development-build.ts'
import type { Jarn } from '../jarn.ts'
import { syncAnalyticsIdentity, trackSignedInAfterIdentity } from '../reporting/analytics/sign-in.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { pickAdAttribution, setAttribution } from '../telemetry/analytics/first-touch.ts'
import { reset } from '../telemetry/analytics/identity.ts'
import { consentRevision, recordMarketingConsent } from '../telemetry/analytics/marketing-consent.ts'
import { track } from '../telemetry/analytics/track.ts'
import { createConfirmSwitch } from './account-access.ts'
import { registerAccountOps } from './account-ops.ts'
import { createAuthBroadcast } from './auth-broadcast.ts'
import { SupabaseAuth } from './auth-client.ts'
import { createLifecycleReports } from './lifecycle-reports.ts'
import { createOpenSignIn } from './sign-in-prompt.ts'

export type Account = ReturnType<typeof createAccount>

function createAccount(jarn: Jarn) {
  const { platform, config, store, surfaces, setup, apps, input } = jarn
  const { application, os, windows } = platform
  const lifecycle = createLifecycleReports(store)
  const broadcastAuth = createAuthBroadcast({
    ...surfaces,
    ...setup,
    ...jarn.roadmap,
    ...jarn.speech,
    ...jarn.memory,
    windows,
    redrawTray: () => jarn.redrawTray?.(),
  })
  const siteUrl = siteUrlOf(config.supabaseUrl)
  const auth: SupabaseAuth = new SupabaseAuth({
    ...lifecycle,
    config,
    storage: store,
    os,
    application,
    siteUrl,
    handlesScheme: application.handlesScheme,
    onSignedIn(method) {
      broadcastAuth(true)
      trackSignedInAfterIdentity(syncAnalyticsIdentity(auth, config, method), { method })
    },
    onSignedOut: () => broadcastAuth(false),
    resetAnalytics: reset,
    notice: postIslandNotice,
    frontPageAddress: apps.axBrowserUrl,
    pressKeyComboOpen: input.pressKeyComboOpen,
  })
  const openSignIn = createOpenSignIn({ ...surfaces, ...setup, setupActive: () => setup.state().active })
  return { auth, lifecycle, broadcastAuth, openSignIn, siteUrl }
}

export function installAccount(jarn: Jarn): void {
  const { platform, config, store, releaseLocked } = jarn
  const { dialogs, messages, os } = platform
  jarn.account = createAccount(jarn)
  const { auth, broadcastAuth, openSignIn, siteUrl } = jarn.account
  registerAccountOps({
    messages,
    config,
    auth,
    devBuild: isDevBuild(platform),
    getDeviceId: () => getDeviceId(store),
    openSignIn,
  })
  jarn.handoff.initHandoff({
    config,
    auth,
    onSignedIn: () => broadcastAuth(true),
    confirmSwitch: createConfirmSwitch({ dialogs, siteUrl }),
    consentRevision: () => consentRevision(store),
    recordMarketingConsent: (value, expected) => recordMarketingConsent(store, value, expected),
    syncAnalyticsIdentity: () => syncAnalyticsIdentity(auth, config, 'handoff'),
    trackSignedInAfterIdentity,
    recordFirstTouch: setAttribution,
    pickAdAttribution,
    track,
  })
  auth.startProactiveRefresh()
  void auth.getCurrentSession().then(
    (session) => broadcastAuth(session !== null),
    () => {},
  )
  void maybeDevAutoSignIn(config, {
    os,
    locked: releaseLocked,
    hasSession: async () => (await auth.getCurrentSession()) !== null,
    signIn: (email, password) => auth.signInWithPassword(email, password),
  })
}
