import type { Jarn } from '../jarn.ts'
import { openKeyValueStore } from '../storage/key-value-store.ts'
import { devRendererUrl } from '../surfaces/dev-renderer.ts'
import { lastRunVersion } from '../updates/run-version.ts'
import { createLoginItem } from './login-item.ts'
import { logRuntimeBanner } from './runtime-banner.ts'

/** Settles whether Jarn starts at login, while the version that ran last is still known, and says what runs now. */
export function installBanner(jarn: Jarn): void {
  const { platform, config, launch } = jarn
  jarn.loginItem = createLoginItem({
    platform,
    lastRunVersion: () => lastRunVersion(openKeyValueStore('jarn-desktop')),
  })
  jarn.loginItem.initLoginItem()
  logRuntimeBanner({
    ...launch,
    config,
    rendererUrl: devRendererUrl(process.env, platform.application.packaged),
    loginItem: jarn.loginItem.describeLoginItem(),
  })
}
