/*
 * Takes the program from launch to running areas in two phases. The synchronous phase claims the
 * single-instance lock, prepares shutdown and lifecycle, and registers the application's event
 * handlers. The second runs after the ready event and starts logging, an own service if needed,
 * the configuration and the areas, in that order. Both meet in one promise, which yields the link
 * handlers once the areas have started; events that arrive earlier wait on it.
 */
import type { Platform } from '../../platform/platform.ts'
import { lacksBackend } from '../config/configuration.ts'
import { loadDotenv } from '../config/env-file.ts'
import { isReleaseLocked, readBundleId } from '../config/release.ts'
import { createExitMarkers } from '../lifecycle/exit-markers.ts'
import { createLifecycle, reportStartFailure } from '../lifecycle/lifecycle.ts'
import { createShutdown } from '../lifecycle/shutdown.ts'
import { logPathIn } from '../logging/log.ts'
import { configureAtomicFiles } from '../storage/atomic-files.ts'
import { SETTINGS_STORE } from '../storage/install.ts'
import { createKeyValueStores } from '../storage/key-value-store.ts'
import { track } from '../telemetry/analytics/track.ts'
import { installAreas } from './areas.ts'
import { linkAmong, registerScheme } from './deep-links.ts'
import { mergeDisableFeatures } from './engine-features.ts'
import { acquireSingleInstanceLock } from './instance-lock.ts'
import { startOwnService } from './own-service.ts'
import { registerQuitHandlers } from './quit-handlers.ts'
import { warnOfRunningInstance } from './runtime-banner.ts'
import { instanceIdentity } from './second-launch.ts'
import { configureLogging, startLogging } from './start-logging.ts'

/** The entry point. Does what cannot wait for the ready event, then builds and starts the areas. */
export function startJarn(platform: Platform): void {
  const { application, os } = platform
  const { paths, packaged, version } = application
  const envFile = loadDotenv({ packaged, appPath: paths.application })
  mergeDisableFeatures(application)
  const launch = { application, envFile, logPath: logPathIn(paths.logs) }
  // The same identity goes out with the lock request and later to the areas, so both sides of a
  // second launch describe themselves alike.
  const self = instanceIdentity(version, paths.executable, os)
  // A copy that is refused the lock leaves here, before it creates a lifecycle, opens stores or
  // registers handlers.
  if (!acquireSingleInstanceLock({ application, identity: self })) {
    warnOfRunningInstance(launch)
    application.quit()
    return
  }

  configureAtomicFiles(os)
  const shutdown = createShutdown({ platform })
  shutdown.watchShutdownAndSleep()
  const lifecycle = createLifecycle(paths.userData)
  const exitMarkers = createExitMarkers({ folder: lifecycle.keep('exitMarkers'), version })

  // Each step feeds the next: the settings store serves logging, the own service goes into the
  // configuration, and the configuration goes into the areas. A rejection anywhere ends in the
  // catch below, which quits.
  async function becomeReady() {
    // Sends every request of the main process, those of libraries included, through the system's proxy.
    globalThis.fetch = platform.network.fetch
    const releaseLocked = isReleaseLocked(platform)
    const stores = createKeyValueStores(paths.userData)
    startLogging({ platform, releaseLocked, settings: stores.open(SETTINGS_STORE) })
    // An unpackaged run never starts the service, even when it lacks a backend.
    const bringsService = packaged && lacksBackend({ locked: releaseLocked })
    const ownService = bringsService ? await startOwnService({ platform, lifecycle }) : undefined
    const config = configureLogging({ platform, releaseLocked, ownService })
    const { links } = installAreas({
      platform,
      lifecycle,
      config,
      releaseLocked,
      launch,
      self,
      shutdown,
      exitMarkers,
      stores,
    })
    // Waiting here holds back links, second launches and reopenings until the areas have started.
    await lifecycle.startAreas()
    return links
  }

  // macOS delivers the link that launched Jarn before the ready event.
  const openLink = (link: string) => void ready.then((links) => links.handleDeeplink(link))
  // Registered before the ready event so that no early event is lost. The handlers name ready,
  // which is declared further down; that works because they read it only when an event arrives.
  application.on('second-instance', (argv, identity) => {
    void ready.then((links) => links.handleSecondLaunch(argv, identity))
  })
  application.on('reopened', () => void ready.then((links) => links.handleReopen()))
  application.on('open-url', openLink)
  registerScheme(application)
  const id = readBundleId(platform)
  if (id) application.setIdentifier(id)
  // Must stand above the direct openLink call below, which reads this constant at once and would
  // throw if it were not yet initialised.
  const ready = application.whenReady().then(becomeReady)
  // Without its areas Jarn shows no window, so the user could not end it.
  ready.catch((error) => {
    reportStartFailure('Jarn', error)
    application.quit()
  })
  // Windows passes that link as an argument.
  const link = linkAmong(process.argv)
  if (link) openLink(link)
  const { finish, runCleanUp } = lifecycle
  // Registered in the synchronous phase too, so quitting is handled even while the areas are still
  // starting.
  registerQuitHandlers({ platform, shutdown, markers: exitMarkers, track, finish, runCleanUp })
}
