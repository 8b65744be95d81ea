/*
 * Wires the account features together: the auth client, the hand-off from the web site, the
 * broadcasts to the windows and the reports to analytics. Construction happens at once, while work
 * that needs a running application waits for the lifecycle's 'account' start step. The sealed
 * store is shared by the session, the lifecycle reports, the device id and the marketing consent.
 * Sign-ins by the auth client and by a hand-off both end in broadcastAuth, but reach analytics by
 * separate paths.
 */
import type { Dialogs } from '../../platform/dialogs.ts'
import type { Platform } from '../../platform/platform.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { siteUrlOf } from '../config/configuration.ts'
import { maybeDevAutoSignIn } from '../config/developer.ts'
import { isDevBuild } from '../config/development-build.ts'
import type { LifecycleRunner } from '../lifecycle/lifecycle.ts'
import type { Storage } from '../storage/install.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { pickAdAttribution, setAttribution } from '../telemetry/analytics/first-touch.ts'
import { reset } from '../telemetry/analytics/identity.ts'
import { consentRevision, recordMarketingConsent } from '../telemetry/analytics/marketing-consent.ts'
import { track } from '../telemetry/analytics/track.ts'
import { createConfirmSwitch } from './account-access.ts'
import { registerAccountOps } from './account-ops.ts'
import type { AuthBroadcastDeps } from './auth-broadcast.ts'
import { createAuthBroadcast } from './auth-broadcast.ts'
import { SupabaseAuth } from './auth-client.ts'
import type { SignInMethod } from './browser-sign-in.ts'
import { createHandoff } from './handoff.ts'
import { createLifecycleReports } from './lifecycle-reports.ts'
import type { OpenSignInDeps } from './sign-in-prompt.ts'
import { createOpenSignIn } from './sign-in-prompt.ts'

/** Tells analytics who is signed in. */
interface SignInReports {
  /**
   * The method tells a hand-off from the sign-ins that the auth client reports itself.
   */
  syncAnalyticsIdentity(
    auth: SupabaseAuth,
    config: DesktopConfig,
    method: SignInMethod | 'handoff',
  ): Promise<void>
  trackSignedInAfterIdentity(identified: Promise<unknown>, properties: Record<string, unknown>): void
}

interface AccountDeps {
  platform: Platform
  lifecycle: LifecycleRunner
  config: DesktopConfig
  releaseLocked: boolean
  storage: Storage
  /**
   * The members are picked from the types of their consumers, so a change there shows up here as a
   * type error.
   */
  surfaces: Pick<AuthBroadcastDeps, 'getIslandWindow' | 'getCharacterWindow'> &
    Pick<OpenSignInDeps, 'notchAvailable' | 'showNotchSignIn'> & { dialogs: Dialogs }
  apps: { axBrowserUrl(): Promise<string> }
  input: { pressKeyComboOpen(combo: string): Promise<unknown> }
  setup: Pick<AuthBroadcastDeps, 'bringSetupFront'> &
    Pick<OpenSignInDeps, 'openOnboardingWindow'> & { state(): { active: boolean } }
  signInReports: SignInReports
  /** Shows one line to the user. */
  notice(line: string): void
}

export type Account = ReturnType<typeof installAccount>

