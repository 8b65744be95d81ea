import type { SystemName } from '../../../platform/operating-system.ts'
import type { Display, Rectangle, Screen } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { type IslandSafeArea, MORPH_MS, type NotchInsets } from '../../../shared/island/sizes.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { centerOf, intersection, logicalRect, quantizationSlop, sameRectangle } from '../rectangles.ts'
import {
  boundsForOn,
  islandFitFor,
  maxHeightOn,
  pillBounds,
  planEnvelope,
  resolveNotchInsets,
  stageEnvelope,
} from './geometry.ts'
import { type IslandModel, visibleWindow } from './model.ts'

interface PlacementDeps {
  screen: Screen
  system: SystemName
  /** The display of the setup stage while the stage holds the island. */
  setupDisplay(): Display | null
  isDebugRun(): boolean
}

export type Placement = ReturnType<typeof createPlacement>

/** Chooses the island's display and gives the window its rectangle. */
export function createPlacement(model: IslandModel, deps: PlacementDeps) {
  const { screen, system } = deps
  const applied = new WeakMap<AppWindow, Rectangle>()
  let staged: Rectangle | null = null
  let shrinkTimer: NodeJS.Timeout | undefined
  let parkedDisplayId: number | null = null
  let pendingActiveDisplayId: number | null = null
  let simulatedInsets: NotchInsets | null = null
  let sentSafeArea = ''

  const activeDisplay = () => screen.displayNearest(screen.pointer())

  const safeAreaOf = (display: Display): IslandSafeArea => ({
    ...(simulatedInsets ?? resolveNotchInsets(display, system)),
    fit: islandFitFor(system, display.workArea),
    maxHeight: maxHeightOn(display),
  })

  function pickDisplay(): Display {
    const parked = visibleWindow(model) && screen.displays().find(({ id }) => id === parkedDisplayId)
    const display = deps.setupDisplay() ?? parked ?? activeDisplay()
    parkedDisplayId = display.id
    return display
  }

  const heldBounds = (window: AppWindow) =>
    logicalRect(window.bounds(), applied.get(window) ?? null, quantizationSlop(system))

  function applyBounds(window: AppWindow, wanted: Rectangle): void {
    if (sameRectangle(heldBounds(window), wanted)) return
    window.setBounds(wanted)
    applied.set(window, wanted)
    const got = heldBounds(window)
    if (Math.abs(got.width - wanted.width) > 1 || Math.abs(got.height - wanted.height) > 1) {
      console.warn(
        `[island] setBounds IGNORED: requested ${wanted.width}x${wanted.height} got ${got.width}x${got.height}`,
      )
    }
  }

  function setIslandBounds(window: AppWindow, stage: Rectangle): void {
    const held = heldBounds(window)
    const overlap = intersection(held, stage)
    const jumps = !window.isVisible() || overlap.width <= 0 || overlap.height <= 0
    const plan = jumps ? { now: stage, later: null } : planEnvelope(held, staged ?? held, stage)
    if (!plan) return
    clearTimeout(shrinkTimer)
    staged = stage
    applyBounds(window, plan.now)
    if (!plan.later) return
    shrinkTimer = setTimeout(() => {
      if (!window.isDestroyed()) applyBounds(window, stage)
    }, MORPH_MS)
  }

  function pushSafeArea(safeArea: IslandSafeArea): void {
    const key = JSON.stringify(safeArea)
    if (key === sentSafeArea || !model.pageListening) return
    sentSafeArea = key
    emitDomainEvent(model.window, IPC_DOMAIN.island, 'island:safeArea', safeArea)
  }

  /** Sizes the window for the current view. Returns the granted height, or undefined without a window. */
  function place(): number | undefined {
    if (!model.window) return undefined
    const display = pickDisplay()
    const safeArea = safeAreaOf(display)
    model.granted = boundsForOn(display, safeArea, model.view)
    model.menuBarHeight = model.view.mode === 'answer' ? safeArea.top : 0
    setIslandBounds(model.window, stageEnvelope(model.granted, display, safeArea))
    pushSafeArea(safeArea)
    return model.granted.height
  }

  return {
    place,

    /** For a page that has just loaded. */
    resendSafeArea(): void {
      sentSafeArea = ''
      place()
    },

    /** Moves the resting panel to the user's display once two polls in a row have seen the user there. */
    pollActiveDisplay(): void {
      const window = visibleWindow(model)
      const waitingId = pendingActiveDisplayId
      pendingActiveDisplayId = null
      if (!window || model.view.mode !== 'panel' || window.isFocused()) return
      const active = activeDisplay()
      if (active.id === screen.displayNearest(centerOf(window.bounds())).id) return
      if (active.id !== waitingId) {
        pendingActiveDisplayId = active.id
        return
      }
      parkedDisplayId = active.id
      place()
    },

    forgetPendingDisplay(): void {
      pendingActiveDisplayId = null
    },

    /** Changes nothing outside a debug run. Returns the insets in force. */
    setSimulatedNotchInsets(insets: NotchInsets | null): NotchInsets {
      if (deps.isDebugRun()) {
        simulatedInsets = insets && {
          top: clamp(Math.round(insets.top), 0, 200),
          halfWidth: clamp(Math.round(insets.halfWidth), 0, 600),
        }
        sentSafeArea = ''
        place()
      }
      const { top, halfWidth } = safeAreaOf(pickDisplay())
      return { top, halfWidth }
    },

    getIslandVisibleBounds(): Rectangle | null {
      const window = visibleWindow(model)
      return window && pillBounds(model.granted ?? window.bounds())
    },
  }
}
