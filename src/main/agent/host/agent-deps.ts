/*
 * Names what the agent needs from the rest of the main process, as types only, so nothing here
 * runs or is loaded. Some members are whole areas, while others are single functions or areas
 * narrowed with Pick and Omit. Many types are looked up in the module that provides or uses the
 * member, so a changed signature there shows up here as a type error at the wiring instead of
 * drifting apart. createAskHooks, for one, picks its areas from this interface by name.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { CrewStartInput, CrewStartResult } from '../../../shared/crews/controls.ts'
import type { LoopPlace } from '../../../shared/loop/request.ts'
import type { Account } from '../../account/install.ts'
import type { AppActions } from '../../app-knowledge/actions/fire.ts'
import type { Backend } from '../../backend/install.ts'
import type { Browsers } from '../../browsers/install.ts'
import type { AgentWork } from '../../coding/agent-work.ts'
import type { BuildTools } from '../../coding/build-tools/install.ts'
import type { StartedCommand } from '../../coding/command-watch/watcher.ts'
import type { AskJobs } from '../../daily/jobs/job-asks.ts'
import type { CommandJobs } from '../../daily/jobs/job-commands.ts'
import type { JobStore } from '../../daily/jobs/job-store.ts'
import type { DayPlan } from '../../daily/plan/day-plan.ts'
import type { Accessibility } from '../../desktop/accessibility/install.ts'
import type { Apps } from '../../desktop/apps/install.ts'
import type { Helper } from '../../desktop/helper/install.ts'
import type { Input } from '../../desktop/input/install.ts'
import type { Media } from '../../desktop/media/install.ts'
import type { SpotifyPlayer } from '../../desktop/media/spotify/player.ts'
import type { Menus } from '../../desktop/menus/install.ts'
import type { Perception } from '../../desktop/perception/install.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import type { Windows } from '../../desktop/windows/install.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Memory } from '../../memory/install.ts'
import type { PermissionServices } from '../../permissions/permissions.ts'
import type { Projects } from '../../projects/install.ts'
import type { ProjectKnowledge } from '../../projects/install-knowledge.ts'
import type { BlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import type { FolderReaders } from '../../safety/blocked-folders/install-readers.ts'
import type { CommandPolicy } from '../../safety/commands/policy.ts'
import type { Verdicts } from '../../safety/verdicts/install.ts'
import type { Storage } from '../../storage/install.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import type { Tasks } from '../../tasks/install.ts'
import type { World } from '../../world/install.ts'
import type { ComputerAct } from '../computer-use/executor/computer-act.ts'
import type { SituationSources } from '../situation/live/sources.ts'
import type { CodingSessions } from '../situation/live/terminal-sources.ts'
import type { WorkChangesDeps } from '../tools/delegate/work-changes.ts'
import type { SaveSkill } from '../tools/memory/save-skill.ts'
import type { RoadmapIdeas } from '../tools/projects/roadmap-operation.ts'
import type { ReminderDeps } from '../tools/service/reminders.ts'
import type { createTimerTools } from '../tools/service/timers.ts'
import type { HandsWiringDeps } from './computer/hands-deps.ts'
import type { ScopeDeps } from './controls/scope.ts'
import type { ConnectedServicesDeps } from './live/connected-services.ts'
import type { ReadAgentSession } from './live/session-readers.ts'

/** What the agent takes from other areas. Each installer below picks what it needs of it. */
export interface AgentDeps {
  platform: Platform
  lifecycle: Lifecycle
  storage: Storage
  account: Account
  backend: Backend
  surfaces: Surfaces
  apps: Apps
  helper: Helper
  windows: Windows
  accessibility: Accessibility
  /**
   * Leaves out the sources that a caller doesn't supply here; code that needs the complete
   * SituationSources has to add them. Omit doesn't check its names: if one of them is renamed in
   * SituationSources, the old name here is silently ignored and the renamed source is expected
   * from the caller.
   */
  situationSources: Omit<
    SituationSources,
    | 'termTabs'
    | 'canListTermTabsUnasked'
    | 'agentSessions'
    | 'git'
    | 'memory'
    | 'aiEnv'
    | 'location'
    | 'blocks'
    | 'recentLinks'
    | 'services'
  >
  memory: Memory
  browsers: Browsers
  input: Input
  permissions: PermissionServices
  /**
   * createAskHooks hands over functions such as recordAsk and prefetch.forget without their
   * object, so they can't rely on `this`. The same goes for rearmSynthInput of the input and
   * suggestPageScripts of the browsers.
   */
  perception: Perception
  /**
   * Joins what two users need: the connections for the scope, and the deps of the connected
   * services except for four that aren't taken from the caller.
   */
  connectors: Pick<ScopeDeps, 'connections'> &
    Omit<ConnectedServicesDeps, 'findSkills' | 'standingApprovals' | 'outflow' | 'serviceArgs'>
  media: Media
  playOnSpotify: SpotifyPlayer
  blockedFolders: BlockedFolders
  folders: FolderReaders
  commandPolicy: CommandPolicy
  toolchain: Toolchain
  world: World
  verdicts: Verdicts
  /**
   * The object must satisfy both declarations of liveAgentSessions, so its sessions need to fit
   * what CodingSessions expects as well as ReadAgentSession.
   */
  coding: Pick<CodingSessions, 'liveAgentSessions'> & {
    liveAgentSessions(): ReadAgentSession[]
    history: { search(words: string): Promise<string> }
  }
  agentWork: AgentWork
  buildTools: BuildTools
  /**
   * A function and not a list, so the places can be read anew at each call.
   */
  devServerPlaces(): LoopPlace[]
  /** Follows a command that an ask has left running in a terminal. */
  watchCommand(command: StartedCommand): void
  terminals: Terminals
  projects: Projects
  projectKnowledge: ProjectKnowledge
  addIdea: RoadmapIdeas['addIdea']
  saveSkill: SaveSkill
  dayPlan: Pick<DayPlan, 'planDay'>
  computerAct: ComputerAct
  appMenus: Pick<Menus, 'resolveHandoffWindow'>
  appActions: AppActions
  handsSources: HandsWiringDeps['handsSources']
  /**
   * Takes only the first parameter of the manager's start, so a further one added there would not
   * be offered here.
   */
  startTask(input: Parameters<BackgroundTaskManager['start']>[0]): ReturnType<BackgroundTaskManager['start']>
  /**
   * Has the type of the manager's `list` member, not of an array of tasks. `jobs` below does the
   * same with the job store.
   */
  tasks: BackgroundTaskManager['list']
  /**
   * This and the next two take their types from WorkChangesDeps, so they can be passed on to the
   * work changes as they are.
   */
  changeTask: WorkChangesDeps['changeTask']
  changeCrew: WorkChangesDeps['changeCrew']
  crewOf: WorkChangesDeps['crewOf']
  cancelTask: BackgroundTaskManager['cancel']
  answerTask: BackgroundTaskManager['answer']
  /**
   * createAskHooks passes this to the draft hook, which runs before an ask's footprints and
   * outflow are begun.
   */
  takeHandedDraft: Tasks['takeHandedDraft']
  /**
   * Starting a crew is asynchronous, and the caller learns the outcome from the CrewStartResult.
   */
  startCrew(input: CrewStartInput): Promise<CrewStartResult>
  askJobs: AskJobs
  jobs: JobStore['list']
  commandJobs: CommandJobs
  /**
   * The type of the first argument of createTimerTools. The function is imported only as a type,
   * so this adds no dependency at run time.
   */
  timers: Parameters<typeof createTimerTools>[0]
  addReminder: ReminderDeps['addReminder']
}
