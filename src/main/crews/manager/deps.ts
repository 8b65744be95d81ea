import type { CrewRun, CrewUnshown } from '../../../shared/crews/crew.ts'
import type { SurfaceLeases } from '../../leases/surface-leases.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import type { TaskMailboxAccess } from '../../tasks/manager/deps.ts'
import type { WorkerTurn } from '../../tasks/worker/options.ts'
import type { CrewBrowsers } from '../contract/browsers.ts'
import type { StartFocusStealWatch } from '../contract/focus-watch.ts'
import type { CrewScreen } from '../contract/screen.ts'
import type { CreateSurfaceViews } from '../contract/surface-views.ts'
import type { CrewRules } from '../contract/worker-rules.ts'
import type { CrewWorkspaces } from '../contract/workspaces.ts'
import type { SimulatorState } from '../plan/capabilities.ts'

export interface CrewManagerDeps {
  /** Holds a folder for each crew. */
  folder: string
  tasks: Pick<
    BackgroundTaskManager,
    | 'start'
    | 'list'
    | 'subscribe'
    | 'control'
    | 'answer'
    | 'cancel'
    | 'erase'
    | 'busy'
    | 'crewLink'
    | 'stopTaskProcesses'
    | 'crewCopyRemoved'
    | 'hideCrewViews'
    | 'showCrewViews'
    | 'noteReview'
  >
  mailbox: Pick<TaskMailboxAccess, 'post'>
  /** The account that is signed in. */
  accountId(): string | undefined
  turn: WorkerTurn
  leases: SurfaceLeases
  workspaces: CrewWorkspaces
  rules: CrewRules
  /** Without it the workers' windows are not shown beside the user's. */
  screen?: CrewScreen
  startFocusStealWatch?: StartFocusStealWatch
  createViews?: CreateSurfaceViews
  /** Without it no worker is offered a browser. */
  browsers?: CrewBrowsers
  simulator?(): Promise<SimulatorState>
  /** Names the top files of a project. */
  projectOverview?(folder: string): Promise<string>
  /** Whether the user shares the screen or is on a call, so that nothing may be shown. */
  unshown(): Promise<CrewUnshown | undefined>
  redact(text: string): string
  /** Gets the account's crews after a change of any. */
  onChange(crews: readonly CrewRun[]): void
  /** How long nothing may run before the user gets the whole screen back. */
  parkMs?: number
}
