import { join } from 'node:path'
import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import type { Account } from '../account/install.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { listDomainOps } from '../ipc/domain-channels.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Storage } from '../storage/install.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { createDebugPageRoutes } from './debug-server/page-routes.ts'
import { removeDebugServerToken, startDebugServer } from './debug-server/server.ts'
import { sketchRoute } from './debug-server/sketch-route.ts'
import { writeDiagBundle } from './problem-report/bundles.ts'
import { configureDiagReporting } from './problem-report/ops.ts'

interface DiagnosticsDeps {
  platform: Platform
  lifecycle: Lifecycle
  config: DesktopConfig
  storage: Storage
  account: Account
  surfaces: Surfaces
  setup: { getStageWindow(): AppWindow | null }
}

/** The problem report and the debug server. */
export function installDiagnostics(deps: DiagnosticsDeps): void {
  const { platform, lifecycle, config, storage, account, surfaces, setup } = deps
  const { userData, logs } = platform.application.paths
  const { getCharacterWindow, getIslandWindow } = surfaces

  lifecycle.onStart('diagnostics', () => {
    configureDiagReporting({
      messages: platform.messages,
      config,
      platform,
      getCharacterWindow,
      getCurrentSession: () => account.auth.getCurrentSession(),
      getDeviceId: () => getDeviceId(storage.sealed),
    })
    void startDebugServer({
      folder: join(userData, 'debug'),
      routes: {
        ...createDebugPageRoutes({
          getCharacterWindow,
          getIslandWindow,
          getStageWindow: setup.getStageWindow,
        }),
        'POST /sketch': sketchRoute(surfaces),
        'POST /diag-bundle': () => ({ body: writeDiagBundle(logs) }),
        'GET /ipc-ops': () => ({ body: { ok: true, ...listDomainOps(platform.messages) } }),
      },
    })
  })
  lifecycle.onCleanUp('will-quit', 'debug-server', removeDebugServerToken)
}
