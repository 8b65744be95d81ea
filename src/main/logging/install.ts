import { captureExceptionEvent, currentDistinctId, personAttrs } from '../analytics/track.ts'
import { loadConfig } from '../app/configuration.ts'
import { isReleaseLocked } from '../app/configuration-release.ts'
import { logAppLaunch } from '../diag/app-launch.ts'
import { pruneDiagBundles } from '../diag/bundles.ts'
import { scrubDiagLine } from '../diag/events.ts'
import type { Jarn } from '../jarn.ts'
import { startTracing } from '../trace/state.ts'
import { initSentryMain } from './error-reports.ts'
import { initFileLogging } from './log.ts'
import { configurePostHogLogs } from './log-shipping.ts'
import { startMainThreadWatchdog } from './main-thread-watchdog.ts'

/** From here on, whatever goes wrong is written down. */
export function installLogging(jarn: Jarn): void {
  const { application, os } = jarn.platform
  const { paths, version, packaged } = application
  const locked = isReleaseLocked(jarn.platform)
  jarn.config = loadConfig({ locked })
  const { sentryDsn, posthogKey, posthogHost } = jarn.config
  initSentryMain({
    dsn: sentryDsn,
    version,
    packaged,
    contexts: { os: { name: os.name, version: os.version }, runtime: { name: application.runtime } },
    captureExceptionEvent,
  })
  startTracing({ logs: paths.logs })
  initFileLogging({
    folder: paths.logs,
    version,
    scrubDiagLine,
    logAppLaunch: () => logAppLaunch(jarn.platform),
    pruneDiagBundles: () => pruneDiagBundles(paths.logs),
  })
  startMainThreadWatchdog({ logPath: jarn.launch.logPath })
  configurePostHogLogs(
    posthogKey
      ? {
          token: posthogKey,
          apiHost: posthogHost,
          serviceVersion: version,
          osName: os.name,
          personAttributes: () => personAttrs(currentDistinctId()),
        }
      : undefined,
  )
}
