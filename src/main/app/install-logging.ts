import { loadConfig, resolveSentryDsn } from '../config/configuration.ts'
import type { Jarn } from '../jarn.ts'
import { initSentryMain } from '../logging/error-reports.ts'
import { getLogPath, initFileLogging } from '../logging/log.ts'
import { configurePostHogLogs } from '../logging/log-shipping.ts'
import { startMainThreadWatchdog } from '../logging/main-thread-watchdog.ts'
import { pruneDiagBundles } from '../reporting/problem-report/bundles.ts'
import { captureExceptionEvent, currentDistinctId, personAttrs } from '../telemetry/analytics/track.ts'
import { logAppLaunch } from '../telemetry/diag/app-launch.ts'
import { scrubDiagLine } from '../telemetry/diag/events.ts'
import { startTracing, tracing } from '../telemetry/trace/state.ts'

/** From here on, whatever goes wrong is written down. */
export function installLogging(jarn: Jarn): void {
  const { application, os } = jarn.platform
  const { paths, version, packaged } = application
  const locked = jarn.releaseLocked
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
  configurePostHogLogs({
    token: jarn.config.posthogKey,
    apiHost: jarn.config.posthogHost,
    serviceVersion: version,
    launchId: tracing.sessionId,
    osName: os.name,
    personAttributes: () => personAttrs(currentDistinctId()),
  })
}
