import type { MessageEvent } from '../../../../platform/messages.ts'
import type { Platform } from '../../../../platform/platform.ts'
import type { Display, Point } from '../../../../platform/screen.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import type { SceneId } from '../../../../shared/setup/scenes.ts'
import { bootAdditionalArguments } from '../../../ipc/boot-snapshot.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import { reportError } from '../../../logging/error-reports.ts'
import { attachRendererLogging } from '../../../logging/log.ts'
import { ownPageAddress } from '../../../surfaces/own-page.ts'
import type { PageGuard } from '../../../surfaces/page-guard.ts'
import { centerOf } from '../../../surfaces/rectangles.ts'
import { revealAndRetry } from '../reveal-and-retry.ts'
import { createSetupDockIcon } from './dock-icon.ts'
import { clampToWorkArea, pickOnboardingDisplay, stageCardRect } from './placement.ts'

const SHOW_FALLBACK_MS = 4000
const LOAD_RETRY_DELAYS_MS = [300, 1500]
const STAGE_AUDIO_FADE_MS = 250
const STAGE_DESTROY_AFTER_MS = 400

export interface StageDeps {
  platform: Pick<Platform, 'application' | 'os' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  registerStealthWindow(window: AppWindow): void
  getCharacterWindow(): AppWindow | null
  isAppShuttingDown(): boolean
  /** While true, another window needs the front. */
  isFrontTaken(): boolean
  /** The window has gone although nobody has closed it here. */
  onGone(): void
}

interface OpenStage {
  window: AppWindow
  /** The display on which it opened. */
  displayId: number
  /** An ordinary window of the size of the setup card. */
  windowed: boolean
  /** Other windows may come in front. */
  lowered: boolean
  /** Where the user has dragged the window. */
  movedTo?: Point
  drag?: { pointer: Point; window: Point }
}

export type Stage = ReturnType<typeof createStage>

