import { join } from 'node:path'
import { getDeviceId } from '../analytics/device-id.ts'
import type { Jarn } from '../jarn.ts'
import { createDebugPageRoutes } from './debug-page-routes.ts'
import { startDebugServer } from './debug-server.ts'
import { registerDiagReportOps } from './report-ops.ts'

export function installDiagnostics(jarn: Jarn): void {
  const { platform, config, store, surfaces, account } = jarn
  const { getCharacterWindow, getIslandWindow } = surfaces
  registerDiagReportOps({
    messages: platform.messages,
    config,
    platform,
    getCharacterWindow,
    getCurrentSession: () => account.auth.getCurrentSession(),
    getDeviceId: () => getDeviceId(store),
  })
  void startDebugServer({
    folder: join(platform.application.paths.userData, 'debug'),
    routes: createDebugPageRoutes({ getCharacterWindow, getIslandWindow, getStageWindow: () => null }),
  })
}
