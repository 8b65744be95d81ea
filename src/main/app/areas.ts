/*
 * Builds the areas of the main process in one long function and connects them. An area receives
 * earlier ones as values and later ones through arrow functions, which look up the later constant
 * when they are called. Such a function must not run before the statement that it points to,
 * because reading a `const` too early throws a ReferenceError. So an installer may keep these
 * functions but must not call them while it installs. A few objects exist just to be shared, and
 * two copies of them would split their state.
 */
import { basename } from 'node:path'
import type { Platform } from '../../platform/platform.ts'
import type { Display } from '../../platform/screen.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { openFoldersOf } from '../../shared/coding/open-folders.ts'
import type { SceneId } from '../../shared/setup/scenes.ts'
import { spokenOutcomeOf } from '../../shared/speech/tasks/spoken-outcome.ts'
import type { PttHealth } from '../../shared/voice/ptt-notice.ts'
import { installAccount } from '../account/install.ts'
import { installComputerAct } from '../agent/computer-use/executor/install.ts'
import { installAgent } from '../agent/install.ts'
import { nearScore } from '../agent/names/near-names.ts'
import { savedRows } from '../agent/situation/rows/saved-rows.ts'
import { createWinOcrWindowText } from '../agent/situation/screen/window-ocr.ts'
import { installAppActions } from '../app-knowledge/actions/install.ts'
import { createAppVersions } from '../app-knowledge/atlas/app-versions.ts'
import { installAppKnowledge } from '../app-knowledge/install.ts'
import { createCallAsUser } from '../backend/call-as-user.ts'
import { installBackend } from '../backend/install.ts'
import { createWebLookupClient } from '../backend/web-lookup/lookup.ts'
import { installBrowsers } from '../browsers/install.ts'
import { installAgentWork } from '../coding/agent-work.ts'
import { installBuildTools } from '../coding/build-tools/install.ts'
import { installCommandWatch } from '../coding/command-watch/install.ts'
import { installEnhancer } from '../coding/enhancer/install.ts'
import { installLiveLists } from '../coding/live-lists.ts'
import { installNextPrompt } from '../coding/next-prompt/install.ts'
import { installOfficialDocs } from '../coding/official-docs/install.ts'
import { installAgentSessions } from '../coding/sessions/install.ts'
import { installSetupSteps, type SetupSteps } from '../coding/setup-steps/install.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { installConnectors } from '../connectors/install.ts'
import { installLocalSources } from '../connectors/local/install.ts'
import { installCrews } from '../crews/install.ts'
import { installClipboardHistory } from '../daily/clipboard/install.ts'
import { installDaily } from '../daily/install.ts'
import { installJobs, type Jobs } from '../daily/jobs/install.ts'
import { agentSessionOperations } from '../daily/operations/sources/agent-sessions.ts'
import { backgroundTaskOperations } from '../daily/operations/sources/background-tasks.ts'
import { mailboxOperations } from '../daily/operations/sources/mailbox.ts'
import { createDayPlan } from '../daily/plan/day-plan.ts'
import { installPriorities } from '../daily/priorities/install.ts'
import { installRooms } from '../daily/rooms/install.ts'
import { installRoutines } from '../daily/routines/install.ts'
import { installAccessibility } from '../desktop/accessibility/install.ts'
import { installApps } from '../desktop/apps/install.ts'
import { createAppScriptRunner } from '../desktop/guards/app-script-runner.ts'
import { installGuards } from '../desktop/guards/install.ts'
import { installHelper } from '../desktop/helper/install.ts'
import { installInput } from '../desktop/input/install.ts'
import { installMedia } from '../desktop/media/install.ts'
import { createSpotifyPlayer } from '../desktop/media/spotify/player.ts'
import { installMenuServices } from '../desktop/menus/install.ts'
import { createOverlayReads } from '../desktop/overlay-reads.ts'
import { namedWindowPicture } from '../desktop/perception/capture/named-window.ts'
import { compositeWithNativeImage } from '../desktop/perception/images/composite.ts'
import { installPerception, type Perception } from '../desktop/perception/install.ts'
import { installTerminals } from '../desktop/terminals/install.ts'
import { createToolchain } from '../desktop/toolchain/toolchain.ts'
import { installWindows } from '../desktop/windows/install.ts'
import { installWorkspaces } from '../desktop/workspaces/install.ts'
import { createSurfaceLeases } from '../leases/surface-leases.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { LifecycleRunner } from '../lifecycle/lifecycle.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import { installMailbox } from '../mailbox/install.ts'
import { installMemory } from '../memory/install.ts'
import { installPermissionServices } from '../permissions/install.ts'
import { startPhoneCompanion } from '../phone/install.ts'
import { installProjects } from '../projects/install.ts'
import { installProjectKnowledge } from '../projects/install-knowledge.ts'
import { installProjectPlans } from '../projects/plans/install.ts'
import { installAnalytics } from '../reporting/analytics/install.ts'
import { syncAnalyticsIdentity, trackSignedInAfterIdentity } from '../reporting/analytics/sign-in.ts'
import { createStagingGrants } from '../reporting/debug-server/dry-runs/staging-grants.ts'
import { installDebugServer } from '../reporting/debug-server/install.ts'
import { installDiagnostics } from '../reporting/install.ts'
import { installRoadmap } from '../roadmap/install.ts'
import { installBlockedFolders } from '../safety/blocked-folders/install.ts'
import { installFolderReaders } from '../safety/blocked-folders/install-readers.ts'
import { createCommandPolicy } from '../safety/commands/policy.ts'
import type { LoopGate } from '../safety/gate/loop-gate.ts'
import { createBridgeGate } from '../safety/gate/pages/bridge-gate.ts'
import { installVerdicts } from '../safety/verdicts/install.ts'
import { installDemoCues } from '../setup/demo-cues/install.ts'
import { installSetup } from '../setup/install.ts'
import { createSetupState } from '../setup/state.ts'
import { createTour } from '../setup/tour/tour.ts'
import { installWizard, type WizardArea } from '../setup/windows/wizard/install.ts'
import { installSkills } from '../skills/install.ts'
import { installStorage } from '../storage/install.ts'
import type { KeyValueStores } from '../storage/key-value-store.ts'
import { axControlAllowed } from '../storage/privacy-gate.ts'
import { installConnectionsWindow } from '../surfaces/connections/install.ts'
import { installSurfaces } from '../surfaces/install.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import { installOverlay } from '../surfaces/overlay/install.ts'
import { installPointing } from '../surfaces/overlay/pointing/install.ts'
import { installTaskView } from '../surfaces/task-view/install.ts'
import { TASK_PIP_FRAME_WIDTH } from '../surfaces/task-view/pictures.ts'
import { desk } from '../tasks/desk.ts'
import { installTasks } from '../tasks/install.ts'
import { installMachines } from '../tasks/machines/install.ts'
import { createTaskParts } from '../tasks/parts.ts'
import { createSkillRuntimeReader } from '../tasks/task-start.ts'
import { createHandoffOffer } from '../tasks/window/handoff-offer.ts'
import { runBackgroundWorker } from '../tasks/worker/run-worker.ts'
import { createConnectedServices } from '../tasks/worker/tools/connected-services.ts'
import { createWorkerSearch } from '../tasks/worker/tools/web-search.ts'
import { createWorkerTurn } from '../tasks/worker/turns/turn-client.ts'
import { installUpdates } from '../updates/install.ts'
import { installDictation } from '../voice/dictation/install.ts'
import { createVoiceSlot } from '../voice/hold/voice-slot.ts'
import { installVoice } from '../voice/install.ts'
import { installLiveLine } from '../voice/live-line/install.ts'
import { installRealtimeVocabulary } from '../voice/live-line/vocabulary.ts'
import { installWorld } from '../world/install.ts'
import { installChannels } from './install-channels.ts'
import { installFirstRun } from './install-first-run.ts'
import { installHandlers } from './install-handlers.ts'
import { installLaunch } from './install-launch.ts'
import { installLinks } from './install-links.ts'
import { installMenus } from './install-menus.ts'
import { installWebReads } from './install-web-reads.ts'
import { createRelaunch } from './relaunch.ts'
import type { LaunchFacts } from './runtime-banner.ts'
import type { InstanceIdentity } from './second-launch.ts'

