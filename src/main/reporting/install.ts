import { join } from 'node:path'
import type { Jarn } from '../jarn.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { createDebugPageRoutes } from './debug-server/page-routes.ts'
import { startDebugServer } from './debug-server/server.ts'
import { writeDiagBundle } from './problem-report/bundles.ts'
import { configureDiagReporting } from './problem-report/ops.ts'

export function installDiagnostics(jarn: Jarn): void {
  const { platform, config, store, surfaces, setup, account } = jarn
  const { userData, logs } = platform.application.paths
  configureDiagReporting({
    messages: platform.messages,
    config,
    platform,
    getCharacterWindow: surfaces.getCharacterWindow,
    getCurrentSession: () => account.auth.getCurrentSession(),
    getDeviceId: () => getDeviceId(store),
  })
  void startDebugServer({
    folder: join(userData, 'debug'),
    routes: {
      ...createDebugPageRoutes({ ...surfaces, ...setup }),
      'POST /diag-bundle': () => ({ body: writeDiagBundle(logs) }),
    },
  })
}
