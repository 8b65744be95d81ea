/*
 * Sets up logging in two stages, because the second needs a configuration that is not known when
 * the first must run. The first stage opens error reporting, tracing, the log file and the
 * main-thread watchdog, and survives its own failures. The second loads the configuration and
 * passes the log's destination on. It reads the session id from the shared tracing state, so
 * tracing has to be started before it.
 */
import type { Platform } from '../../platform/platform.ts'
import type { DesktopConfig, OwnService } from '../config/configuration.ts'
import { loadConfig, resolveSentryDsn } from '../config/configuration.ts'
import { reportStartFailure } from '../lifecycle/lifecycle.ts'
import { initSentryMain } from '../logging/error-reports.ts'
import { getLogPath, initFileLogging } from '../logging/log.ts'
import { configurePostHogLogs } from '../logging/log-shipping.ts'
import { startMainThreadWatchdog } from '../logging/main-thread-watchdog.ts'
import { pruneDiagBundles } from '../reporting/problem-report/bundles.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { analyticsDistinctId, captureExceptionEvent, personAttrs } from '../telemetry/analytics/track.ts'
import { logAppLaunch } from '../telemetry/diag/app-launch.ts'
import { configureDiagSalt, scrubDiagLine } from '../telemetry/diag/events.ts'
import { startTracing, tracing } from '../telemetry/trace/state.ts'

interface LoggingDeps {
  platform: Platform
  releaseLocked: boolean
  settings: KeyValueStore
}

function openLogs({ platform, releaseLocked, settings }: LoggingDeps): void {
  const { application, os } = platform
  const { paths, version, packaged } = application
  // Comes first and takes its address from the release lock alone, since the full configuration is
  // loaded later.
  initSentryMain({
    dsn: resolveSentryDsn({ locked: releaseLocked }),
    version,
    packaged,
    contexts: { os: { name: os.name, version: os.version }, runtime: { name: application.runtime } },
    captureExceptionEvent,
  })
  // Strict in unpackaged runs only.
  startTracing({ logs: paths.logs, strict: !packaged })
  configureDiagSalt(settings)
  // The two launch tasks are handed over as functions, with the platform and the log folder
  // already bound, so initFileLogging decides when they run.
  initFileLogging({
    folder: paths.logs,
    version,
    scrubDiagLine,
    logAppLaunch: () => logAppLaunch(platform),
    pruneDiagBundles: () => pruneDiagBundles(paths.logs),
  })
  // Asks for the path only after initFileLogging has been given the folder.
  startMainThreadWatchdog({ logPath: getLogPath() })
}

/**
 * Starts error reporting, tracing and the log file. Unlike an area they start at once, so that failures of the
 * package's own service and while the areas are built are recorded.
 */
export function startLogging(deps: LoggingDeps): void {
  // A throw skips the steps of openLogs that come after it, but those already done stay in force
  // and start-up goes on without the rest.
  try {
    openLogs(deps)
  } catch (error) {
    reportStartFailure('logging', error)
  }
}

interface ConfigurationDeps {
  platform: Platform
  releaseLocked: boolean
  /**
   * Undefined when no service of the package's own was started.
   */
  ownService: OwnService | undefined
}

/** Returns the configuration, and sends the log to the analytics service that it names. */
export function configureLogging({ platform, releaseLocked, ownService }: ConfigurationDeps): DesktopConfig {
  const { application, os } = platform
  // Not guarded as the first stage is: an error here reaches the caller, which can't go on without
  // a configuration.
  const config = loadConfig({ locked: releaseLocked, ownService })
  configurePostHogLogs({
    token: config.posthogKey,
    apiHost: config.posthogHost,
    serviceVersion: application.version,
    launchId: tracing.sessionId,
    osName: os.name,
    // A function, so the person is looked up when the attributes are wanted and not fixed at
    // start-up.
    personAttributes: () => personAttrs(analyticsDistinctId()),
  })
  return config
}
