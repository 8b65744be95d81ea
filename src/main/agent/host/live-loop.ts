import { rm } from 'node:fs/promises'
import type { Platform } from '../../../platform/platform.ts'
import type { CrewStartInput, CrewStartResult } from '../../../shared/crews/controls.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { LOOP_IPC } from '../../../shared/ipc/loop.ts'
import type { LoopEvent } from '../../../shared/loop/events.ts'
import type { LoopPlace } from '../../../shared/loop/request.ts'
import { isActingTool } from '../../../shared/loop/steps.ts'
import { type PhraseRotation, pickPhrase } from '../../../shared/loop/wording/phrases.ts'
import { pause } from '../../../shared/util/pause.ts'
import type { Account } from '../../account/install.ts'
import type { AppActions } from '../../app-knowledge/actions/fire.ts'
import type { Backend } from '../../backend/install.ts'
import type { Browsers } from '../../browsers/install.ts'
import type { AgentWork } from '../../coding/agent-work.ts'
import type { BuildTools } from '../../coding/build-tools/install.ts'
import type { StartedCommand } from '../../coding/command-watch/watcher.ts'
import { createSelectAgentTab } from '../../coding/tab-choice/select-tab.ts'
import type { AskJobs } from '../../daily/jobs/job-asks.ts'
import type { DayPlan } from '../../daily/plan/day-plan.ts'
import type { Accessibility } from '../../desktop/accessibility/install.ts'
import type { Apps } from '../../desktop/apps/install.ts'
import { createAppCloser } from '../../desktop/chores/close-app.ts'
import type { Helper } from '../../desktop/helper/install.ts'
import type { Input } from '../../desktop/input/install.ts'
import { writeClipboardForUser } from '../../desktop/input/user-copy.ts'
import type { Perception } from '../../desktop/perception/install.ts'
import { isPrivateFront } from '../../desktop/perception/privacy/sensitive-screen.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import { createRunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import type { Windows } from '../../desktop/windows/install.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { frameAlive } from '../../ipc/page-send.ts'
import { perAccount } from '../../lifecycle/kept.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Memory } from '../../memory/install.ts'
import { guardedFetch } from '../../network/guarded-fetch.ts'
import { fetchNamedSource } from '../../network/named-source.ts'
import { fetchPageText } from '../../network/page-text.ts'
import type { PermissionServices } from '../../permissions/permissions.ts'
import type { Projects } from '../../projects/install.ts'
import type { ProjectKnowledge } from '../../projects/install-knowledge.ts'
import type { BlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import type { FolderReaders } from '../../safety/blocked-folders/install-readers.ts'
import type { CommandPolicy } from '../../safety/commands/policy.ts'
import { isOpenOffer } from '../../safety/outflow/open-offer.ts'
import { createOutflows } from '../../safety/outflow/outflows.ts'
import { createControlJudge } from '../../safety/verdicts/control-judge.ts'
import type { Verdicts } from '../../safety/verdicts/install.ts'
import type { Storage } from '../../storage/install.ts'
import { screenCaptureAllowed } from '../../storage/privacy-gate.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import { narrowScope } from '../../tasks/delegation/narrow-scope.ts'
import { isTaskText } from '../../tasks/own-texts.ts'
import { resultOfAsk, searchTaskResults } from '../../tasks/reports/task-results.ts'
import { track } from '../../telemetry/analytics/track.ts'
import type { World } from '../../world/install.ts'
import type { ComputerAct } from '../computer-use/executor/computer-act.ts'
import { instantStart } from '../fast-lane/turns/instant-start.ts'
import { planDayStart } from '../fast-lane/turns/plan-day-start.ts'
import { saveReplyStart } from '../fast-lane/turns/save-reply-start.ts'
import { createSideCalls } from '../fast-lane/turns/side-calls.ts'
import { createAccountLog } from '../loop/action-log/account-log.ts'
import { createActionLog } from '../loop/action-log/action-log.ts'
import { createProbe } from '../loop/checks/probe/create-probe.ts'
import type { ProbeReaders } from '../loop/checks/probe/target-probe.ts'
import { createLoopBridgeMain } from '../loop/confirm/bridge.ts'
import { StandingApprovalsStore } from '../loop/confirm/standing-approvals.ts'
import { threadEntryOfLog } from '../loop/history/thread-entry.ts'
import { loopOsFor } from '../loop/os/for-system.ts'
import type { LoopTools } from '../loop/tool-contract.ts'
import type { FastStart } from '../loop/turn/deps.ts'
import { createFollowupWatch } from '../loop/watchers/followup-watch.ts'
import { Handles } from '../names/handles.ts'
import { createLiveSituation } from '../situation/live/live-situation.ts'
import type { SituationSources } from '../situation/live/sources.ts'
import { type CodingSessions, createTerminalSources } from '../situation/live/terminal-sources.ts'
import { createSessionNowReader } from '../situation/threads/sessions.ts'
import { reuseOpenTarget } from '../targets/addresses.ts'
import { answerTool } from '../tools/answer/answer-tool.ts'
import { asksForCopy } from '../tools/answer/asks-for-copy.ts'
import { createAnswerReads } from '../tools/answer/log-reads.ts'
import { delegateTool } from '../tools/delegate/delegate-tool.ts'
import type { WorkChangesDeps } from '../tools/delegate/work-changes.ts'
import { filesTool } from '../tools/files/files-tool.ts'
import { createTakeScreenshot } from '../tools/files/take-screenshot.ts'
import { focusForGuide } from '../tools/guide/focus.ts'
import { guideTool } from '../tools/guide/guide-tool.ts'
import { lookTool } from '../tools/look/look-tool.ts'
import { askBeforeKeeping } from '../tools/memory/asked-to-keep.ts'
import { type SaveSkill, withSkills } from '../tools/memory/save-skill.ts'
import { createAppClosing } from '../tools/open/close-target.ts'
import { focusHandle } from '../tools/open/focus-handle.ts'
import { openTool } from '../tools/open/open-tool.ts'
import { developerToolsOperation } from '../tools/projects/developer-tools.ts'
import { projectOperations } from '../tools/projects/operations.ts'
import { projectsTool } from '../tools/projects/projects-tool.ts'
import { type RoadmapIdeas, roadmapOperation } from '../tools/projects/roadmap-operation.ts'
import { docsFetchTool } from '../tools/search/docs-fetch.ts'
import { historySearchTool } from '../tools/search/history-search.ts'
import { memorySearchTool } from '../tools/search/memory-search.ts'
import { screenHistoryTool } from '../tools/search/screen-history.ts'
import { toolsSearchTool } from '../tools/search/tools-search.ts'
import { worldSearchTool } from '../tools/search/world-search.ts'
import type { AskHook } from './base/deps.ts'
import { createLoopHost } from './base/loop-host.ts'
import { createLiveFolders } from './commands/live-folders.ts'
import { liveRunTool } from './commands/live-run.ts'
import type { HandsWiringDeps } from './computer/hands-deps.ts'
import { createLiveComputer } from './computer/live-computer.ts'
import { createLoopControls } from './controls/controls.ts'
import type { ScopeDeps } from './controls/scope.ts'
import { createActionGate } from './live/action-gate.ts'
import { closeLookedAtHook } from './live/close-looked-at.ts'
import { createCoachedSender } from './live/coaching.ts'
import { type ConnectedServicesDeps, createConnectedServices } from './live/connected-services.ts'
import { createFastDeps } from './live/fast-deps.ts'
import { followupHook } from './live/followup-hook.ts'
import { createAskFootprints } from './live/footprints.ts'
import { createAskClassJudge, createLaneJudge } from './live/lane-judge.ts'
import { type LiveHost, wrapLoopHost } from './live/live-host.ts'
import { createLiveServices, type LiveServicesDeps } from './live/live-services.ts'
import { createLookReaders } from './live/look-readers.ts'
import { createLoopMemory } from './live/loop-memory.ts'
import { createLoopWorld } from './live/loop-world.ts'
import { withMachineFacts } from './live/machine-facts.ts'
import { pageWatchHook } from './live/page-watch.ts'
import { createProbeReaders } from './live/probe-readers.ts'
import { reportingHook } from './live/reporting-hook.ts'
import type { ReadAgentSession } from './live/session-readers.ts'
import { createLoopSkills } from './live/skills.ts'
import { createLiveStepShots } from './live/step-shots.ts'
import { tileAfterHook } from './live/tile-after.ts'
import { verifyShadowHook } from './live/verify-shadow.ts'
import { createOpener } from './open/opener.ts'
import { createAskAttachments } from './planner-call/attachments.ts'
import { createPlannerFrames, frameImageOf } from './planner-call/frames.ts'
import { createLivePlanner, PLANNER_PROTOCOL } from './planner-call/live-planner.ts'
import { macOffline } from './planner-call/offline.ts'
import { liveSessionTool } from './sessions/live-sessions.ts'

export interface LiveLoopParams {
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
  situationSources: Omit<
    SituationSources,
    | 'termTabs'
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
  perception: Perception
  connectors: Pick<ScopeDeps, 'connections'> &
    Omit<ConnectedServicesDeps, 'findSkills' | 'standingApprovals' | 'hasReadOutside' | 'serviceArgs'>
  media: LiveServicesDeps['media']
  blockedFolders: BlockedFolders
  folders: FolderReaders
  commandPolicy: CommandPolicy
  toolchain: Toolchain
  world: World
  verdicts: Verdicts
  coding: Pick<CodingSessions, 'liveAgentSessions'> & {
    liveAgentSessions(): ReadAgentSession[]
    history: { search(words: string): Promise<string> }
  }
  agentWork: AgentWork
  buildTools: BuildTools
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
  appActions: AppActions
  handsSources: HandsWiringDeps['handsSources']
  startTask(input: Parameters<BackgroundTaskManager['start']>[0]): ReturnType<BackgroundTaskManager['start']>
  tasks: BackgroundTaskManager['list']
  changeTask: WorkChangesDeps['changeTask']
  changeCrew: WorkChangesDeps['changeCrew']
  isCrewApplied: WorkChangesDeps['isCrewApplied']
  cancelTask: BackgroundTaskManager['cancel']
  startCrew(input: CrewStartInput): Promise<CrewStartResult>
  askJobs: AskJobs
  timers: LiveServicesDeps['timers']
  addReminder: LiveServicesDeps['addReminder']
}

/** Assembles the agent loop from the running application. A new tool, fast start or hook is one line in its list. */
export function createLiveLoop(params: LiveLoopParams) {
  const { platform, storage, account, backend, surfaces, apps, input, permissions } = params
  const { perception, connectors, blockedFolders, coding, agentWork } = params
  const { lifecycle } = params
  const userData = lifecycle.dataFolder
  const taskFolders = { tasks: lifecycle.placeOf('tasks'), reports: lifecycle.placeOf('taskReports') }

  function deliver(event: LoopEvent): boolean {
    const window = surfaces.getCharacterWindow()
    if (!window || !frameAlive(window.page)) return false
    emitDomainEvent(window, IPC_DOMAIN.loop, LOOP_IPC.event, event)
    return true
  }

  const sender = createCoachedSender({
    settings: storage.settings,
    deliver,
    updateIsland: surfaces.updateIsland,
  })
  const followups = createFollowupWatch({
    emit: (signal) => track('loop_followup', { ...signal }),
    home: platform.os.homeFolder,
  })
  const bridge = createLoopBridgeMain({
    send: sender.sendLoopEvent,
    onConfirmExpired: (askId) => followups.cardExpired(askId, Date.now()),
  })
  const log = createAccountLog({
    dir: lifecycle.keep('actionLog', {
      facts: (facts) => log.forget(facts),
      asks: (askIds) => log.erase(askIds),
      memory: () => log.erase(),
    }),
    make: (dir) => createActionLog({ dir, toThread: threadEntryOfLog, warn: (line) => console.warn(line) }),
    // The stored session, because an ask must not wait for a token refresh before it can start or be stopped.
    account: async () => (await account.auth.sessions.read())?.user.id,
  })
  const outflows = createOutflows()
  const standingApprovals: StandingApprovalsStore = perAccount(
    lifecycle.keepApart('approvals', { memory: () => standingApprovals.eraseAll() }),
    (storagePath) => new StandingApprovalsStore({ storagePath }),
    (store) => store.dispose(),
  )
  const forgetSent = () => rm(sentRecord, { force: true })
  const sentRecord: string = lifecycle.keep('sentRecord', { asks: forgetSent, memory: forgetSent })
  const gate = createActionGate({
    ledgerPath: sentRecord,
    log,
    standingApprovals: () => standingApprovals.listActive(),
    confirm: bridge.confirm,
    judge: createControlJudge(params.verdicts.runVerdict),
    outflow: outflows.of,
  })
  const handles = new Handles()
  const footprints = createAskFootprints()
  const world = createLoopWorld({
    world: params.world,
    home: platform.os.homeFolder,
    footprints,
    blockedFolders,
    folders: params.folders,
    userBrowser: async () => params.browsers.defaultBrowser() || apps.resolveOpenBrowser(),
    appKnowledge: params.situationSources.knowledge,
    remembers: params.memory.isEnabled,
    frontTitle: async () => (await userFront())?.title,
  })
  const frames = createPlannerFrames({
    fetchAskFrame: () => perception.prefetch.frame().then((frame) => frame && frameImageOf(frame)),
    lastSkipReason: perception.frames.lastFrameSkip,
  })
  const attachments = createAskAttachments(surfaces)
  const planner = createLivePlanner({
    access: backend.access,
    askAccess: backend.askAccess,
    frames,
    attachedTo: attachments.of,
    toolNames: () => Object.keys(tools),
    card: world.card,
  })

  const { stop: stopWarmReads, ...terminalSources } = createTerminalSources(params.terminals, {
    liveAgentSessions: coding.liveAgentSessions,
    sessionNowFor: createSessionNowReader(platform.os.homeFolder),
  })
  const memory = createLoopMemory({
    memory: params.memory,
    access: backend.access,
    aiTools: {
      apps: apps.installedAppsCached,
      history: world.visitedPages,
      hasCli: async (name) => params.toolchain.hasCli(name),
    },
    emit: bridge.emit,
  })
  const skills = createLoopSkills(platform.os, world.worldParams)
  const connected = createConnectedServices({
    ...connectors,
    findSkills: skills.search,
    standingApprovals: () => standingApprovals.listActive(),
    serviceArgs: params.world.serviceArgs,
    hasReadOutside: (askId) => outflows.of(askId).hasReadOutside(),
  })
  const services = createLiveServices({
    os: platform.os,
    access: backend.access,
    media: params.media,
    timers: params.timers,
    addReminder: params.addReminder,
    connectedServices: connected.rows,
    callConnected: connected.call,
    searchMemory: memory.search,
    handBackWorkspace: (ask_id, order) => bridge.emit({ ask_id, kind: 'workspace', order }),
  })
  const situation = createLiveSituation({
    platform,
    apps,
    accessibility: params.accessibility,
    sources: {
      ...params.situationSources,
      ...terminalSources,
      ...services.sources,
      ...world.sources,
      memory: withMachineFacts(memory.forSituation, params.terminals.readLocalFacts),
      aiEnv: memory.aiEnv,
    },
    tabUrlsByTitle: params.browsers.tabUrlsByTitle,
    prefetchedText: perception.prefetch.text,
    earlierScreens: perception.history.latest,
    log,
    handles,
    skills: skills.rows,
  })
  surfaces.onAskFocus(situation.onAskFocus)
  const userFront = () => situation.frontNow({ user: true })
  const { os } = platform
  const { windows } = params
  const screenReads = createProbeReaders({
    isWindows: os.name === 'win32',
    helper: params.helper,
    situation,
    // On Windows, only Jarn's own tabs can be read.
    sessionText: async (tab) =>
      (await agentWork.windows?.tabs.text(tab.tty ?? '')) || params.terminals.sessionText(tab),
    agentSessions: coding.liveAgentSessions,
  })
  const loopOs = loopOsFor(os.name, { os, windows, input, sleep: pause })
  const files = filesTool({
    home: os.homeFolder,
    system: os.name,
    blockedFolders,
    isOwnText: (path) => isTaskText(taskFolders, path),
    trash: os.trash,
    async writeFile(path, content, mode) {
      // Noted first, so that no command runs the file in between.
      params.commandPolicy.noteOwnFile(path)
      await storage.userFiles.write(path, content, mode)
    },
    indexSearch: loopOs.indexSearch,
    takeScreenshot: createTakeScreenshot({
      ...perception.png,
      screenCaptureAllowed,
      screenRecordingGranted: perception.screenRecordingGranted,
      listWindows: windows.listWindows,
      handles,
      userFront,
    }),
    showPicture: (askId, { data, ...picture }) =>
      frames.keepPicture(askId, frameImageOf({ ...picture, data: data.toString('base64') }), 'file'),
  })
  const probeReaders: ProbeReaders = {
    readHead: files.readHead,
    memoryHas: memory.memoryHas,
    ...screenReads.readers,
    termTabs: params.terminals.termTabsNow,
    frontTty: params.terminals.selectedTerminalTty,
  }
  const probe = createProbe(probeReaders, handles, { home: os.homeFolder })
  const lookReaders = createLookReaders({
    isMac: os.name === 'darwin',
    helper: params.helper,
    browsers: params.browsers,
    perception,
    accessibility: params.accessibility,
    apps,
    input,
    activate: loopOs.activate,
    frames,
    footprints,
    userFront,
    screenTextNow: situation.screenTextNow,
    readHandle: screenReads.readHandle,
  })
  const opener = createOpener(
    {
      raiseTty: agentWork.raiseTty,
      async raiseSession({ sessionId }) {
        const session = coding.liveAgentSessions().find((each) => each.sessionId === sessionId)
        const raised = session && (await agentWork.raiseSession(session))
        return raised?.ok ? { ok: true } : { ok: false, error: 'focus_failed' }
      },
      browserBridge: params.browsers.bridge,
      os,
      network: platform.network,
      loopOs,
      apps,
      windows,
      input,
      world,
      isBlockedPath: blockedFolders.isBlockedPath,
      userFront,
      sleep: pause,
    },
    footprints,
  )

  const stepShots = createLiveStepShots(perception, log)
  const computer = createLiveComputer({
    platform,
    projectFolders: () => params.projects.registered().map(({ projectPath }) => projectPath),
    lifecycle,
    computerAct: stepShots.recording(params.computerAct),
    stepShots: stepShots.frames,
    selectAgentTab: createSelectAgentTab({
      termTabs: params.terminals.termTabsNow,
      projectNames: () => params.world.projects().map(({ projectName }) => projectName),
      focusTab: ({ app, pid, tty, window, tab }) =>
        focusHandle({ kind: 'session', app, pid, window, tab, ...(tty && { tty }) }, opener.focusDeps),
    }),
    backend,
    apps,
    windows,
    input,
    helper: params.helper,
    accessibility: params.accessibility,
    perception,
    loopGate: gate.loopGate,
    outflow: outflows.of,
    log,
    onTurn: bridge.emit,
    handsSources: params.handsSources,
    browsers: params.browsers,
    handles,
    footprints,
    opener,
    isBlockedPath: blockedFolders.isBlockedPath,
    skills: skills.forSteps,
    appActions: params.appActions,
  })

  const folderDeps = {
    os,
    toolchain: params.toolchain,
    isBlockedPath: blockedFolders.isBlockedPath,
    getActiveWorkContext: params.terminals.getActiveWorkContext,
    projects: params.projects,
  }
  /** The Situation names a project as "project:shop". */
  const findFolder = (name: string) => params.projects.findFolder(name.replace(/^project:/, ''))

  const closing = createAppClosing(createAppCloser({ os, apps, windows }))

  /** The planner is offered exactly these tools. */
  const runGit = createRunGit({ os, toolchain: params.toolchain })
  const tools: LoopTools = {
    open: openTool({
      openDeps: opener.openDeps,
      closing,
      handles,
      probe,
      installedApps: apps.installedAppsCached,
      searchUrl: params.browsers.searchUrl,
      findProject: findFolder,
      sleep: pause,
    }),
    look: lookTool({ ...lookReaders, handles, probe }),
    computer: stepShots.withShots(computer.tool),
    files: files.tool,
    run: liveRunTool({ ...folderDeps, userData, log, commandPolicy: params.commandPolicy }),
    projects: projectsTool({
      operations: {
        ...projectOperations(params.projects, params.projectKnowledge, os.homeFolder),
        ...developerToolsOperation(params.buildTools),
        ...roadmapOperation(params),
      },
      projectFolder: createLiveFolders(folderDeps).projectFolder,
    }),
    service: services.tool,
    docs_fetch: docsFetchTool({
      fetchPage: (url, signal) => fetchPageText(url, signal, guardedFetch(platform.network)),
      fetchNamedSource: (url) => fetchNamedSource(url, platform.network),
    }),
    history_search: historySearchTool(
      log,
      (askId) => resultOfAsk(askId, params.tasks()),
      async (words) => {
        const work = [
          searchTaskResults(words, params.tasks()),
          await coding.history.search(words).catch(() => ''),
        ]
        return work.filter(Boolean).join('\n\n')
      },
    ),
    screen_history: screenHistoryTool(perception.history),
    world_search: worldSearchTool(world.searchFacts),
    tools_search: toolsSearchTool(async (query) => [
      ...services.searchBuiltIns(query),
      ...(await connected.search(query)),
    ]),
    memory_search: memorySearchTool(memory.search),
    memory_write: askBeforeKeeping(withSkills(memory.writeTool, params.saveSkill)),
    session: liveSessionTool({
      os,
      log,
      handles,
      agentWork,
      agentSessions: coding.liveAgentSessions,
      terminals: params.terminals,
      apps,
      input,
      toolchain: params.toolchain,
      commandPolicy: params.commandPolicy,
      isBlockedPath: blockedFolders.isBlockedPath,
      folders: params.folders.inBackground,
      sessionText: async (handle) => (await screenReads.readHandle(handle)).text,
      openingAsk: opener.openingAsk,
      intendedRaise: () => apps.focusGuard.intendedRaise(),
      focus: (handle) => focusHandle(handle, opener.focusDeps),
      findFolder,
    }),
    delegate: delegateTool({
      os,
      findFolder,
      folders: params.folders.inBackground,
      narrowScope: (folder, words) => narrowScope(runGit, folder, words, blockedFolders.isBlockedPath),
      attachedPaths: attachments.pathsOf,
      classifyText: params.commandPolicy.classifyText,
      startTask: params.startTask,
      tasks: params.tasks,
      changeTask: params.changeTask,
      changeCrew: params.changeCrew,
      isCrewApplied: params.isCrewApplied,
      cancelTask: params.cancelTask,
      startCrew: params.startCrew,
      askJobs: params.askJobs,
    }),
    guide: guideTool({
      focus: (target, askId) => focusForGuide(target, opener.openDeps(askId), handles),
      maySearch: (askId, text) => !outflows.of(askId).check({ to: 'search', text }),
      start: bridge.runGuide,
    }),
    answer: answerTool({
      mayOpen: (askId, address) => !outflows.of(askId).check({ to: 'address', address }),
      mayOffer: (askId, offer) =>
        isOpenOffer(offer) && !outflows.of(askId).check({ to: 'service', name: '', text: offer.ask }),
      drawing: {
        frontWindow: params.accessibility.frontWindowRect,
        draw: (ask_id, beats) => bridge.emit({ ask_id, kind: 'explanation', beats }),
      },
      ...createAnswerReads(log),
      wantsCopy: (askId) => outflows.of(askId).said.some(({ text }) => asksForCopy(text)),
      copy: async (text) => (await writeClipboardForUser(text, platform.clipboard)).ok,
      show: (ask_id, step, artifact, text, extras) =>
        bridge.emit({ ask_id, kind: 'answer', step, artifact, text, ...(extras && { extras }) }),
    }),
  }

  const fast = createFastDeps({
    apps,
    services: services.lane,
    loopOs,
    handles,
    world,
    focusDeps: opener.focusDeps,
    judge: createLaneJudge(params.verdicts.runVerdict),
    judgeAskClass: createAskClassJudge(params.verdicts.runVerdict),
    hasAttachments: (askId) => attachments.of(askId) !== undefined,
  })
  /** Tried in this order before the first planner turn. */
  const fastStarts: FastStart[] = [
    saveReplyStart(closing),
    planDayStart(fast, params.dayPlan.planDay),
    instantStart(fast),
  ]

  const hooks: AskHook[] = [
    { beforeAsk: input.rearmSynthInput },
    { beforeAsk: perception.recordAsk },
    { beforeAsk: ({ ask_id }) => footprints.begin(ask_id) },
    {
      beforeAsk: ({ ask_id, follows, pending_confirm }) =>
        outflows.begin(ask_id, follows ?? pending_confirm?.askId),
    },
    {
      async beforeAsk(request) {
        await attachments.take(request)
        const { read } = outflows.of(request.ask_id)
        read({ text: attachments.of(request.ask_id)?.text ?? '', from: 'attached files' })
        read({ text: world.card() ?? '', from: 'the planner’s card' })
      },
    },
    pageWatchHook(surfaces, () => host.stopActive()),
    { prewarm: planner.prewarm, heard: planner.prewarm },
    { prewarm: situation.prewarm },
    {
      onEntry(entry) {
        if (entry.t !== 'step' || !isActingTool(entry.result.tool)) return
        situation.forgetDesktop()
        footprints.of(entry.ask_id).mayLoadPage = true
      },
    },
    {
      onEntry(entry) {
        if (entry.t === 'step' && entry.result.tool === 'session') situation.readSessionsAgain()
      },
    },
    { afterAsk: perception.prefetch.forget },
    { onEntry: sender.onEntry },
    computer.hook,
    services.hook,
    { afterAsk: params.browsers.suggestPageScripts },
    followupHook(followups),
    reportingHook(log),
    verifyShadowHook({
      verdicts: params.verdicts,
      snapshot: perception.live.read,
      front: situation.frontNow,
      readElements: async () =>
        (await params.accessibility.elementsAtDetailed({ focusedWindow: true, quiet: true })).elements,
    }),
    ...world.hooks,
    ...memory.hooks,
    {
      afterAsk({ request }) {
        for (const command of footprints.of(request.ask_id).running.values()) params.watchCommand(command)
      },
    },
    closeLookedAtHook({ footprints, windows }),
    tileAfterHook({ footprints, windows, terminals: params.terminals }),
  ]

  const phraseRotation: PhraseRotation = {}
  const base = createLoopHost({
    log,
    bridge,
    handles,
    buildSituation: situation.buildSituation,
    cancelSynthInput: input.cancelSynthInput,
    hooks,
    loop: {
      now: Date.now,
      clock: () => performance.now(),
      sleep: pause,
      plan: planner.plan,
      protocol: PLANNER_PROTOCOL,
      // A backend on this computer needs no internet.
      isOffline: async () => backend.access.supabaseUrl.startsWith('https:') && macOffline(platform.network),
      phrase: (group) => pickPhrase(group, phraseRotation, Math.random, platform.os.name),
      confirm: gate.confirm,
      judgeStep: gate.judgeStep,
      outflow: outflows.of,
      tools,
      fastStarts,
      sideCalls: createSideCalls(fast),
      probe,
      reuseOpenTarget,
    },
    ...(process.env.JARN_DEBUG === '1' && {
      debugDump: (dump) => console.log('[jarn-loop] situation', JSON.stringify(dump)),
    }),
  })
  const host: LiveHost = wrapLoopHost(base, {
    emit: bridge.emit,
    strips: apps.browserWindows,
    frontUrl: async () => (await userFront())?.url,
    devServerPlaces: params.devServerPlaces,
    withPointing: attachments.withPointing,
  })

  const controls = createLoopControls({
    log,
    userFront,
    runningApps: apps.runningAppsDetailed,
    isJarnApp: apps.isJarnApp,
    sensitiveScreen: isPrivateFront,
    connections: connectors.connections,
    blockedFoldersCount: () => blockedFolders.list().length,
    granted: () => ({
      screen: permissions.screenAccessStatus() === 'granted',
      ax: permissions.accessibilityTrusted(),
      mic: permissions.micStatusToken() === 'granted',
    }),
    committedEffects: gate.committedEffects,
    standingApprovals,
  })

  return {
    host,
    bridge,
    log,
    controls,
    standingApprovals,
    followups,
    stopWarmReads,
    loopGate: gate.loopGate,
    outflow: outflows.of,
    debugLanes: process.env.JARN_DEBUG === '1' ? planner.debugLanes(fast.lane.judge) : undefined,
  }
}
