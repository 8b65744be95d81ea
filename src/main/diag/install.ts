/*
 * Connects the diagnostics to the parts that `jarn` already holds. It first hands the report code
 * its sources, then starts a server whose routes join the debug pages to one that writes a bundle
 * from the logs folder.
 */
import { join } from 'node:path'
import { getDeviceId } from '../analytics/device-id.ts'
import type { Jarn } from '../jarn.ts'
import { writeDiagBundle } from './bundles.ts'
import { createDebugPageRoutes } from './debug-page-routes.ts'
import { startDebugServer } from './debug-server.ts'
import { configureDiagReporting } from './report-ops.ts'

export function installDiagnostics(jarn: Jarn): void {
  const { platform, config, store, surfaces, setup, account } = jarn
  const { userData, logs } = platform.application.paths
  configureDiagReporting({
    messages: platform.messages,
    config,
    platform,
    getCharacterWindow: surfaces.getCharacterWindow,
    // Looked up anew at each call, not kept from the time of installation.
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
