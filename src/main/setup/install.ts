/*
 * Builds the parts of the first-run setup and connects them: the stage, the character, the notch,
 * the drag card, the rehearsal, the first run and the endings. A request to open goes through the
 * first run, which leads to the stage or falls back to the wizard, and the endings take the user
 * out again. Live setup changes are sent to the windows and decide whether the island is sealed.
 * The parts are created at once, but the message handlers are registered only when the lifecycle
 * starts.
 */
import type { Platform } from '../../platform/platform.ts'
import type { Frame } from '../../shared/desktop/frame.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { isDragPermission } from '../../shared/setup/drag-permissions.ts'
import type { TourTarget } from '../../shared/setup/tour.ts'
import type { Account } from '../account/install.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import type { Apps } from '../desktop/apps/install.ts'
import { emitDomainEvent, emitToWindows } from '../ipc/domain-events.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import { createBackendReports } from '../reporting/analytics/backend-events.ts'
import { FIRST_TASK_COACHING_KEY } from '../reporting/analytics/install-flags.ts'
import type { Storage } from '../storage/install.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { track } from '../telemetry/analytics/track.ts'
import { createSetupCharacter } from './character.ts'
import { buildContextStarterChips } from './context-chips/chips.ts'
import { defaultStarterContextProbe, type ProbeDeps } from './context-chips/probe.ts'
import { createEndings } from './endings.ts'
import { createFirstRun } from './first-run.ts'
import { createSetupNotch } from './notch.ts'
import { openedAtLogin } from './opened-at-login.ts'
import { createReturningAccount } from './returning-account.ts'
import { createSceneJump } from './scene-jump.ts'
import { registerSetupOps } from './setup-ops.ts'
import { registerStageOps } from './stage-ops.ts'
import type { SetupState } from './state.ts'
import { createTourDemo } from './tour-demo.ts'
import { createDragCard } from './windows/drag-card/drag-card.ts'
import { focusSettings, settingsFrame, settingsFrameSoon } from './windows/drag-card/system-settings.ts'
import { createRehearsal } from './windows/rehearsal/rehearsal.ts'
import { createNotchSeat } from './windows/stage/notch-seat.ts'
import { settingsDisplaySide } from './windows/stage/placement.ts'
import { createStage } from './windows/stage/stage-window.ts'

interface SetupDeps {
  platform: Platform
  lifecycle: Lifecycle
  config: DesktopConfig
  shutdown: Shutdown
  state: SetupState
  storage: Storage
  account: Account
  surfaces: Surfaces
  windows: Pick<ProbeDeps, 'listWindows'>
  apps: Pick<ProbeDeps, 'browserWindows'> & Pick<Apps, 'countedApp'>
  agentSessions: ProbeDeps['agentSessions']
  relaunchJarn(why: string): void
  /** Returns whether the control is on screen. Null ends the tour. */
  tourTo(target: TourTarget | null): Promise<boolean>
  /** Opens the older setup window. */
  openWizard(step?: number): void
}

export type Setup = ReturnType<typeof installSetup>