/**
 * What must be ready before the first area is built. The areas share these objects instead of
 * making their own, so there is one lifecycle and one shutdown for the whole process.
 */
interface AreasDeps {
  platform: Platform
  lifecycle: LifecycleRunner
  config: DesktopConfig
  /** True in a release build, which ignores overrides from the environment. */
  releaseLocked: boolean
  launch: LaunchFacts
  self: InstanceIdentity
  shutdown: Shutdown
  exitMarkers: ExitMarkers
  /**
   * Goes to installStorage alone; the areas below are handed `storage` instead.
   */
  stores: KeyValueStores
}

/**
 * Builds every area, one statement each; the areas later start in this order. An area goes below those that it
 * takes, or the compiler refuses. It reaches a later area only through a function written out here.
 */
export function installAreas(deps: AreasDeps) {
  const { platform, lifecycle, config, releaseLocked, launch, self, shutdown, exitMarkers, stores } = deps
  // The part of the dependencies that installers get as a matter of course. The others, such as
  // releaseLocked, launch and self, are named at the few calls that take them, which shows who
  // depends on them.
  const base = { platform, lifecycle, config, shutdown, exitMarkers }
  // `finish` and `runCleanUp` are handed over without their object, so they must not rely on
  // `this`. Permissions and the first-run setup both receive this one function.
  const relaunchJarn = createRelaunch({
    application: platform.application,
    shutdown,
    markers: exitMarkers,
    finish: lifecycle.finish,
    runCleanUp: lifecycle.runCleanUp,
  })

  const storage = installStorage({ ...base, stores, notice: postIslandNotice })
  // Made here, long before installSetup, so that earlier areas can ask about progress. The same
  // object goes to installSetup and installWizard further down, which keeps all of them on one
  // state.
  const setupState = createSetupState(storage.settings)
  /** What earlier areas ask of the first-run setup. */
  const setup = {
    state: setupState.liveSetup.getLiveSetupState,
    isLiveSetupReplay: setupState.liveSetup.isLiveSetupReplay,
    onboardingDone: async () => setupState.progress.done(),
    // The written return types matter: firstRunSetup is built from areas that take `setup`, so
    // leaving the compiler to infer them would make the types depend on each other in a circle.
    getStageWindow: (): AppWindow | null => firstRunSetup.getStageWindow(),
    stageDisplay: (): Display | null => firstRunSetup.stageDisplay(),
    isOnboardingOpen: (): boolean => wizard.isOnboardingOpen(),
    // `void` drops what the call returns, so the caller can't wait for the window.
    openOnboardingWindow: (step?: number): void => void firstRunSetup.openOnboardingWindow(step),
    bringSetupFront: (): void => firstRunSetup.bringFront(),
    leaveNotchSeat: (): void => firstRunSetup.leaveNotchSeat(),
    jumpToScene: (scene: SceneId, step?: string): unknown => firstRunSetup.jumpToScene(scene, step),
    runCue: (cue: string): void => demo.runFounderDemoCue(cue),
    resetCues: (): void => demo.resetFounderDemo(),
  }
  const blockedFolders = installBlockedFolders({ ...base, storage })
  // The same policy object goes to connectors, app scripts, app actions, computer actions, the
  // agent and background tasks. A second one could judge the same command differently.
  const commandPolicy = createCommandPolicy({
    os: platform.os,
    env: process.env,
    blockedFolders: blockedFolders.list,
  })
  const toolchain = createToolchain({ os: platform.os, env: process.env })
  const folders = installFolderReaders({ ...base, toolchain, blockedFolders })
  // Only the login item is kept, for the menus much further down.
  const { loginItem } = installLaunch({ ...base, launch, storage })
  installChannels({ ...base, storage, setup })
  // Many areas below take the surfaces, so they come early and nothing they ask about exists yet.
  // That is why voice, overlay, perception, helper and input are all reached through functions
  // here.
  const surfaces = installSurfaces({
    ...base,
    storage,
    audio: {
      // A change of the audio device concerns two areas: media drops what it knows of the output,
      // and voice reads its input facts again.
      invalidateOutput(): void {
        media.invalidateOutput()
        voice.refreshAudioInputFacts()
      },
    },
    settleHold: (action): void => void voice.settlePillOrActivePttHold(action),
    setup,
    hideOverlayForNotchClose: (cancelledRun): void => overlay.hideOverlayForNotchClose(cancelledRun),
    captureRegionJpeg: (display, region) => perception.capture.captureRegionQuietly(display, region),
    axBinaryPath: () => helper.helperFor('watchclicks'),
    trackHelperChild: (child, label) => helper.trackHelperChild(child, label),
    synthInputHot: () => input.synthPointerHot(),
    watchUntouched: () => perception.watchUntouched(),
    isPressingSince: (time) => perception.isPressingSince(time),
  })
  const connectionsWindow = installConnectionsWindow({ ...base, surfaces })
  installDictation({ ...base, surfaces })
  // Needs nothing but the base; the live line takes it once voice exists.
  const speech = installRealtimeVocabulary(base)

  // Helper and input need each other. The helper comes first and asks for the input signal by
  // function, while input takes the finished helper as a value.
  const helper = installHelper({ ...base, inputSignal: () => input.inputSignal() })
  const windows = installWindows({
    ...base,
    helper,
    setup,
    desk,
    // The same arrangement as with helper and input: apps takes the windows as a value, so the
    // windows can reach apps only by function.
    runningAppsDetailed: () => apps.runningAppsDetailed(),
  })
  // Kept apart from installAppKnowledge, which needs the apps, while the apps already need the
  // versions. Both get this same object, as do the menus and the memory in part.
  const versions = createAppVersions(platform.os)
  const apps = installApps({
    ...base,
    helper,
    windows,
    appKnowledge: versions,
    // Two steps, since perception gives a PNG of the window and namedWindowPicture makes from it
    // the picture for the wanted size.
    captureWindow: async (id, size) => namedWindowPicture(await perception.png.captureWindowPng(id), size),
  })
  const input = installInput({ ...base, helper, windows, apps })
  const accessibility = installAccessibility({ ...base, helper, apps, input })
  const appMenus = installMenuServices({
    ...base,
    storage,
    helper,
    windows,
    apps,
    input,
    appKnowledge: {
      appVersion: versions.appVersion,
      // Versions are at hand already, but the packs come with appKnowledge, which is built after
      // the account and the memory.
      packControls: (app, label) => appKnowledge.packControls(app, label),
    },
    desk,
  })
  const media = installMedia({ ...base, storage, helper, windows, apps })
  const terminals = installTerminals({ ...base, helper, apps, accessibility, folders })
  const guards = installGuards({ ...base, helper, windows, apps })
  const workspaces = installWorkspaces({
    ...base,
    storage,
    surfaces,
    helper,
    windows,
    apps,
    terminals,
    desk,
  })
  // The overlay works on what other areas have read from the desktop. createOverlayReads gathers
  // these reads in one object, some from areas above and some from perception, browsers and
  // computerAct below.
  const overlay = installOverlay({
    ...base,
    surfaces,
    helper,
    workspaces,
    desktop: createOverlayReads({
      helper,
      windows,
      apps,
      input,
      accessibility,
      captureScreenJpeg: (options) => perception.capture.captureScreenJpeg(options),
      async withPageRows(rows, app) {
        // The display has to be worked out from the rows first, because the browser read takes it
        // as an argument. Of the browser's answer only the elements go on.
        const { display } = perception.capture.resolveActiveDisplay(null, rows)
        return (await browsers.withBrowserDom(rows, app, display)).elements
      },
      lastElements: () => computerAct.getLastElements(),
      screenshotFrame: () => computerAct.screenshotFrame(),
    }),
  })

  const account = installAccount({
    ...base,
    releaseLocked,
    storage,
    surfaces,
    apps,
    input,
    setup,
    signInReports: { syncAnalyticsIdentity, trackSignedInAfterIdentity },
    notice: postIslandNotice,
  })
  // Backend, voice and the live line must hold this same slot, or a change by one of them would
  // not be seen by the others.
  const voiceSlot = createVoiceSlot()
  // Shared by the backend and the debug server, so a grant given through one is known to the
  // other.
  const stagingGrants = createStagingGrants()
  const backend = installBackend({ ...base, storage, account, voiceSlot, stagingGrants })
  const memory = installMemory({ ...base, storage, account, appVersion: versions.appVersion })
  installClipboardHistory({ ...base, surfaces, helper })
  installRooms({ ...base, storage, apps, memory })
  const appKnowledge = installAppKnowledge({ ...base, storage, backend, apps, versions, memory })
  const mailbox = installMailbox({ ...base, surfaces })
  // One player serves both the local sources and the agent. It needs the backend's access and the
  // media area, so it can't be made earlier.
  const playOnSpotify = createSpotifyPlayer({
    os: platform.os,
    callAsUser: createCallAsUser(backend.access),
    media,
  })
  const localSources = installLocalSources({
    ...base,
    playOnSpotify,
    storage,
    surfaces,
    helper,
    blockedFolders,
    // Read on each call, so the answer holds the timers of that moment; the daily area itself is
    // built much later.
    timers: () => daily.timers.live(),
    folderReader: folders.forAsk,
  })
  const connectors = installConnectors({
    ...base,
    local: localSources.sources,
    localEntries: localSources.entries,
    answerLocally: localSources.answer,
    releaseLocked,
    storage,
    account,
    mailbox,
    surfaces,
    turnLoop: { turn: createWorkerTurn(backend.access), runTurnLoop: runBackgroundWorker },
    commandLine: { toolchain, commandPolicy },
    folders: folders.forAsk,
    // Only the last part of each path is passed on: "/work/site" becomes "site". Two folders with
    // the same last part can't be told apart in this list.
    openProjects: async () =>
      openFoldersOf(await terminals.getActiveWorkContext()).map((path) => basename(path)),
  })
  // Asked anew each time, so turning the calendar off or on takes effect without building anything
  // again. The day plan, the daily area and the agent's calendar events all go by it.
  const isCalendarDisconnected = () => connectors.host.isTurnedOff('calendar')
  installAnalytics({ ...base, storage, account, setup })
  const userSkills = installSkills({ ...base, account, toolchain })
  const permissions = installPermissionServices({
    ...base,
    surfaces,
    helper,
    guards,
    workspaces,
    setup,
    overlay,
    ptt: { getPttHealth: (): PttHealth => voice.getPttHealth() },
    relaunchJarn,
  })
  const userProjects = installProjects({
    ...base,
    storage,
    toolchain,
    blockedFolders,
    folders,
    openFolders: async () => openFoldersOf(await terminals.getActiveWorkContext()),
    // Projects come before the knowledge about them, which takes them as a value. What they
    // contribute goes down through this function, and nobody waits for the result.
    recordProject: (contribution): void => void projectKnowledge.records.ingest(contribution),
  })
  const projectKnowledge = installProjectKnowledge({
    ...base,
    toolchain,
    projects: userProjects,
    blockedFolders,
    tasks: () => backgroundTasks.own(),
    // The folders of the sessions come first, then those of the open terminals. Duplicates stay
    // in: a session and a terminal in the same folder give it twice.
    async workFolders() {
      const { sessions, terminals: open } = await terminals.getActiveWorkContext()
      return [...sessions.map(({ projectPath }) => projectPath), ...open.map(({ cwd }) => cwd)]
    },
  })
  const projectPlans = installProjectPlans({
    ...base,
    // The session is read for each question, so a change of user is noticed. Without a session the
    // id is undefined.
    account: async () => (await account.auth.sessions.read())?.user.id,
    windows: () => [surfaces.getCharacterWindow(), surfaces.getIslandWindow()],
    onPlans: (plans) => memory.feeder.onPlans(plans),
    userModel: memory.userModel.getAll,
  })
  const roadmap = installRoadmap({
    ...base,
    storage,
    account,
    backend,
    surfaces,
    projects: userProjects,
    projectKnowledge,
    removePlans: projectPlans.removePlans,
  })
  // Browsers and crews have to share this object, as leases kept in a second one would be unknown
  // to the first.
  const leases = createSurfaceLeases()
  // The gate for pages gets a function in place of the agent's gate, because the agent takes these
  // browsers as a value and is built after them.
  const browsers = installBrowsers({
    ...base,
    storage,
    surfaces,
    helper,
    windows,
    apps,
    leases,
    permissions,
    setup,
    bridgeGate: createBridgeGate((): LoopGate => agent.loopGate),
  })
  const coding = installAgentSessions({
    ...base,
    apps,
    blockedFolders,
    terminals,
    mailbox,
    surfaces,
    callAsUser: createCallAsUser(backend.access),
    // Setup steps are built from the sessions and the background tasks, so the sessions can ask
    // for their claims only in this way.
    attentionClaims: (ids) => setupSteps.attentionClaims(ids),
  })
  installNextPrompt({ ...base, account, surfaces, coding })
  const world = installWorld({
    ...base,
    account,
    memory,
    apps,
    browsers,
    blockedFolders,
    folders,
    toolchain,
    connectors,
    coding,
    nearScore,
  })
  // The type is written out because areas that perception takes, such as surfaces and apps, hold
  // functions that read perception. Inferring it would lead the compiler back to this statement.
  const perception: Perception = installPerception({
    ...base,
    surfaces,
    helper,
    windows,
    apps,
    accessibility,
    permissions,
    input,
    desk,
    pageProbes: browsers.pageProbes,
    textInRegion: overlay.textInRegion,
  })
  installDiagnostics({ ...base, storage, account, surfaces })
  // Handed back to the caller at the end, as no area here takes it.
  const keptHandlers = installHandlers({
    ...base,
    apps,
    perception,
    connectors,
    prewarmLoop: () => agent.prewarmLoop(),
  })

  // Feature areas go here, so that their handlers exist before the first page loads.
  const verdicts = installVerdicts({
    ...base,
    releaseLocked,
    appEnvPath: launch.envFile.path,
    backend,
    perception,
  })
  // App actions and computer actions share this runner, so a script goes through the same
  // verdicts, command rules and blocked folders from either side. Each run is also noted with the
  // input area through onScriptRun.
  const appScripts = createAppScriptRunner({
    os: platform.os,
    axControlAllowed,
    runVerdict: verdicts.runVerdict,
    buildScriptState: verdicts.buildScriptState,
    classifyText: commandPolicy.classifyText,
    classifyShell: commandPolicy.classifyShell,
    blockedFolderInText: blockedFolders.inText,
    onScriptRun: input.noteSynthInput,
  })
  const appActions = installAppActions({
    ...base,
    store: appKnowledge.store,
    toolchain,
    helper,
    apps,
    windows,
    input,
    menus: appMenus,
    accessibility,
    scripts: appScripts,
    policy: commandPolicy,
  })
  const computerAct = installComputerAct({
    ...base,
    noteVerdictObservation: verdicts.noteObservation,
    commandPolicy,
    appScripts,
    surfaces,
    helper,
    windows,
    apps,
    input,
    accessibility,
    guards,
    appMenus,
    terminals,
    perception,
    permissions,
    overlay,
    setup,
    browsers,
    // Gives the field as it is at the time of the call, where a plain value would be fixed at what
    // it was during installation.
    changeFeed: () => perception.changeFeed,
    liveAgentSessions: coding.liveAgentSessions,
    loopGate: (): LoopGate => agent.loopGate,
    say: (line): void => agent.sayDuringStep(line),
  })
  installWebReads(base)
  const agentWork = installAgentWork({ ...base, helper, terminals, toolchain })
  startPhoneCompanion({
    ...base,
    backend: backend.access,
    storage,
    surfaces,
    apps,
    perception,
    coding,
    agentWork,
  })
  const liveLists = installLiveLists({ ...base, surfaces, terminals, toolchain, coding, agentWork })
  const buildTools = installBuildTools({
    ...base,
    toolchain,
    blockedFolders,
    apps,
    agentWork,
    tasks: () => backgroundTasks.manager.list(),
  })
  installOfficialDocs(base)
  const enhancer = installEnhancer({
    ...base,
    perception,
    callAsUser: createCallAsUser(backend.askAccess),
  })
  // Watches commands in terminals and reports to the daily hub. The hub comes later, so `publish`
  // and `deliver` look it up at each report.
  const commandWatch = installCommandWatch({
    ...base,
    surfaces,
    terminals,
    agentWork,
    // Reduces the meeting state to its `quiet` flag. The agent's situation sources further down
    // ask in the same way, with `announce` set to false.
    inMeeting: async () => (await media.inMeeting({ announce: false })).quiet,
    operations: {
      publish: (report) => daily.hub.publish(report),
      deliver: (ids, state) => daily.hub.deliver(ids, state),
    },
  })
  // The two readers for calendar and reminders exist only on macOS. Elsewhere the condition is
  // false, and spreading false adds no fields, so both are absent and not merely undefined.
  const dayPlan = createDayPlan({
    homeFolder: platform.os.homeFolder,
    terminals,
    projects: userProjects,
    projectKnowledge,
    blockedFolders,
    ...(platform.os.name === 'darwin' && {
      readCalendar: localSources.readCalendar,
      readReminders: localSources.readReminders,
    }),
    isCalendarDisconnected,
    memory,
    mailbox,
    tasks: () => backgroundTasks.own(),
    getPlans: projectPlans.getPlans,
    roadmaps: roadmap.roadmaps,
  })
  // The agent draws on nearly everything above it and on tasks, crews, jobs and the daily area
  // below. Those four take part in circles with the agent or with each other, so they appear here
  // only as functions.
  const agent = installAgent({
    ...base,
    media,
    playOnSpotify,
    storage,
    account,
    backend,
    surfaces,
    helper,
    apps,
    windows,
    input,
    permissions,
    perception,
    connectors,
    folders,
    blockedFolders,
    commandPolicy,
    toolchain,
    projects: userProjects,
    projectKnowledge,
    addIdea: roadmap.addIdea,
    saveSkill: userSkills.createSkill,
    dayPlan,
    world,
    verdicts,
    coding,
    agentWork,
    buildTools,
    devServerPlaces: liveLists.devServerPlaces,
    watchCommand: commandWatch.watch,
    memory,
    terminals,
    accessibility,
    situationSources: {
      async knowledge(ask, front) {
        // A missing front application or address becomes an empty text, so the lookup below gets
        // texts in any case.
        const [frontApp, frontUrl] = [front?.app ?? '', front?.url ?? '']
        const { block } = appKnowledge.forAsk({ ask, frontApp, frontUrl, purpose: 'computer' })
        // Joins the knowledge and the offered actions with a blank line between them. An empty
        // part is filtered out first, so one part alone has no stray blank lines, and two empty
        // parts give an empty text.
        return [block, await appActions.offered(ask, front)].filter(Boolean).join('\n\n')
      },
      // Collected at the time of the call. It could not be done earlier, as jobs and timers don't
      // exist yet when the agent is installed.
      saved: () =>
        savedRows({
          workspaces: workspaces.listWorkspaces(),
          jobs: jobs.store.list(),
          timers: daily.timers.live(),
        }),
      shellTabs: agentWork.shellTabs,
      consoleText: agentWork.consoleText,
      userSkills: userSkills.fetchUserSkills,
      onUserSkillsChange: userSkills.onUserSkillsChange,
      // Answers null without reading the calendar when it is turned off. Otherwise the arguments
      // go through unchanged.
      calendarEvents: async (...range) =>
        isCalendarDisconnected() ? null : localSources.calendarEvents(...range),
      winOcrWindowText: createWinOcrWindowText(windows.listWindows, overlay.textInRegion),
      inMeeting: async () => (await media.inMeeting({ announce: false })).quiet,
      musicOnlyLooksPaused: media.onlyLooksPaused,
    },
    computerAct,
    appMenus,
    browsers,
    appActions,
    handsSources: {
      // The flag stands after the spread, so it wins over an `actsInFront` that the query may
      // bring.
      atlasKnowledge: async (query) => appKnowledge.forAsk({ ...query, actsInFront: true }),
      findCommands: appKnowledge.describeCommands,
      savedScripts: memory.savedScripts,
    },
    // From here on each function looks up its area when it is called. Passing
    // `backgroundTasks.manager.start` itself would read the constant during installation and
    // throw.
    startTask: (input) => backgroundTasks.manager.start(input),
    tasks: () => backgroundTasks.own(),
    changeTask: (id, action) => backgroundTasks.manager.control(id, action, {}),
    changeCrew: (id, action) => crews.control(id, action),
    // Searches the current list each time and gives undefined when no crew has the id.
    crewOf: (id) => crews.list().find((crew) => crew.id === id),
    cancelTask: (id) => backgroundTasks.manager.cancel(id),
    answerTask: (...answer) => backgroundTasks.manager.answer(...answer),
    takeHandedDraft: (said) => backgroundTasks.takeHandedDraft(said),
    startCrew: (input) => crews.start(input),
    askJobs: (text, options) => jobs.ask(text, options),
    jobs: () => jobs.store.list(),
    commandJobs: (command) => jobs.command(command),
    // Hands over the timers object itself, unlike the saved rows above, which take just the result
    // of `live()`.
    timers: () => daily.timers,
    addReminder: (request) => daily.addReminder(request),
  })
  const voice = installVoice({
    ...base,
    storage,
    account,
    surfaces,
    helper,
    apps,
    workspaces,
    permissions,
    voiceSlot,
    setup,
    // The menus take voice as their `ptt`, so voice comes first and reaches the tray and the notch
    // by function.
    redrawTray: (): void => menus.redrawTray(),
    openNotch: (): void => menus.openNotch('ptt_tap'),
  })
  installLiveLine({
    ...base,
    releaseLocked,
    storage,
    account,
    backend,
    voiceSlot,
    speech,
    voice,
  })
  installPointing({
    ...base,
    surfaces,
    overlay,
    voice,
    input,
    // The route is fixed here, so pointing can choose the display but not how its captures are
    // labelled.
    capture: (display) => perception.capture.captureScreenJpeg({ display, route: 'pointing' }),
    composite: compositeWithNativeImage,
  })
  installDebugServer({
    ...base,
    surfaces,
    input,
    backend,
    stagingGrants,
    setup,
    voice,
    agent,
    connectors,
    selfTests: {
      // The task parts are built below the debug server, so the self tests can run only after
      // installation has finished.
      nativeModulesSelfTest: () => taskParts.selfTests.nativeModulesSelfTest(),
      installAndLaunch: () => taskParts.selfTests.installAndLaunch(),
    },
  })

  const menus = installMenus({
    ...base,
    storage,
    loginItem,
    account,
    surfaces,
    apps,
    input,
    permissions,
    setup,
    ptt: voice,
    runEnhance: enhancer.runEnhance,
  })
  // A timer that came due while Jarn was closed opens the island, so the island's handlers must exist by now.
  const daily = installDaily({
    ...base,
    surfaces,
    helper,
    media,
    memory,
    account,
    storage,
    readCalendar: localSources.readCalendar,
    isCalendarDisconnected,
    startTask: (input) => backgroundTasks.manager.start(input),
  })
  // Mailbox and sessions were built far above, but their reports go to the daily hub. These two
  // subscriptions therefore have to stand below installDaily.
  mailbox.subscribe(mailboxOperations(daily.hub))
  coding.onAgentSessions(agentSessionOperations(daily.hub))
  // Made apart from installTasks because others use the parts as well: the debug server runs their
  // self tests, and the crews take the copies and the simulator.
  const taskParts = createTaskParts({
    ...base,
    toolchain,
    commandPolicy,
    blockedFolders,
    taskWindows: browsers.taskWindows,
    menus: appMenus,
    listAgentSessions: coding.history.list,
  })
  const places = installMachines({
    ...base,
    terminals,
    // Tasks take the places as a value, so the machines can withdraw an approval only through a
    // function that finds the task manager later.
    revokeApproval: (key): void => backgroundTasks.manager.revokeApproval(key),
  })
  // Tasks and crews depend on each other. The crews get the finished tasks, while the tasks reach
  // the crews through the hooks, which must not be called before installCrews has run.
  const backgroundTasks = installTasks({
    ...base,
    storage,
    blockedFolders,
    backend,
    memory,
    mailbox,
    commandPolicy,
    toolchain,
    notes: [coding.history.contextNote, liveLists.devServerNote, userSkills.skillNote, appKnowledge.docsNote],
    parts: {
      ...taskParts,
      places,
      spokenOutcomeOf,
      namesAccountSite: appKnowledge.namesAccountSite,
      connectedServices: createConnectedServices(connectors.host, () => jobs.store),
      searchWeb: createWorkerSearch(createWebLookupClient(createCallAsUser(backend.access))),
      crews: {
        worker: (task) => crews.hooks.worker(task),
        controlVerdict: (...control) => crews.hooks.controlVerdict(...control),
      },
    },
    neighbours: {
      start: {
        ...userSkills.procedures,
        readSkillRuntime: createSkillRuntimeReader({
          auth: account.auth,
          power: platform.power,
          readConnections: connectors.connections,
          getPermissionState: permissions.getPermissionState,
          // Asked when a skill is about to run, not now, because the connection can change while
          // the application is open.
          online: () => platform.network.isOnline(),
          axBinaryPath: helper.axBinaryPath,
          // True when the system names an application that opens https links.
          browserAvailable: () => platform.os.applicationFor('https') !== '',
        }),
        observedOwner: computerAct.observedOwner,
        handoffWindow: createHandoffOffer({
          ...desk,
          resolveHandoffWindow: appMenus.resolveHandoffWindow,
          lastObserved: computerAct.lastObserved,
        }),
        attached: surfaces.attached.files,
      },
      updates: {
        ...projectPlans,
        projectRootOf: projectKnowledge.projectRootOf,
        getCharacterWindow: surfaces.getCharacterWindow,
        getIslandWindow: surfaces.getIslandWindow,
        characterListens: surfaces.characterListens,
        isGuideActive: surfaces.isGuideActive,
        userIdle: perception.userIdle,
        isLocked: platform.power.isLocked,
        publishOperations: backgroundTaskOperations(daily.hub),
        // The task view takes the task manager and comes later, so the list is passed on by
        // function.
        followInPip: (list): void => taskView.taskPipOnTasks(list),
        getJobStore: () => jobs.store,
        userModel: memory.feeder,
      },
      onCharacterListening: surfaces.onCharacterListening,
    },
  })
  // The written type breaks a circle: the steps are built from `coding`, which already holds a
  // function that reads them.
  const setupSteps: SetupSteps = installSetupSteps({
    ...base,
    surfaces,
    blockedFolders,
    toolchain,
    coding,
    agentWork,
    callAsUser: createCallAsUser(backend.access),
    tasks: backgroundTasks.manager,
    defaultBrowser: browsers.defaultBrowser,
  })
  // Typed by hand for the same reason as the setup steps: jobs are built from the task manager,
  // and the tasks hold functions that read the jobs.
  const jobs: Jobs = installJobs({
    ...base,
    tasks: backgroundTasks.manager,
    hub: daily.hub,
    mailbox,
    media,
    account,
    blockedFolders,
    notify: daily.notify,
  })
  installPriorities({
    ...base,
    openItems: dayPlan.openItems,
    headsUps: daily.headsUps,
    jobs: () => jobs.store.list(),
  })
  installRoutines({ ...base, jobs, tasks: backgroundTasks.manager })
  // Takes the tasks as a value, along with the copies and the simulator from the task parts and
  // the leases that the browsers hold too.
  const crews = installCrews({
    ...base,
    backend,
    surfaces,
    windows,
    apps,
    mailbox,
    tasks: backgroundTasks,
    copies: taskParts.runtime.copies,
    leases,
    browsers,
    publishOperations: backgroundTaskOperations(daily.hub),
    isBlockedPath: blockedFolders.isBlockedPath,
    simulator: taskParts.simulator,
    async unshown() {
      const { quiet, reasons } = await media.busy()
      // A shared screen comes before other reasons: when several apply and "screen-share" is among
      // them, the answer is "share". Any other quiet reason gives "call", and undefined means that
      // nothing has to be held back.
      if (quiet) return reasons.includes('screen-share') ? 'share' : 'call'
      return undefined
    },
  })
  const taskView = installTaskView({
    ...base,
    // Pictures are released only if the crews allow it for this id. The question is put at each
    // call, so a task may become visible or hidden while it runs.
    source: (id) => (crews.mayShow(id) ? backgroundTasks.manager.pictures(id) : undefined),
    surfaces,
    tasks: backgroundTasks.manager.list,
    async captureWindow(id) {
      const size = { maxEdge: TASK_PIP_FRAME_WIDTH, quality: 62 }
      const picture = await namedWindowPicture(await perception.png.captureWindowPng(id), size)
      // A missing picture is passed on as it is, not wrapped in an object that has only a time.
      // The time is taken after the capture, so it tells when the picture was ready.
      return picture && { ...picture, capturedAt: Date.now() }
    },
    answer: backgroundTasks.manager.answer,
    finalPages: {
      finalPageUrl: backgroundTasks.manager.finalPage,
      userBusy: async () => (await media.busy()).quiet,
    },
  })
  // Where names coincide, the later spread wins, and getStageWindow comes last on purpose. It goes
  // through `setup`, because the tour has to exist before installSetup, which takes `tourTo` and
  // in turn provides the stage window.
  const tour = createTour({ ...surfaces, ...connectionsWindow, getStageWindow: setup.getStageWindow })
  // Once this statement has run, the functions in `setup` that point to firstRunSetup can be
  // called. Those for the wizard and the demo cues have to wait for the statements below.
  const firstRunSetup = installSetup({
    ...base,
    state: setupState,
    storage,
    account,
    surfaces,
    windows,
    apps,
    agentSessions: coding.liveAgentSessions,
    relaunchJarn,
    tourTo: tour.tourTo,
    openWizard: (step): void => wizard.openWizardWindow(step),
  })
  const demo = installDemoCues({
    ...base,
    surfaces,
    apps,
    accessibility,
    input,
    // The cues come before the wizard, which takes them as a value, so they can park its video
    // only by function.
    parkVideo: (): void => wizard.parkVideo(),
  })
  // Closes the last circle of the setup: it takes the first-run setup, the demo cues and the tour,
  // all of which were built without it.
  const wizard: WizardArea = installWizard({
    ...base,
    surfaces,
    overlay,
    tour,
    state: setupState,
    setup: firstRunSetup,
    demo,
  })
  const firstRun = installFirstRun({ ...base, storage, surfaces, setup, firstRunSetup, wizard })
  installUpdates({
    ...base,
    storage,
    account,
    surfaces,
    setup,
    tasks: backgroundTasks,
    ptt: voice,
  })
  // Comes last because a link may lead into the account, the permissions or the first run, which
  // all have to stand by then. It is also the one area that takes the identity of this instance.
  const links = installLinks({ ...base, self, storage, account, surfaces, permissions, firstRun, setup })

  // Besides the links, these are the areas that no installer takes yet.
  return { links, accessibility, backend, keptHandlers }
}
