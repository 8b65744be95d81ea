import type { Platform } from '../../../platform/platform.ts'
import type { Display, Point } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { contains } from '../rectangles.ts'
import { createAnswerKeyboard } from './answer-keyboard.ts'
import { createAttention } from './attention.ts'
import { createHoverSummon } from './hover-summon.ts'
import { createKeyboard } from './keyboard.ts'
import { createMirror } from './mirror.ts'
import {
  awaitsKeyboard,
  createIslandModel,
  guideActive,
  mayFallBehind,
  menuBarShowsAt,
  RESTING_MODE,
  showsTaskQuestion,
  visibleWindow,
} from './model.ts'
import { createModes } from './modes.ts'
import { createPlacement } from './placement.ts'
import { createPointerPolls } from './pointer.ts'
import { createReveal } from './reveal.ts'
import { createRevealFor } from './reveal-for.ts'
import { createSetupSeal } from './setup-seal.ts'
import { installIslandStacking, type StackingDeps } from './stacking.ts'
import { createVisibility } from './visibility.ts'

export interface IslandDeps {
  platform: Pick<Platform, 'os' | 'power' | 'screen' | 'windows'>
  fileDialogAt: StackingDeps['fileDialogAt']
  createWindow(onRendererGone: () => void): AppWindow
  watchClicks: StackingDeps['watchClicks']
  isAppShuttingDown(): boolean
  isDebugRun(): boolean
  /** True while Jarn's own clicks and keys are in flight. */
  synthInputHot(): boolean
  /** Returns a function that tells whether anybody has used the computer since. */
  watchUntouched(): () => Promise<boolean>
  /** Whether the user is typing or clicking now, and not only since before this time. */
  isPressingSince(time: number): Promise<boolean>
  setupDisplay(): Display | null
  setupWindowOnScreen(): boolean
  /** Called with the merged state after every update and reset. */
  onContent(content: Readonly<IslandState>): void
}

export type Island = ReturnType<typeof createIsland>