/** The signed-in user: the session, the sign-in flows and the hand-off from the web site. */
export function installAccount(deps: AccountDeps) {
  const { platform, lifecycle, config, surfaces, setup } = deps
  const { application, messages, os, windows } = platform
  const { syncAnalyticsIdentity, trackSignedInAfterIdentity } = deps.signInReports
  const store = deps.storage.sealed
  const siteUrl = siteUrlOf(config.supabaseUrl)
  const lifecycleReports = createLifecycleReports(store)
  const handoff = createHandoff()
  const broadcastAuth = createAuthBroadcast({
    windows,
    getIslandWindow: surfaces.getIslandWindow,
    getCharacterWindow: surfaces.getCharacterWindow,
    // `auth` is declared further down. This works because the function reads it when called;
    // calling it before that declaration has run would throw.
    userId: () => auth.sessions.userId,
    changeAccount: lifecycle.changeAccount,
    bringSetupFront: setup.bringSetupFront,
  })
  const auth: SupabaseAuth = new SupabaseAuth({
    config,
    storage: store,
    os,
    application,
    siteUrl,
    handlesScheme: application.handlesScheme,
    recordDesktopAuth: lifecycleReports.recordDesktopAuth,
    rememberDesktopSignupCandidate: lifecycleReports.rememberDesktopSignupCandidate,
    // The windows are told first. The identity promise is passed on without waiting, so that the
    // event can follow the identification and a slow one doesn't hold up the sign-in.
    onSignedIn(method) {
      broadcastAuth(true)
      trackSignedInAfterIdentity(syncAnalyticsIdentity(auth, config, method), { method })
    },
    onSignedOut: () => broadcastAuth(false),
    // Runs before the new session is stored, while the session store still names the account being
    // left.
    onLeaveAccount: () => lifecycle.changeAccount(false),
    // The keychain gave a session that was stored earlier, so the windows are told but no sign-in
    // is reported to analytics.
    onUnlocked: () => broadcastAuth(true),
    resetAnalytics: reset,
    notice: deps.notice,
    frontPageAddress: deps.apps.axBrowserUrl,
    pressKeyComboOpen: deps.input.pressKeyComboOpen,
  })
  // Passed as a function because the user id changes with each sign-in and sign-out.
  lifecycle.followAccount(() => auth.sessions.userId)
  const openSignIn = createOpenSignIn({
    notchAvailable: surfaces.notchAvailable,
    showNotchSignIn: surfaces.showNotchSignIn,
    openOnboardingWindow: setup.openOnboardingWindow,
    setupActive: () => setup.state().active,
  })

  lifecycle.onStart('account', () => {
    registerAccountOps({
      messages,
      config,
      auth,
      devBuild: isDevBuild(platform),
      version: platform.application.version,
      getDeviceId: () => getDeviceId(store),
      openSignIn,
    })
    // Releases claims from links that arrived before this step; completeHandoff holds them until
    // the dependencies are here.
    handoff.initHandoff({
      config,
      auth,
      // Only broadcasts. The hand-off reports to analytics itself through the functions below, so
      // reporting here as well would count the sign-in twice.
      onSignedIn: () => broadcastAuth(true),
      confirmSwitch: createConfirmSwitch({ dialogs: surfaces.dialogs, siteUrl }),
      notice: deps.notice,
      consentRevision: () => consentRevision(store),
      // `expected` is the revision that the hand-off read before it claimed the token, so a choice
      // made in the meantime can be noticed.
      recordMarketingConsent: (value, expected) => recordMarketingConsent(store, value, expected),
      syncAnalyticsIdentity: () => syncAnalyticsIdentity(auth, config, 'handoff'),
      trackSignedInAfterIdentity,
      recordFirstTouch: setAttribution,
      pickAdAttribution,
      track,
    })
    auth.startProactiveRefresh()
    // Tells the windows the state at start, signed in or not. If reading fails nothing is
    // broadcast, since a failure doesn't show that nobody is signed in.
    void auth.getCurrentSession().then(
      (session) => broadcastAuth(session !== null),
      () => {},
    )
    // A keychain that was closed at start may open along with the screen. Reading again gives the
    // session store a chance to find the session and call onUnlocked.
    platform.power.on('unlock-screen', () => void auth.sessions.read().catch(() => {}))
    void maybeDevAutoSignIn(config, {
      os,
      locked: deps.releaseLocked,
      // Goes through getCurrentSession, and a failure there rejects rather than passing for "no
      // session".
      hasSession: async () => (await auth.getCurrentSession()) !== null,
      signIn: (email, password) => auth.signInWithPassword(email, password),
    })
  })
  return { auth, handoff, lifecycleReports, broadcastAuth, openSignIn, siteUrl }
}
