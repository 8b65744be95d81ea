/*
 * Builds the crew manager from the parts of the application and ties it to the lifecycle. News
 * flows out through `onChange`, as tasks for the announcements and as crews for the windows. Calls
 * from pages and the restoring of saved crews begin only when the lifecycle starts. The returned
 * manager is the same one that the IPC handlers use.
 */
import type { Platform } from '../../platform/platform.ts'
import { crewTasksOf } from '../../shared/crews/crew-task.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import type { Backend } from '../backend/install.ts'
import type { Browsers } from '../browsers/install.ts'
import type { Apps } from '../desktop/apps/install.ts'
import type { Windows } from '../desktop/windows/install.ts'
import { emitToWindows } from '../ipc/domain-events.ts'
import type { SurfaceLeases } from '../leases/surface-leases.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { TaskMailbox } from '../mailbox/task-mailbox.ts'
import type { Surfaces } from '../surfaces/install.ts'
import type { Tasks } from '../tasks/install.ts'
import { createRedact } from '../tasks/redact.ts'
import { createWorkerTurn } from '../tasks/worker/turns/turn-client.ts'
import { registerCrewIpc } from './crew-ops.ts'
import { createCrewManager } from './manager/crew-manager.ts'
import type { CrewManagerDeps } from './manager/deps.ts'
import { createProjectOverview } from './plan/project-overview.ts'
import { crewRules } from './rules/worker-rules.ts'
import { createStartFocusStealWatch } from './screen/focus/focus-watch.ts'
import { createCrewScreen } from './screen/tiles/split-screen.ts'
import { createCrewSurfaceViews } from './screen/views/surface-views.ts'
import type { TerminalViewDeps } from './screen/views/terminal-view.ts'
import { createCrewBrowsers } from './workers/crew-browsers.ts'
import { type CrewCopies, createCrewWorkspaces } from './workspace/crew-workspaces.ts'

interface CrewsDeps extends Pick<CrewManagerDeps, 'unshown' | 'simulator'> {
  platform: Pick<Platform, 'application' | 'messages' | 'os' | 'screen' | 'windows'>
  lifecycle: Lifecycle
  backend: Pick<Backend, 'access'>
  surfaces: Pick<Surfaces, 'attached' | 'getCharacterWindow' | 'getIslandWindow'> &
    TerminalViewDeps['surfaces']
  windows: Windows
  apps: Apps
  mailbox: TaskMailbox
  tasks: Tasks
  copies: CrewCopies
  leases: SurfaceLeases
  browsers: Pick<Browsers, 'workers' | 'taskWindows'>
  /**
   * Used for the project overview, which the planning of a crew gets.
   */
  isBlockedPath(path: string): boolean
  /** Announces the ends and questions of crews, which it gets as tasks. */
  publishOperations(tasks: readonly BackgroundTask[]): void
}

/** Several workers on one goal. */
export function installCrews(deps: CrewsDeps) {
  const {
    platform,
    lifecycle,
    backend,
    surfaces,
    windows,
    apps,
    mailbox,
    tasks,
    copies,
    leases,
    unshown,
    simulator,
  } = deps
  const { messages, os, screen } = platform
  const redact = createRedact(process.env)
  // The callback names `manager`, which is declared only in the next statement. That works as long
  // as `keep` stores it for later; calling it right away would throw.
  const folder = lifecycle.keep('crews', { memory: () => manager.erase() })
  // The workspaces get the same folder as the manager, and the manager, workspaces and screen
  // share one `leases` object, so a claim made through one of them is visible to the others.
  const manager = createCrewManager({
    folder,
    tasks: tasks.manager,
    accountId: lifecycle.accountId,
    mailbox,
    turn: createWorkerTurn(backend.access),
    leases,
    browsers: createCrewBrowsers(deps.browsers),
    workspaces: createCrewWorkspaces({ folder, copies, leases }),
    rules: crewRules,
    screen: createCrewScreen({ screen, windows, apps, leases }),
    startFocusStealWatch: createStartFocusStealWatch({
      focusGuard: apps.focusGuard,
      pointer: screen.pointer,
      frontApp: () => apps.getFrontmostAppInfo({ quiet: true }),
    }),
    createViews: createCrewSurfaceViews({ platform, surfaces, redact, os, windows, apps }),
    unshown,
    simulator,
    projectOverview: createProjectOverview(deps.isBlockedPath),
    redact,
    onChange(crews) {
      // Both receivers get the full list of crews at each change, not just the crew that changed.
      deps.publishOperations(crewTasksOf(crews))
      // Hides the outer `windows` inside this callback. The two windows are looked up again at
      // each change, because either can be null at that moment.
      const windows = [surfaces.getCharacterWindow(), surfaces.getIslandWindow()].filter(
        (each) => each !== null,
      )
      emitToWindows(windows, IPC_DOMAIN.background, 'jarn:crew:update', crews)
    },
  })
  // Handed over as a bare function, like `beforeQuit` and `dispose` below, so these methods must
  // work without `this`.
  lifecycle.onAccountChange('crews', manager.accountChanged)
  lifecycle.onStart('crews', () => {
    // The handlers are registered before the restore starts, and the restore is not awaited. A
    // page can therefore call the manager while crews are still coming back.
    registerCrewIpc({ messages, manager, attached: surfaces.attached.files })
    // A failed restore is logged and does not stop the application from starting.
    void manager.restore().catch((error) => console.warn('[jarn-crew] restore failed:', error))
  })
  lifecycle.onCleanUp('finish', 'crews', manager.beforeQuit)
  // Before the tasks pause: their new state would count as the user's pause.
  lifecycle.onCleanUp('before-quit', 'crews', manager.dispose)
  // A relaunch disposes of the manager in the same way as a quit does.
  lifecycle.onCleanUp('relaunch', 'crews', manager.dispose)
  return manager
}
