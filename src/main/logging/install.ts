/*
 * Starts crash reporting, tracing, the log file, the watchdog and log shipping, in an order where
 * later steps rely on earlier ones. Configuration is loaded midway: it needs the log for its
 * messages, and shipping needs its key and host.
 */
import { captureExceptionEvent, currentDistinctId, personAttrs } from '../analytics/track.ts'
import { loadConfig, resolveSentryDsn } from '../app/configuration.ts'
import { logAppLaunch } from '../diag/app-launch.ts'
import { pruneDiagBundles } from '../diag/bundles.ts'
import { scrubDiagLine } from '../diag/events.ts'
import type { Jarn } from '../jarn.ts'
import { startTracing, tracing } from '../trace/state.ts'
import { initSentryMain } from './error-reports.ts'
import { getLogPath, initFileLogging } from './log.ts'
import { configurePostHogLogs } from './log-shipping.ts'
import { startMainThreadWatchdog } from './main-thread-watchdog.ts'

/** From here on, whatever goes wrong is written down. */
export function installLogging(jarn: Jarn): void {
  const { application, os } = jarn.platform
  const { paths, version, packaged } = application
  const locked = jarn.releaseLocked
  // Goes first because it registers the process-wide crash handlers, which then cover the steps
  // below.
  initSentryMain({
    dsn: resolveSentryDsn({ locked }),
    version,
    packaged,
    contexts: { os: { name: os.name, version: os.version }, runtime: { name: application.runtime } },
    captureExceptionEvent,
  })
  startTracing({ logs: paths.logs, strict: !packaged })
  initFileLogging({
    folder: paths.logs,
    version,
    scrubDiagLine,
    logAppLaunch: () => logAppLaunch(jarn.platform),
    pruneDiagBundles: () => pruneDiagBundles(paths.logs),
  })
  startMainThreadWatchdog({ logPath: getLogPath() })
  // Only now, so that what it finds missing is in the log.
  jarn.config = loadConfig({ locked })
  // Warnings and errors logged before this call wait in the shipping buffer.
  configurePostHogLogs({
    token: jarn.config.posthogKey,
    apiHost: jarn.config.posthogHost,
    serviceVersion: version,
    launchId: tracing.sessionId,
    osName: os.name,
    // A function, so that the distinct id is looked up at each call and not fixed at launch.
    personAttributes: () => personAttrs(currentDistinctId()),
  })
}
