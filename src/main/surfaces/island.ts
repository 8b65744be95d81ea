import type { Platform } from '../../platform/platform.ts'
import type { Display } from '../../platform/screen.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { IslandMode, IslandState } from '../../shared/ipc/surfaces.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { registerDomainOn, registerDomainOp } from '../ipc/domain-channels.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { attachRendererLogging } from '../logging/log.ts'
import { createFloatingWindow } from './floating-window.ts'
import { isIslandMode, notchInsets, placeIsland } from './island-geometry.ts'
import { loadOwnPage } from './own-page.ts'
import type { PageGuard } from './page-guard.ts'
import { unlessDestroyed } from './unless-destroyed.ts'

/** The page shrinks what it shows in this time; the window waits for it, so that nothing is cut off. */
export const MORPH_MS = 320

interface IslandDeps {
  platform: Pick<Platform, 'application' | 'messages' | 'os' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  isAppShuttingDown(): boolean
  /** Keeps in the run's exit marker what the island was busy with. */
  noteIslandState(task: string, active: boolean): void
  /** Hears of every update before the page does. */
  followUpdate(change: Partial<IslandState>): void
}

interface ShowIslandOptions {
  /** For the log. */
  reason?: string
  /** A gesture of the user's asks for it: the island opens what it has for them. */
  force?: boolean
}

/** The window that hangs from the top of the screen, where Jarn says what it does and needs. */
export function createIsland(deps: IslandDeps) {
  const { messages, os, screen, windows } = deps.platform
  const { island } = IPC_DOMAIN
  const state: IslandState = { permission: null, task: '', active: false, paused: null }
  let islandWindow: AppWindow | null = null
  /** The page has measured itself: the window has its size. */
  let measured = false
  /** What to show the window with, once that is so. */
  let pendingShow: Required<ShowIslandOptions> | undefined
  let whenShown: (() => void)[] = []

  let currentMode: IslandMode = 'panel'
  let currentHeight: number | undefined
  let display: Display | undefined
  let shrinking: NodeJS.Timeout | undefined

  const getIslandWindow = () => unlessDestroyed(islandWindow)

  /** A visible island stays on its display; otherwise it goes to the one that the user looks at. */
  function pickDisplay(): Display {
    const parked = islandWindow?.isVisible() && screen.displays().find(({ id }) => id === display?.id)
    display = parked || screen.displayNearest(screen.pointer())
    return display
  }

  /** Gives the window the place and size of the current view; gives the height that the page gets. */
  function applyBounds(window: AppWindow): number {
    const { bounds, height } = placeIsland(pickDisplay(), currentMode, currentHeight)
    const before = window.bounds()
    clearTimeout(shrinking)
    if (window.isVisible() && before.x === bounds.x && before.height > bounds.height) {
      shrinking = setTimeout(() => window.setBounds(bounds), MORPH_MS)
    } else {
      window.setBounds(bounds)
    }
    return height
  }

  const pushSafeArea = () =>
    emitDomainEvent(getIslandWindow(), island, 'island:safeArea', notchInsets(pickDisplay(), os.name))

  function setIslandMode(mode: string, height?: number): number | undefined {
    if (!isIslandMode(mode)) return undefined
    if (mode !== currentMode || height !== undefined) currentHeight = height
    currentMode = mode
    const window = getIslandWindow()
    return window ? applyBounds(window) : undefined
  }

  function createIslandWindow(): AppWindow {
    measured = false
    const window = createFloatingWindow(windows, {
      title: 'Jarn island',
      ...placeIsland(pickDisplay(), currentMode, currentHeight).bounds,
    })
    islandWindow = window
    attachRendererLogging(window, 'island')
    window.setClickThrough(true, true)
    window.on('hide', () => emitDomainEvent(window, island, 'island:leaving', false))
    window.on('closed', () => {
      if (window === islandWindow) islandWindow = null
    })
    deps.hardenPageContents(window.page, { name: 'notch', recreate: () => rebuildIslandWindow(window) })
    loadOwnPage(deps.platform, window, 'island.html').catch((error) => {
      console.warn('[jarn-island] the island could not be loaded:', error)
      window.destroy()
    })
    return window
  }

  function rebuildIslandWindow(dead: AppWindow): void {
    if (dead !== islandWindow) return
    const wasWanted = dead.isVisible() || pendingShow !== undefined
    islandWindow = null
    dead.destroy()
    if (wasWanted) showIsland({ reason: 'rebuilt' })
  }

  function reveal(window: AppWindow, { reason, force }: Required<ShowIslandOptions>): void {
    pendingShow = undefined
    applyBounds(window)
    pushSafeArea()
    // The way to System Settings takes it away.
    window.setFocusable(true)
    window.showInactive()
    console.log(`[jarn-island] shown (${reason})`)
    emitDomainEvent(window, island, 'island:shown', force)
    const waiting = whenShown
    whenShown = []
    runSteps('showing the island', ...waiting)
  }

  /** True when this brought a hidden island to the screen. */
  function showIsland({ reason = 'summon', force = false }: ShowIslandOptions = {}): boolean {
    if (deps.isAppShuttingDown()) return false
    const window = getIslandWindow() ?? createIslandWindow()
    if (window.isVisible()) {
      emitDomainEvent(window, island, 'island:shown', force)
      return false
    }
    if (!measured) {
      pendingShow = { reason, force: force || pendingShow?.force === true }
      return false
    }
    reveal(window, { reason, force })
    return true
  }

  /** Runs it once the island is on screen. */
  function whenIslandShown(run: () => void): void {
    if (getIslandWindow()?.isVisible()) run()
    else whenShown.push(run)
  }

  screen.on('displays-changed', () => {
    const window = getIslandWindow()
    if (!window) return
    applyBounds(window)
    pushSafeArea()
  })
  registerDomainOn(messages, island, 'jarn:island:listening', () => {
    pushSafeArea()
    emitDomainEvent(getIslandWindow(), island, 'island:update', state)
  })
  registerDomainOp(messages, island, 'jarn:island:setMode', (_event, mode, height) => {
    const granted = setIslandMode(String(mode), typeof height === 'number' && height > 0 ? height : undefined)
    const window = getIslandWindow()
    measured = true
    if (window && pendingShow) reveal(window, pendingShow)
    return granted
  })
  registerDomainOn(messages, island, 'jarn:island:pointerOver', (_event, over) =>
    getIslandWindow()?.setClickThrough(over !== true, true),
  )
  registerDomainOn(messages, island, 'jarn:island:releaseKeyboard', () => {
    // A window that can't have the keyboard loses it.
    getIslandWindow()?.setFocusable(false)
    getIslandWindow()?.setFocusable(true)
  })

  return {
    getIslandWindow,
    showIsland,
    whenIslandShown,
    setIslandMode,
    getIslandRestingMode: (): IslandMode => 'panel',

    updateIsland(change: Partial<IslandState>): void {
      deps.followUpdate(change)
      Object.assign(state, change)
      deps.noteIslandState(state.task, state.active)
      emitDomainEvent(getIslandWindow(), island, 'island:update', change)
    },

    /** Whether the island can be shown now. */
    notchAvailable: () => !deps.isAppShuttingDown(),

    /** Opens the sign-in form and gives it the keyboard. */
    showNotchSignIn(): void {
      showIsland({ reason: 'sign in', force: true })
      whenIslandShown(() => getIslandWindow()?.focus())
    },
  }
}
