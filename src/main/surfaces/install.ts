import type { Platform } from '../../platform/platform.ts'
import type { Display, Rectangle } from '../../platform/screen.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { createListeners } from '../../shared/util/listeners.ts'
import { isDebugRun } from '../config/debug-run.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { guardPageSend } from '../ipc/page-send.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import { reportError } from '../logging/error-reports.ts'
import { attachRendererLogging } from '../logging/log.ts'
import type { Storage } from '../storage/install.ts'
import { track } from '../telemetry/analytics/track.ts'
import { onChildProcessGoneForAudio } from './audio-service.ts'
import { createCharacterChoice } from './character/choice.ts'
import { createCharacterKeeper } from './character/keeper.ts'
import { registerCharacterOps } from './character/ops.ts'
import { createCharacterWindows } from './character/windows.ts'
import { createAttachments } from './island/attachments.ts'
import { type CaptureRegionJpeg, captureIslandBackdrop } from './island/backdrop.ts'
import { createHandOver } from './island/hand-over.ts'
import { createIsland } from './island/island.ts'
import { registerIslandOps } from './island/ops.ts'
import { createIslandWindow } from './island/window.ts'
import { postIslandNotice } from './island-notices.ts'
import { createAttachedContext } from './overlay/pointing/attached-context.ts'
import { createPointingHold } from './overlay/pointing/hold.ts'
import { createTrails } from './overlay/trails.ts'
import { createOverlayWindows } from './overlay/windows.ts'
import { OwnAccessibility } from './own-accessibility.ts'
import { createPageGuard } from './page-guard.ts'
import { type HelperSpawner, watchPointer } from './pointer-watch.ts'
import { centerOf } from './rectangles.ts'
import { createSketchWindow } from './sketch/window.ts'
import { createStealth } from './stealth.ts'
import { createUncoveredDialogs } from './uncovered-dialogs.ts'

interface SurfacesDeps extends Omit<HelperSpawner, 'os'> {
  platform: Platform
  lifecycle: Lifecycle
  shutdown: Shutdown
  exitMarkers: ExitMarkers
  storage: Storage
  audio: { invalidateOutput(): void }
  settleHold(action: 'up' | 'cancel'): void
  hideOverlayForNotchClose(cancelledRun: boolean): void
  captureRegionJpeg: CaptureRegionJpeg
  setup: {
    stageDisplay(): Display | null
    getStageWindow(): AppWindow | null
  }
  synthInputHot(): boolean
  watchUntouched(): () => Promise<boolean>
  isPressingSince(time: number): Promise<boolean>
}

export type Surfaces = ReturnType<typeof installSurfaces>

