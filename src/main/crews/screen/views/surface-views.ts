/*
 * Gives the terminal and the simulator of one worker the same tile object, so that each sees what
 * the other has claimed and their reasons for not being shown end up in one list.
 */
import type { CreateSurfaceViews } from '../../contract/surface-views.ts'
import { createSimulatorShowing, type SimulatorShowingDeps } from './simulator-showing.ts'
import { createTerminalShowing, type TerminalShowingDeps } from './terminal-showing.ts'
import { createWorkerTile } from './worker-tile.ts'

type SurfaceViewsDeps = SimulatorShowingDeps & TerminalShowingDeps

/** Shows a worker's terminal or its simulated iPhone beside the user's window, without taking the focus. */
export const createCrewSurfaceViews =
  (deps: SurfaceViewsDeps): CreateSurfaceViews =>
  (context) => {
    const tile = createWorkerTile(context)
    const terminal = createTerminalShowing(deps, tile, context)
    const simulator = createSimulatorShowing(deps, tile, context)
    return {
      notShown: tile.notShown,
      terminalStarted: ({ title }, read) => terminal.started({ title, read }),
      simulatorStarted: simulator.started,
      async close() {
        // The terminal and the tile are let go before the first wait, so a slow simulator holds up
        // neither.
        terminal.close()
        tile.release()
        await simulator.close()
      },
    }
  }
