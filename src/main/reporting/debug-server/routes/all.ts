import type { Platform } from '../../../../platform/platform.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import type { Backend } from '../../../backend/install.ts'
import type { Input } from '../../../desktop/input/install.ts'
import { listDomainOps } from '../../../ipc/domain-channels.ts'
import type { Surfaces } from '../../../surfaces/install.ts'
import { writeDiagBundle } from '../../problem-report/bundles.ts'
import { answerDryRoute } from '../dry-runs/answer.ts'
import { clickDryRoute } from '../dry-runs/click.ts'
import type { StagingGrants } from '../dry-runs/staging-grants.ts'
import type { DebugRoutes } from '../route.ts'
import { characterRoutes } from './character.ts'
import { type ConnectorReads, connectorRoutes } from './connectors.ts'
import { type EmitPttEdge, inputRoutes } from './input.ts'
import { intentReplayRoute } from './intent-replay.ts'
import { islandRoutes } from './island.ts'
import { pageRoutes } from './pages.ts'
import { pictureRoutes } from './pictures.ts'
import { type DebugLanes, plannerRoutes } from './planner.ts'
import { processesRoute } from './processes.ts'
import { type SetupControls, setupRoutes } from './setup.ts'
import { sketchRoute } from './sketch.ts'

export interface DebugRoutesDeps {
  platform: Platform
  surfaces: Surfaces
  input: Input
  backend: Backend
  stagingGrants: StagingGrants
  setup: SetupControls & { getStageWindow(): AppWindow | null }
  voice: { debugEmitPttEdge: EmitPttEdge }
  agent: { debugLanes: DebugLanes | undefined }
  connectors: { debugReads: ConnectorReads }
  selfTests: { nativeModulesSelfTest(): Promise<object>; installAndLaunch(): Promise<object> }
}

/** Every route but those of the traces, which the server answers itself. */
export function createDebugRoutes(deps: DebugRoutesDeps): DebugRoutes {
  const { platform, surfaces, input, backend, stagingGrants, setup, voice, agent, connectors, selfTests } =
    deps
  const { application, messages } = platform
  const { getCharacterWindow, getIslandWindow } = surfaces
  const { ensureOverlayWindow } = surfaces.overlays
  return {
    ...inputRoutes(input, voice.debugEmitPttEdge),
    ...characterRoutes(getCharacterWindow),
    ...plannerRoutes(agent.debugLanes),
    ...connectorRoutes(connectors.debugReads),
    ...islandRoutes(surfaces),
    ...setupRoutes(setup),
    ...pageRoutes({ getCharacterWindow, getIslandWindow, getStageWindow: setup.getStageWindow }),
    ...pictureRoutes({ getCharacterWindow, getIslandWindow, ensureOverlayWindow }),
    'POST /sketch': sketchRoute(surfaces),
    'POST /click-dry': clickDryRoute(getCharacterWindow),
    'POST /answer-dry': answerDryRoute(getCharacterWindow, stagingGrants),
    'POST /intent-replay': intentReplayRoute(backend.access),
    'POST /diag-bundle': () => ({ body: writeDiagBundle(application.paths.logs) }),
    'POST /native-modules': async () => ({
      body: { ok: true, ...(await selfTests.nativeModulesSelfTest()) },
    }),
    'POST /browser-install': async () => ({ body: { ok: true, ...(await selfTests.installAndLaunch()) } }),
    'GET /processes': processesRoute(application),
    'GET /ipc-ops': () => ({ body: { ok: true, ...listDomainOps(messages) } }),
  }
}
