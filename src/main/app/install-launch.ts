import type { Platform } from '../../platform/platform.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import { describeUncleanExit } from '../lifecycle/exit-markers.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Storage } from '../storage/install.ts'
import { devRendererUrl } from '../surfaces/dev-renderer.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import { lastRunVersion } from '../updates/run-version.ts'
import { createLoginItem } from './login-item.ts'
import type { LaunchFacts } from './runtime-banner.ts'
import { logRuntimeBanner } from './runtime-banner.ts'

interface LaunchDeps {
  platform: Platform
  lifecycle: Lifecycle
  launch: LaunchFacts
  config: DesktopConfig
  storage: Storage
  exitMarkers: ExitMarkers
}

/**
 * Logs how the last run ended and what runs now, and sets up the login item. Must start before the updater,
 * which overwrites the last run's version.
 */
export function installLaunch({ platform, lifecycle, launch, config, storage, exitMarkers }: LaunchDeps) {
  const { settings } = storage
  const loginItem = createLoginItem({ platform, settings, lastRunVersion: () => lastRunVersion(settings) })

  lifecycle.onStart('exit-markers', () => {
    const unclean = describeUncleanExit(exitMarkers.openExitMarker())
    if (unclean) console.warn(`[jarn-desktop] ${unclean}`)
    if (exitMarkers.didCutOffTask())
      postIslandNotice(
        'Jarn closed in the middle of your last task. Check how far it got before you ask again.',
      )
    for (const note of exitMarkers.takeCleanExits()) console.log('[jarn-desktop] clean exit:', note)
  })
  lifecycle.onStart('banner', () => {
    loginItem.initLoginItem()
    logRuntimeBanner({
      ...launch,
      config,
      rendererUrl: devRendererUrl(process.env, platform.application.packaged),
      loginItem: loginItem.describeLoginItem(),
    })
  })
  return { loginItem }
}
