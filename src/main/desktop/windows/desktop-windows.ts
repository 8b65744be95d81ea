/*
 * Assembles the window features into one object by creating each part with the dependencies and
 * the parts made before it. The helper access comes first, then the window lists, then changes to
 * windows, and the application and tiling features build on those. The parts share one `askHelper`
 * and one set of list functions. Functions that only the parts need among themselves are held back
 * from the result.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { ServedHelper } from '../helper/served-helper.ts'
import { type AppWindowsDeps, createAppWindows } from './app-windows.ts'
import { createAskHelper } from './ask-helper.ts'
import { createFullScreen, type FullScreenDeps } from './full-screen.ts'
import { summonWindowHere } from './summon-window.ts'
import { createTiling } from './tiling.ts'
import { visibleWindowCounts } from './visible-windows.ts'
import { createWindowChanges } from './window-changes.ts'
import { createWindowFrames } from './window-frames.ts'
import { createWindowGeometry } from './window-geometry.ts'
import { createWindowLists, type WindowListDeps } from './window-list.ts'

/**
 * Each dependency is picked from the part that uses it, so a change to its type there carries over
 * to here.
 */
export interface DesktopWindowsDeps
  extends Pick<ServedHelper, 'runHelper' | 'runHelperOnce'>,
    Pick<WindowListDeps, 'screen' | 'axBinaryPath' | 'screenCaptureAllowed' | 'isDeskDisplayId' | 'now'>,
    Pick<FullScreenDeps, 'axControlAllowed' | 'isLiveSetupActive' | 'runningAppsDetailed'>,
    Pick<AppWindowsDeps, 'sleep'> {
  os: Pick<OperatingSystem, 'name' | 'run'>
}

/**
 * Derived from the factory, so a function added to the result appears in the type by itself.
 */
export type DesktopWindows = ReturnType<typeof createDesktopWindows>

/** Lists, moves, raises and tiles the windows of the user's applications. */
export function createDesktopWindows(deps: DesktopWindowsDeps) {
  const askHelper = createAskHelper(deps)
  // `forgetWindows` is separated from the other list functions so that it reaches the parts
  // through `shared` but isn't spread into the result.
  const { forgetWindows, ...lists } = createWindowLists({ ...deps, askHelper })
  const shared = { ...deps, ...lists, askHelper, forgetWindows }
  // `changeIfAllowed` is taken out for the same reason. `raiseById` is named because the
  // application windows need it too, and so it has to be put back into the result by hand.
  const { changeIfAllowed, raiseById, ...changes } = createWindowChanges(shared)
  const { registerWindowGeometryProvider, ...frames } = createWindowFrames(shared)

  return {
    ...lists,
    ...changes,
    raiseById,
    ...createAppWindows({ ...shared, changeIfAllowed, raiseById }),
    ...createTiling({ ...shared, ...changes }),
    ...frames,
    leaveFullscreen: createFullScreen(shared),
    // Binds the shared list, so callers pass only application names.
    visibleWindowCounts: (apps: readonly string[]) => visibleWindowCounts(apps, lists.listWindows),
    summonWindowHere: (app: string, folder?: string) => summonWindowHere(deps.os, app, folder),

    /** Makes workspaces place windows through the shared list instead of one helper run each. */
    installWorkspaceGeometry: () =>
      registerWindowGeometryProvider(createWindowGeometry({ ...lists, ...changes })),
  }
}