/** The first-run setup, on its stage. */
export function installSetup(deps: SetupDeps) {
  const { platform, lifecycle, config, shutdown, storage, account, surfaces } = deps
  const { application, messages, os, screen } = platform
  const { progress, liveSetup } = deps.state
  const { getCharacterWindow, getIslandWindow, hardenPageContents, registerStealthWindow } = surfaces
  const { isAppShuttingDown } = shutdown
  const windowDeps = { platform, hardenPageContents, registerStealthWindow }
  // Reads the state at each call, so the parts that receive this function notice when the setup
  // starts or ends.
  const isSetupActive = () => liveSetup.getLiveSetupState().active
  const getCurrentSession = () => account.auth.getCurrentSession()

  const character = createSetupCharacter({ ...surfaces, screen })
  const notch = createSetupNotch({ ...surfaces, isSetupActive })
  const seat = createNotchSeat(screen)
  const rehearsal = createRehearsal(windowDeps)
  // Has to exist before the stage, which is given two of its functions directly.
  const dragCard = createDragCard({
    ...windowDeps,
    findSettings: () => settingsFrame(deps.windows.listWindows),
    focusSettings: () => focusSettings(os),
    isSetupActive,
    countedApp: deps.apps.countedApp,
  })
  const stage = createStage({
    ...windowDeps,
    getCharacterWindow,
    isAppShuttingDown,
    isFrontTaken: dragCard.shouldRefrontSettings,
    // The endings are created further down and need the stage themselves, so they may be looked up
    // only when this handler runs. The endings stop the live setup before they close the stage. A
    // leave that follows from such a closing therefore finds nothing active and does nothing.
    onGone: (): void =>
      void endings
        .leave('the stage has closed')
        .catch((error) => console.warn('[jarn-stage] gone handler failed:', error)),
  })
  stage.onClosed(dragCard.hideDragHelper)
  // Numbers the requests for permission help. A request that has waited compares its own number
  // with this one to learn whether it is still the latest.
  let helps = 0
  stage.onClosed(() => {
    // Help that still waits for System Settings comes too late.
    helps++
    rehearsal.destroySettingsMockup()
  })
  const setTourDemo = createTourDemo({ getIslandWindow, character })
  stage.onClosed(() => setTourDemo(false))

  const returningAccount = createReturningAccount({ config, settings: storage.settings, getCurrentSession })
  const endings = createEndings({
    progress,
    liveSetup,
    character,
    notch,
    stage,
    holdSeat: seat.holdJarnInNotchUntilFirstPress,
    checkReturningForAccount: returningAccount.checkReturningForAccount,
    unsealIsland: surfaces.allowIslandAutoShow,
    closeCompanions: rehearsal.destroySettingsMockup,
    // The endings call this only when a user completes the setup for the first time, not for a
    // returning user or a replay.
    coachFirstTask: () => storage.settings.set(FIRST_TASK_COACHING_KEY, true),
    track,
    mirrorMilestone: createBackendReports({
      config,
      storage: storage.sealed,
      getCurrentSession,
      getDeviceId: () => getDeviceId(storage.sealed),
    }).mirrorMilestone,
    ask(text) {
      // The island is shown before the ask goes out. The text itself is sent to the character
      // window, although the event belongs to the island domain.
      surfaces.showIsland({ reason: 'first ask', force: true })
      emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.island, 'guide:ask', text)
    },
  })

  function openStage(): void {
    // The character is told to follow only when the stage is about to be created. Bringing an
    // existing stage forward leaves it as it is.
    if (!stage.getStageWindow()) character.follow()
    stage.openStage()
  }
  const runFirstRun = createFirstRun({
    system: os.name,
    progress,
    returningAtFirstRun: returningAccount.returningAtFirstRun,
    // Uses the bare completion, because at this point no live setup has been started that would
    // have to be ended.
    completeAsReturning: (reason, at) => endings.completeOnboarding({ reason, at }),
    isActive: isSetupActive,
    openedAtLogin: () => openedAtLogin(platform.loginItem),
    start() {
      // A user who chose to have no character during this setup keeps that choice.
      if (!progress.characterPicked()) character.bringBack()
      liveSetup.startLiveSetup()
    },
    openStage,
  })

  /** Opens the setup, or brings it forward. Without a step, an open window stays where it is. */
  async function openOnboardingWindow(step?: number): Promise<void> {
    // An active setup is handled here and not left to runFirstRun, which looks at the done flag
    // first. During a replay that flag is set, so runFirstRun would answer 'wizard' while the
    // stage is open.
    if (isSetupActive()) {
      application.focus()
      openStage()
      return
    }
    const plan = await runFirstRun('request').catch((error) => {
      console.warn('[jarn-desktop] onboarding: the live setup launcher failed, opening the wizard', error)
    })
    // A launcher that failed leaves the plan undefined, which opens the wizard too. So does a
    // request from a user who has finished the setup, as its plan is 'wizard'.
    if (plan?.kind !== 'stage') deps.openWizard(step)
  }

  function replayTour(): void {
    // A replay ends without completing the setup, so a user who still has it before them goes on there.
    if (isSetupActive() || !progress.done()) {
      void openOnboardingWindow()
      return
    }
    track('tour_replay_started')
    // The replay flag keeps the endings from storing a completion or tracking an early exit. The
    // live setup starts at stage 2, and the window opens at the use case.
    liveSetup.startLiveSetup({ stage: 2, replay: true })
    character.follow()
    stage.openStage('use-case')
  }

  // Shows the help that fits the permission and returns the side on which System Settings lies, as
  // seen from the stage's display. A drag permission gets the drag card, another one on a Mac gets
  // the rehearsal, and showing one removes the other. Null as the permission removes both.
  async function helpWithPermission(permission: 'mic' | 'screen' | 'ax' | null) {
    // Taken before any wait, and also when the permission is null, so that each new call makes the
    // waiting ones outdated.
    const mine = ++helps
    const sideOf = (frame: Frame | null) => settingsDisplaySide(frame, stage.onboardingDisplay().bounds)
    if (isDragPermission(permission)) {
      rehearsal.destroySettingsMockup()
      return sideOf(await dragCard.showDragHelper(permission))
    }
    dragCard.hideDragHelper()
    // The rehearsal draws the settings of a Mac.
    if (!permission || os.name !== 'darwin') {
      rehearsal.destroySettingsMockup()
      return null
    }
    // This list takes no app, so its switch is shown.
    const frame = await settingsFrameSoon(deps.windows.listWindows)
    // Nothing is drawn without a settings window or for an outdated request. If this call took
    // number 1 and the stage closed during the wait, helps is now 2 and the rehearsal stays away.
    // The side is still returned.
    if (frame && mine === helps)
      rehearsal.showSettingsMockup(permission, { x: frame.x, y: frame.y, width: frame.w, height: frame.h })
    return sideOf(frame)
  }

  // Runs on each change of the live setup, so the windows get the new state however it came about.
  // The seal on the island follows the active flag, which means that an ending has to stop the
  // live setup for the island to be released here.
  liveSetup.onChange((state) => {
    emitToWindows(platform.windows.all(), IPC_DOMAIN.setup, 'setup:state', state)
    if (state.active) surfaces.sealIslandForSetup()
    else surfaces.allowIslandAutoShow()
  })

  lifecycle.onStart('setup', () => {
    registerSetupOps({
      messages,
      liveSetup,
      endings,
      character,
      dragCard,
      stage,
      async contextChips() {
        // Joins the window list, the browser windows and the agent sessions into the one object
        // that the probe reads.
        const probe = { ...deps.windows, ...deps.apps, agentSessions: deps.agentSessions }
        const chips = buildContextStarterChips(await defaultStarterContextProbe(probe))
        // The endings must know the chips before the page does. A chip comes back from the page as
        // an id, and complete finds its ask in what was remembered here. Each new set replaces the
        // one before.
        endings.rememberChips(chips)
        return chips
      },
      replayTour,
      helpWithPermission,
    })
    registerStageOps({
      messages,
      progress,
      stage,
      notch,
      relaunch: deps.relaunchJarn,
      setTourDemo,
      tourTo: deps.tourTo,
    })
    application.on('activated', () => {
      // While System Settings should be in front, the drag card gives the front back and the stage
      // is not raised.
      if (dragCard.shouldRefrontSettings()) dragCard.giveFrontBack()
      // The user may have turned to another window of Jarn's.
      else if (!platform.windows.all().some((window) => window.isFocused())) stage.bringSetupFront()
    })
  })

  // What the rest of the app may use. The completion handed out here stores the done flag and
  // releases the island and the character, but it neither ends a live setup nor closes the stage,
  // so a caller with an active setup has to see to both.
  return {
    runFirstRun,
    completeOnboarding: endings.completeOnboarding,
    getStageWindow: stage.getStageWindow,
    stageDisplay: stage.openDisplay,
    bringFront: stage.bringSetupFront,
    /** To be called when the user presses the talk keys. */
    leaveNotchSeat: () => seat.takeNotchSeatRelease('the talk keys were pressed'),
    jumpToScene: createSceneJump({ ...deps.state, character, stage, island: surfaces, getCharacterWindow }),
    rehearsal,

    openOnboardingWindow,
  }
}