/** The transparent window over a whole display in which the setup plays. */
export function createStage(deps: StageDeps) {
  const { application, os, screen, windows } = deps.platform
  const dockIcon = createSetupDockIcon(application.dockIcon)
  const closeListeners: (() => void)[] = []
  let current: OpenStage | null = null

  const pickDisplay = () => pickOnboardingDisplay(screen.displays(), screen.primaryDisplay())

  /** Follows the user when the display of the stage is unplugged. */
  function onboardingDisplay(): Display {
    const pinned = screen.displays().find(({ id }) => id === current?.displayId)
    if (pinned) return pinned
    const picked = pickDisplay()
    if (current) current.displayId = picked.id
    return picked
  }

  /** The stage lies below the character and the island, which play on it. */
  function applyLevel({ window, windowed }: OpenStage): void {
    if (windowed) window.setAlwaysOnTop(false)
    else window.setAlwaysOnTop(true, 'screen-saver', -1)
  }
  function keepCharacterAbove(): void {
    const character = deps.getCharacterWindow()
    // Windows has no order within a level.
    if (character?.isVisible()) character.moveToTop()
  }
  function raise(stage: OpenStage): void {
    applyLevel(stage)
    stage.window.moveToTop()
    keepCharacterAbove()
  }
  function bringFront({ window }: OpenStage): void {
    if (!window.isVisible()) window.show()
    application.focus()
    window.focus()
    keepCharacterAbove()
  }

  function forget(stage: OpenStage): void {
    if (stage !== current) return
    current = null
    dockIcon.hideDockAfterSetup()
    for (const listener of closeListeners) {
      try {
        listener()
      } catch (error) {
        console.warn('[jarn-stage] close hook failed:', error)
      }
    }
  }

  /** A display was unplugged, or has another size. */
  function fitDisplays(): void {
    if (!current) return
    const { window, windowed } = current
    const now = window.bounds()
    const { workArea } = screen.displayNearest(centerOf(now))
    window.setBounds(windowed ? clampToWorkArea(now, now, workArea) : onboardingDisplay().bounds)
  }

  function openStage(scene?: SceneId): AppWindow {
    if (current) {
      if (!deps.isFrontTaken()) bringFront(current)
      return current.window
    }
    const { id, bounds, builtIn } = pickDisplay()
    const window = windows.create({
      title: 'Set up Jarn',
      ...bounds,
      show: false,
      frame: false,
      transparent: true,
      shadow: false,
      roundedCorners: false,
      resizable: false,
      movable: false,
      fullscreenable: false,
      page: { name: 'stage', bootArguments: bootAdditionalArguments(), playWithoutGesture: true },
    })
    const stage: OpenStage = { window, displayId: id, windowed: false, lowered: false }
    current = stage
    deps.hardenPageContents(window.page, { name: 'stage' })
    deps.registerStealthWindow(window)
    attachRendererLogging(window, 'stage')
    applyLevel(stage)
    window.setClickThrough(true, true)
    const load = revealAndRetry({
      window,
      label: 'stage',
      system: os.name,
      showAfterMs: SHOW_FALLBACK_MS,
      retryDelaysMs: LOAD_RETRY_DELAYS_MS,
      reveal() {
        if (stage !== current) return
        window.showInactive()
        bringFront(stage)
      },
      failed(failure) {
        console.error('[jarn-stage] the page of the stage is gone:', failure)
        reportError('setup stage could not be shown', { where: 'stage.page_gone', data: { ...failure } })
        window.destroy()
      },
    })
    const stopFollowingDisplays = screen.on('displays-changed', fitDisplays)
    window.on('closed', () => {
      stopFollowingDisplays()
      // A stage that was closed here is no longer the current one.
      const isUnexpected = stage === current && !deps.isAppShuttingDown()
      forget(stage)
      if (!isUnexpected) return
      console.warn('[jarn-stage] the stage closed without being asked to')
      deps.onGone()
    })
    const address = ownPageAddress(deps.platform, 'stage')
    void load(scene ? `${address}#scene=${encodeURIComponent(scene)}` : address)
    const { x, y, width, height } = bounds
    console.log(
      `[jarn-stage] opened${scene ? ` at ${scene}` : ''}: ${width}×${height} at ${x},${y}${builtIn ? ' (built-in)' : ''}`,
    )
    return window
  }

  /** Gives the page time to fade its sound. Its window no longer counts as the stage. */
  function closeStage(): void {
    const stage = current
    if (!stage) return
    const { window } = stage
    forget(stage)
    if (deps.isAppShuttingDown() || !window.page.canReceive()) {
      window.destroy()
      return
    }
    emitDomainEvent(window, IPC_DOMAIN.stage, 'stage:fade-out', STAGE_AUDIO_FADE_MS)
    window.setOpacity(0)
    window.setClickThrough(true)
    setTimeout(() => window.destroy(), STAGE_DESTROY_AFTER_MS)
  }

  function takeMouse({ window }: OpenStage, on: boolean): void {
    if (on) window.setClickThrough(false)
    else window.setClickThrough(true, true)
  }

  /** macOS draws the shadow around what the page shows, which is at first what the whole display showed. */
  async function addShadow(stage: OpenStage): Promise<void> {
    await stage.window.page.paint().catch(() => {})
    if (stage === current && stage.windowed) stage.window.setShadow(true)
  }

  function setStageWindowed(on: boolean): void {
    const stage = current
    if (!stage) return
    const { window, lowered } = stage
    const changes = stage.windowed !== on
    stage.windowed = on
    const { bounds } = onboardingDisplay()
    const next = on ? { ...stageCardRect(bounds), ...stage.movedTo } : bounds
    if (changes || on) window.setBounds(next)
    if (changes) {
      window.setShadow(false)
      if (on) void addShadow(stage)
      console.log(
        `[jarn-stage] windowed ${on ? 'on' : 'off'} ${next.width}×${next.height} at ${next.x},${next.y}`,
      )
    }
    if (on) {
      takeMouse(stage, true)
      dockIcon.showDockForSetup()
    } else {
      stage.drag = undefined
      if (changes) {
        takeMouse(stage, false)
        dockIcon.hideDockAfterSetup()
      }
    }
    if (lowered) return
    if (!on) raise(stage)
    else {
      applyLevel(stage)
      if (changes) bringFront(stage)
    }
  }

  const isOpenPage = ({ sender }: MessageEvent) => sender === current?.window.page

  return {
    openStage,
    closeStage,
    getStageWindow: () => current?.window ?? null,
    /** The display of the open stage. */
    openDisplay: () => (current ? onboardingDisplay() : null),
    onboardingDisplay,
    /**
     * Whether the open stage sends the message. The page of a closed one still runs its scene while it fades out, which
     * must not disturb the first ask or the next stage.
     */
    isOpenPage,
    /** Returns a handler that does nothing for the page of a closed stage. */
    whileOpen:
      <Args extends unknown[]>(work: (...args: Args) => void) =>
      (event: MessageEvent, ...args: Args): { ok: boolean } => {
        const isOpen = isOpenPage(event)
        if (isOpen) work(...args)
        return { ok: isOpen }
      },
    /** Listeners are called once for each stage, when it closes. */
    onClosed: (listener: () => void) => void closeListeners.push(listener),

    bringSetupFront(): void {
      if (current && !deps.isFrontTaken()) bringFront(current)
    },

    setStageWindowed,

    /** Moves the windowed stage with the pointer, whose position the page does not know while the window moves. */
    dragStageWindow(phase: 'start' | 'move' | 'end'): void {
      const stage = current
      if (!stage) return
      if (phase === 'end' || !stage.windowed) {
        stage.drag = undefined
        return
      }
      const pointer = screen.pointer()
      const bounds = stage.window.bounds()
      if (phase === 'start') stage.drag = { pointer, window: { x: bounds.x, y: bounds.y } }
      else if (stage.drag) {
        const { pointer: from, window: start } = stage.drag
        const to = { x: start.x + pointer.x - from.x, y: start.y + pointer.y - from.y }
        stage.movedTo = clampToWorkArea(to, bounds, screen.displayNearest(pointer).workArea)
        stage.window.setBounds(stage.movedTo)
      }
    },

    /** A windowed stage always takes the mouse. */
    setStageInteractive(on: boolean): void {
      if (!current) return
      takeMouse(current, on || current.windowed)
      if (on && !current.windowed && !current.lowered && !current.window.isFocused()) bringFront(current)
    },

    setStageLevel(level: 'low' | 'top'): void {
      const stage = current
      if (!stage) return
      stage.lowered = level === 'low'
      if (stage.lowered) stage.window.setAlwaysOnTop(false)
      else if (stage.windowed) {
        applyLevel(stage)
        bringFront(stage)
      } else raise(stage)
    },
  }
}
