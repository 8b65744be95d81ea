import type { Platform } from '../../platform/platform.ts'
import { createHandoff } from '../account/handoff.ts'
import { loadDotenv } from '../config/env-file.ts'
import { isReleaseLocked } from '../config/release.ts'
import { createHelper } from '../desktop/helper/install.ts'
import type { Jarn } from '../jarn.ts'
import { createExitMarkers } from '../lifecycle/exit-markers.ts'
import { createShutdown } from '../lifecycle/shutdown.ts'
import { logPathIn } from '../logging/log.ts'
import { closeAnalytics } from '../reporting/analytics/start.ts'
import { removeDebugServerToken } from '../reporting/debug-server/server.ts'
import { configureAtomicFiles } from '../storage/atomic-files.ts'
import { configureKeyValueStores } from '../storage/key-value-store.ts'
import { pickAdAttribution, setAttribution } from '../telemetry/analytics/first-touch.ts'
import { recordMarketingConsent } from '../telemetry/analytics/marketing-consent.ts'
import { track } from '../telemetry/analytics/track.ts'
import { setWebDistinctId } from '../telemetry/analytics/web-visitor.ts'
import { createDeepLinks, linkAmong, registerScheme } from './deep-links.ts'
import { mergeDisableFeatures } from './engine-features.ts'
import { acquireSingleInstanceLock } from './instance-lock.ts'
import { notYet } from './not-yet.ts'
import { registerQuitHandlers } from './quit-handlers.ts'
import { becomeReady } from './ready.ts'
import { createRelaunch } from './relaunch.ts'
import { warnOfRunningInstance } from './runtime-banner.ts'
import { createSecondLaunchHandler, instanceIdentity } from './second-launch.ts'

/** The first code that runs. What must not wait until the application is ready happens here, in this order. */
export function startJarn(platform: Platform): void {
  const { application, os } = platform
  const { paths, packaged, version } = application
  const envFile = loadDotenv({ packaged, appPath: paths.application })
  mergeDisableFeatures(application)
  const launch = { application, envFile, logPath: logPathIn(paths.logs) }
  const self = instanceIdentity(version, paths.executable, os)
  if (!acquireSingleInstanceLock({ application, identity: self })) {
    warnOfRunningInstance(launch)
    application.quit()
    return
  }

  configureAtomicFiles(os)
  configureKeyValueStores(paths.userData)
  const shutdown = createShutdown({ platform })
  shutdown.watchShutdownAndSleep()
  const exitMarkers = createExitMarkers({ userData: paths.userData, version })
  const handoff = createHandoff()
  const { setup, tasks, ptt, daily, overlay } = notYet
  const jarn = {
    ...notYet,
    platform,
    launch,
    releaseLocked: isReleaseLocked(platform),
    shutdown,
    exitMarkers,
    handoff,
    helper: createHelper(platform, () => jarn.input.inputSignal()),
    relaunchJarn: createRelaunch({
      application,
      shutdown,
      markers: exitMarkers,
      ...setup,
      ...tasks,
      disarmInstallOnQuit: () => jarn.updates?.disarmInstallOnQuit(),
      closeAnalytics,
    }),
  } as Partial<Jarn> as Jarn // The installers add the rest before anything asks for it.

  const handleDeeplink = createDeepLinks({
    application,
    ...setup,
    resumePermissionCardAfterSettings: () => jarn.permissions.resumePermissionCardAfterSettings(),
    liveCharacter: () => jarn.surfaces.liveCharacter(),
    completeHandoff: handoff.completeHandoff,
    handleCallbackUrl: (link) => jarn.account?.auth.handleCallbackUrl(link),
    setAttribution,
    setWebDistinctId,
    pickAdAttribution,
    track,
    recordMarketingConsent: (value) => recordMarketingConsent(jarn.store, value),
  })
  const handleSecondLaunch = createSecondLaunchHandler({
    os,
    self,
    showIsland: (options) => jarn.surfaces.showIsland(options),
    liveCharacter: () => jarn.surfaces.liveCharacter(),
    resumeOnboarding: (why) => jarn.resumeOnboarding(why),
    handleDeeplink,
  })
  // A Mac hands over the link that Jarn was started for before anything stands.
  const onceReady = (run: () => void) => void ready.then(run)
  application.on('second-instance', (argv, identity) => onceReady(() => handleSecondLaunch(argv, identity)))
  application.on('open-url', (link) => onceReady(() => handleDeeplink(link)))
  registerScheme(application)
  const ready = application.whenReady().then(() => becomeReady(jarn))
  // Windows has it among the arguments.
  const link = linkAmong(process.argv)
  if (link) onceReady(() => handleDeeplink(link))
  registerQuitHandlers({
    platform,
    shutdown,
    markers: exitMarkers,
    track,
    killAllHelperChildren: jarn.helper.killAllHelperChildren,
    removeDebugServerToken,
    getIslandWindow: () => jarn.surfaces?.getIslandWindow() ?? null,
    ...setup,
    ...tasks,
    ...ptt,
    ...daily,
    ...overlay,
  })
}
