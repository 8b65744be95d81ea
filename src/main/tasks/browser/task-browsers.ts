import type { Platform } from '../../../platform/platform.ts'
import { createChromiumLauncher } from '../../browsers/own-browser/launch-chromium.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { createBrowserResource } from './browser-resource.ts'
import { installChromium } from './install-chromium.ts'

interface TaskBrowsersDeps {
  platform: Pick<Platform, 'application' | 'os' | 'screen'>
  lifecycle: Lifecycle
  toolchain: Toolchain
  /** Throws for a path in a folder that the user blocked. */
  assertNotBlocked(path: string): void
}

/** The browsers in which background tasks read and use pages. */
export function createTaskBrowsers(deps: TaskBrowsersDeps) {
  const { platform, toolchain, assertNotBlocked } = deps
  const { os } = platform
  const environment = toolchain.backgroundEnvironment
  const launch = createChromiumLauncher({
    settings: process.env,
    environment,
    install: (signal) =>
      installChromium({
        launch: (env) => os.startScript('node-script-host', env),
        env: environment(),
        signal,
      }),
  })
  return { create: createBrowserResource({ launch, assertNotBlocked }) }
}