/** The window at the top of the screen, where Jarn takes asks and shows its work, questions and answers. */
export function createIsland(deps: IslandDeps) {
  const { os, power, screen, windows } = deps.platform
  const { synthInputHot } = deps
  const model = createIslandModel()
  const departures = createListeners<[]>('island departure')
  const hoverSummons = createListeners<[]>('island hover summon')
  let refreshStacking = () => {}

  const placement = createPlacement(model, {
    screen,
    system: os.name,
    setupDisplay: deps.setupDisplay,
    isDebugRun: deps.isDebugRun,
  })
  const keyboard = createKeyboard(model)
  const answerKeyboard = createAnswerKeyboard(model, {
    keyboard,
    watchUntouched: deps.watchUntouched,
    isPressingSince: deps.isPressingSince,
  })
  const reveal = createReveal()
  const seal = createSetupSeal(deps.setupWindowOnScreen)
  const modes = createModes(model, {
    keyboard,
    place: placement.place,
    refreshStacking: () => refreshStacking(),
    callOffRetract: (): void => void visibility.cancelPendingLeave(),
    synthInputHot,
    answerKeyboard,
  })
  const { applyInteractivity, setIslandMode } = modes
  const mirror = createMirror(model, {
    system: os.name,
    onContent: deps.onContent,
    onGuideChanged() {
      pointer.onGuideChanged()
      applyInteractivity()
    },
  })
  function updateIsland(patch: IslandState): void {
    const couldFallBehind = mayFallBehind(model)
    mirror.updateIsland(patch)
    if (mayFallBehind(model) !== couldFallBehind) refreshStacking()
    answerKeyboard.noteUpdate(patch)
  }
  const pointer = createPointerPolls(model, { power, screen, placement, applyInteractivity, synthInputHot })
  const visibility = createVisibility(model, {
    modes,
    keyboard,
    reveal,
    seal,
    ensureWindow,
    place: placement.place,
    resetContent: mirror.reset,
  })
  const { showIsland, whenIslandShown } = visibility
  const enterRestingMode = () => void setIslandMode(RESTING_MODE)
  const emit = (event: 'island:slim' | 'island:expand') =>
    emitDomainEvent(model.window, IPC_DOMAIN.island, event)

  const hoverSummon = createHoverSummon({
    power,
    screen,
    guideActive: () => guideActive(model),
    islandOnScreen: () => visibleWindow(model) !== null,
    islandLeaving: visibility.leaving,
    summon() {
      showIsland({ reason: 'hover' })
      enterRestingMode()
      emit('island:slim')
      hoverSummons.emit()
    },
  })

  const otherWindows = () => windows.all().filter((window) => window !== model.window)

  /** Windows that let clicks through, such as the character and the overlays, never have the focus. */
  const ownSurfaceAt = (point: Point) =>
    otherWindows().some((window) => window.isFocused() && contains(window.bounds(), point))

  /** Also true when the user has just opened the island, and the keyboard has not reached it yet. */
  const hasKeyboard = () => model.window?.isFocused() || awaitsKeyboard(model)
  const inUse = () => hasKeyboard() && !model.keyboardUnused

  function isEmpty(): boolean {
    const { permission, paused, answer, listening } = model.content
    return !(permission || paused || answer || listening)
  }

  function ensureWindow(): AppWindow | null {
    if (model.window || deps.isAppShuttingDown()) return model.window
    const window = deps.createWindow(() => {
      if (window === model.window) rebuildIslandWindow()
    })
    model.window = window
    keyboard.attach(window)
    window.on('show', () => {
      pointer.setCursorPollCadence(true)
      modes.applyFocus()
    })
    window.on('hide', () => pointer.setCursorPollCadence(window.isVisible()))
    window.on('hide', () => !window.isVisible() && departures.emit())
    window.on('closed', departures.emit)
    window.page.on('process-gone', departures.emit)
    for (const event of ['focus', 'hide', 'closed'] as const)
      window.on(event, () => {
        model.awaitsKeyboardUntil = 0
      })
    window.on('closed', () => {
      if (window === model.window) forgetWindow()
    })
    refreshStacking = installIslandStacking(window, {
      canBackground: () => mayFallBehind(model),
      otherJarnFocused: () => otherWindows().some((other) => other.isFocused()),
      ownSurfaceAt,
      menuBarShowsAt: (point) => menuBarShowsAt(model, point),
      selfFocusAt: keyboard.selfFocusAt,
      summonedAt: () => model.summonedAt,
      fileDialogAt: deps.fileDialogAt,
      gaveUpKeyboard: keyboard.gaveUpKeyboard,
      notePressElsewhere: answerKeyboard.notePressElsewhere,
      background: visibility.backgroundIsland,
      watchClicks: deps.watchClicks,
    })
    placement.place()
    return window
  }

  function forgetWindow(): void {
    model.window = null
    model.pageListening = false
    pointer.setCursorPollCadence(false)
    visibility.abandon()
  }

  function rebuildIslandWindow(): void {
    const old = model.window
    if (!old) return
    const wanted = old.isVisible() || visibility.showPending()
    forgetWindow()
    old.destroy()
    if (ensureWindow() && wanted) showIsland({ reason: 'rebuilt', force: true })
  }

  return {
    updateIsland,
    onIslandUpdate: mirror.onIslandUpdate,
    setIslandMode,
    showIsland,
    whenIslandShown,
    hideIsland: visibility.hideIsland,
    backgroundIsland: visibility.backgroundIsland,
    dismissIsland: visibility.dismissIsland,
    onIslandDismissed: visibility.onIslandDismissed,
    /** Calls back when the user no longer sees the island: it was hidden or closed, or its page crashed. */
    onIslandGone: departures.add,
    /** Calls back when the user has opened the island with the pointer, which does not activate Jarn. */
    onHoverSummon: hoverSummons.add,
    cancelIslandTask: visibility.cancelIslandTask,
    endIslandPeek: visibility.endIslandPeek,
    isIslandIdleVisible: visibility.isIslandIdleVisible,
    rebuildIslandWindow,
    revealIslandFor: createRevealFor(model, {
      showIsland,
      sealed: seal.sealed,
      leaving: visibility.leaving,
      revealPending: reveal.pending,
    }),
    ...createAttention(model, {
      showIsland,
      enterRestingMode,
      updateIsland,
      sealed: seal.sealed,
    }),
    getIslandWindow: () => model.window,
    getIslandMode: () => model.view.mode,
    getIslandRestingMode: () => RESTING_MODE,
    getIslandVisibleBounds: placement.getIslandVisibleBounds,
    setSimulatedNotchInsets: placement.setSimulatedNotchInsets,
    markIslandSelfFocus: keyboard.markIslandSelfFocus,
    setHoveringPill: pointer.setHoveringPill,
    nudgeFocus: (on: boolean) => (on ? keyboard.take() : keyboard.release()),
    isGuideActive: () => guideActive(model),
    noteAsk: answerKeyboard.noteAsk,
    /**
     * Whether nothing is on show that the user may want to read or act on, and the pointer is elsewhere. The closed island's one
     * line counts too.
     */
    isEmpty: () => isEmpty() && !model.content.sessionPeek && !model.pointer.overIsland,
    /** Whether the island shows that Jarn listens. */
    showsListening: () => model.content.listening === true,
    hasKeyboard,
    /** Whether the user may be typing in the island, or a background task's question is on show. */
    awaitsUser: () => inUse() || showsTaskQuestion(model),

    /** Holds back ordinary summons until `allowIslandAutoShow`. */
    sealIslandForSetup: seal.seal,
    allowIslandAutoShow(): void {
      if (seal.lift()) showIsland({ reason: 'held during setup' })
    },

    notchAvailable: () => !deps.isAppShuttingDown(),

    /** Opens the sign-in form and gives it the keyboard. */
    showNotchSignIn(): void {
      showIsland({ reason: 'sign in', force: true })
      whenIslandShown(() => {
        keyboard.take()
        emit('island:expand')
      })
    },

    /** The guide's session is over. The island leaves unless it still shows something or the user is at it. */
    endGuide(): void {
      updateIsland({ active: false })
      if (!isEmpty()) return
      // The system may not have reported yet that the island gave up the keyboard, so this comes first.
      if (model.pointer.overIsland) void answerKeyboard.takeWithPanel()
      if (model.pointer.overIsland || inUse()) return
      console.log(
        `[jarn-island] hides at the end of an ask, ${Date.now() - model.summonedAt} ms after its last show`,
      )
      visibility.hideIsland()
    },

    onPageListening(): void {
      model.pageListening = true
      placement.resendSafeArea()
      mirror.resend()
      // The page of a visible window has reloaded.
      if (visibleWindow(model)) emitDomainEvent(model.window, IPC_DOMAIN.island, 'island:shown')
      visibility.resumeWaitingShow()
    },

    /** Starts the hover summon and follows the displays. Returns the function that ends the island for good. */
    start(): () => void {
      hoverSummon.start()
      const stopFollowingDisplays = screen.on('displays-changed', () => void placement.place())
      return () => {
        hoverSummon.stop()
        stopFollowingDisplays()
        model.window?.destroy()
      }
    },
  }
}
