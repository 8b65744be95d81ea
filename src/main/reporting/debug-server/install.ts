import { isDebugRun } from '../../config/debug-run.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { DebugRoutesDeps } from './routes/all.ts'

interface DebugServerDeps extends DebugRoutesDeps {
  lifecycle: Lifecycle
}

/** The loopback server through which local tools drive and inspect a debug run. Other runs never load its code. */
export function installDebugServer(deps: DebugServerDeps): void {
  const { lifecycle } = deps
  if (!isDebugRun()) return

  lifecycle.onStart('debug-server', async () => {
    const [{ startDebugServer }, { removeDebugServerToken }, { createDebugRoutes }] = await Promise.all([
      import('./server.ts'),
      import('./token.ts'),
      import('./routes/all.ts'),
    ])
    const folder = lifecycle.keep('debug')
    lifecycle.onCleanUp('will-quit', 'debug-server', () => removeDebugServerToken(folder))
    await startDebugServer({ folder, routes: createDebugRoutes(deps) })
  })
}