/** Jarn's own windows. */
export function installSurfaces(deps: SurfacesDeps) {
  const { platform, lifecycle, shutdown, exitMarkers, audio, setup, axBinaryPath, trackHelperChild } = deps
  const { application, messages, os, screen, windows } = platform
  const { settings } = deps.storage
  const { isAppShuttingDown } = shutdown
  const guard = createPageGuard({
    openAddress: os.openAddress,
    isAppShuttingDown,
    processGoneDisposition: shutdown.processGoneDisposition,
    reportError,
    track,
  })
  const { hardenPageContents } = guard
  const stealth = createStealth()
  const windowDeps = { platform, hardenPageContents, registerStealthWindow: stealth.registerStealthWindow }

  const askFocusListeners = createListeners<[focused: boolean]>('ask focus')
  const scrollListeners = createListeners<[]>('scroll')
  /** For a window with a text field for asks. */
  function reportFocus(window: AppWindow): AppWindow {
    window.on('focus', () => askFocusListeners.emit(true))
    window.on('blur', () => askFocusListeners.emit(false))
    return window
  }

  const island = createIsland({
    platform,
    createWindow: (onRendererGone) => reportFocus(createIslandWindow(windowDeps, onRendererGone)),
    watchClicks: (onClick) =>
      watchPointer({ os, axBinaryPath, trackHelperChild }, 'notch-outside-clicks', {
        onClick,
        onScroll: scrollListeners.emit,
      }),
    fileDialogAt: platform.filePicker.lastOpenAt,
    isAppShuttingDown,
    isDebugRun,
    synthInputHot: deps.synthInputHot,
    watchUntouched: deps.watchUntouched,
    isPressingSince: deps.isPressingSince,
    setupDisplay: setup.stageDisplay,
    setupWindowOnScreen: () => setup.getStageWindow()?.isVisible() ?? false,
    // What the setup shows is no task of the user's.
    onContent: ({ task = '', active = false }) =>
      exitMarkers.noteIslandState(task, active && !setup.getStageWindow()),
  })
  const attachments = createAttachments(platform.filePicker, (attachedFiles) =>
    island.updateIsland({ attachedFiles }),
  )
  const pointingHold = createPointingHold()
  const accessibility = new OwnAccessibility(application, console.log)
  island.onIslandUpdate((patch) => accessibility.follow(patch))

  const overlays = createOverlayWindows({ ...windowDeps, attachRendererLogging, isAppShuttingDown })
  const trails = createTrails({
    overlays,
    getCharacterWindow: (): AppWindow | null => getCharacterWindow(),
    getStageWindow: setup.getStageWindow,
  })
  /** Where Jarn's windows are, except the character's and those that cover a display. */
  function ownAreas(): Rectangle[] {
    const islandArea = island.getIslandVisibleBounds()
    const apart = [getCharacterWindow(), island.getIslandWindow()]
    const areas = windows
      .all()
      .filter((window) => !apart.includes(window) && window.isVisible())
      .map((window) => window.bounds())
      .filter((area) => area.width < screen.displayNearest(centerOf(area)).workArea.width)
    return islandArea ? [islandArea, ...areas] : areas
  }
  const { createCharacterWindow, ...controls } = createCharacterWindows({
    ...windowDeps,
    settings,
    trails,
    // The demos of the setup ask the user to circle something, which is no ask for the text field.
    guideBusy: () => island.isGuideActive() || setup.getStageWindow() !== null,
    isListening: island.showsListening,
    ownAreas,
    isAppShuttingDown,
  })
  const characterChanges = createListeners<[]>('character change')
  const character = createCharacterKeeper({
    onChange: characterChanges.emit,
    windows,
    createCharacterWindow(onRendererGone) {
      // The page that ran the task is gone, so nothing else would end it on the island.
      if (island.isGuideActive()) {
        island.cancelIslandTask()
        postIslandNotice(
          'Something went wrong, and your task stopped. Check how far it got before you ask again.',
        )
      }
      return reportFocus(createCharacterWindow(onRendererGone))
    },
    attachRendererLogging,
    isAppShuttingDown,
  })
  const getCharacterWindow = character.getWindow
  const sketch = createSketchWindow(windowDeps)
  const handOver = createHandOver({ getCharacterWindow, releaseKeyboard: () => island.nudgeFocus(false) })

  const choice = createCharacterChoice({ windows, settings, onChange: characterChanges.emit })
  lifecycle.onStart('surfaces', () => {
    application.on('window-created', (window) => guardPageSend(window.page))
    application.on('page-process-gone', guard.onRenderProcessGone)
    application.on('child-process-gone', (details) => {
      guard.onChildProcessGone(details)
      onChildProcessGoneForAudio(details, { invalidateOutput: audio.invalidateOutput, windows: windows.all })
    })
    registerIslandOps({
      messages,
      island,
      handOver,
      getCharacterWindow,
      captureBackdrop: () => captureIslandBackdrop(island.getIslandWindow(), screen, deps.captureRegionJpeg),
      pickAndReadFiles: attachments.pickAndReadFiles,
      settleHold: deps.settleHold,
      onNotchClose: deps.hideOverlayForNotchClose,
    })
    island.onIslandDismissed(() =>
      emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.island, 'guide:dismissed'),
    )
    island.onIslandGone(() => emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.island, 'guide:hidden'))
    registerCharacterOps({ platform, choice, getCharacterWindow, controls })
    registerDomainOp(
      messages,
      IPC_DOMAIN.overlay,
      'jarn:overlay:closeSketch',
      { callers: ['sketch'] },
      sketch.closeSketchWindow,
    )
    lifecycle.onCleanUp('will-quit', 'overlay', overlays.start())
    lifecycle.onCleanUp('will-quit', 'island', island.start())
  })
  const attached = createAttachedContext(pointingHold, attachments)
  // The files that one user attached must not go out with the next user's ask.
  lifecycle.onAccountChange('surfaces', attached.clearAll)
  return {
    hardenPageContents,
    ...stealth,
    ...island,
    ...controls,
    ...trails,
    ...sketch,
    dialogs: createUncoveredDialogs(platform.dialogs, island),
    overlays,
    pointingHold,
    attached,
    /** Calls back when the user comes from another window to one that takes asks, and when the keyboard leaves it. */
    onAskFocus: askFocusListeners.add,
    /** Calls back when the user scrolls anywhere while the island waits for an ask. */
    onScroll: scrollListeners.add,
    handOver: handOver.handOver,
    characterListens: handOver.isListening,
    onCharacterListening: handOver.onListening,
    openCharacter: character.open,
    getCharacterWindow,
    liveCharacter: character.live,
    characterChoice: choice,
    /** Calls back when the character was shown, hidden or changed. */
    onCharacterChange: characterChanges.add,
  }
}
