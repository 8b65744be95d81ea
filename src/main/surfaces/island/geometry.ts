import type { SystemName } from '../../../platform/operating-system.ts'
import type { Display, Rectangle } from '../../../platform/screen.ts'
import {
  FLARE_PAD,
  heightFor,
  ISLAND_W,
  type IslandFit,
  type IslandMode,
  type IslandSafeArea,
  MAX_ISLAND_W,
  MODE_SIZES,
  modeBaseWidth,
  type NotchInsets,
  TOP_OVERSCAN,
} from '../../../shared/island/sizes.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { sameRectangle, union } from '../rectangles.ts'

/** The cutout that is assumed when the host can't report the real one. */
const NOTCH_H = 38
const NOTCH_W = 210

const WIN_NARROW_BELOW_W = 1400
const WIN_PAGE_H_MIN = 320
const WIN_PAGE_H_SHARE = 0.6

/** The island ends at least this far above the bottom of the work area. */
const FLOOR_GAP = 24
const LEAST_HEIGHT_CAP = 200

const NO_CUTOUT: NotchInsets = { top: 0, halfWidth: 0 }

export interface IslandView {
  mode: IslandMode
  heightOverride?: number | undefined
  widthOverride?: number | undefined
  /** The view has a text field although its mode has none. */
  takesText?: boolean | undefined
}

export function resolveNotchInsets(display: Display, system: SystemName): NotchInsets {
  if (system === 'win32' || !display.builtIn) return NO_CUTOUT
  const { safeArea, bounds, workArea } = display
  if (!safeArea) return { top: Math.max(Math.round(workArea.y - bounds.y), NOTCH_H), halfWidth: NOTCH_W / 2 }
  if (safeArea.top <= 0) return NO_CUTOUT
  const cutoutWidth = safeArea.leftWidth === undefined ? NOTCH_W : bounds.width - 2 * safeArea.leftWidth
  return { top: Math.ceil(safeArea.top), halfWidth: Math.max(0, Math.round(cutoutWidth / 2)) }
}

export function islandFitFor(system: SystemName, { width, height }: Rectangle): IslandFit | null {
  if (system !== 'win32' || !(width > 0 && height > 0)) return null
  return {
    narrow: width < WIN_NARROW_BELOW_W,
    maxPageH: Math.max(WIN_PAGE_H_MIN, Math.round(height * WIN_PAGE_H_SHARE)),
  }
}

/** The height at which an island at the top of the display ends above the bottom of the work area. */
export const maxHeightOn = ({ bounds, workArea }: Display): number =>
  Math.max(LEAST_HEIGHT_CAP, workArea.y + workArea.height - bounds.y - FLOOR_GAP) - TOP_OVERSCAN

function centeredOn({ bounds }: Display, wantedWidth: number) {
  const width = Math.min(wantedWidth, bounds.width)
  return { x: Math.round(bounds.x + (bounds.width - width) / 2), width }
}

/** Returns the rectangle that the island asks for. The page draws inside it. */
export function boundsForOn(display: Display, safeArea: IslandSafeArea, view: IslandView): Rectangle {
  const { mode, heightOverride, widthOverride } = view
  const { bounds } = display
  const baseWidth = modeBaseWidth(mode, safeArea, safeArea.fit)
  const width = clamp(widthOverride ?? baseWidth, mode === 'answer' ? ISLAND_W : baseWidth, MAX_ISLAND_W)
  return {
    ...centeredOn(display, width + FLARE_PAD),
    y: bounds.y - TOP_OVERSCAN,
    height: Math.min(heightFor(mode, safeArea, heightOverride), maxHeightOn(display)) + TOP_OVERSCAN,
  }
}

/** Returns the window's rectangle: as wide as the widest mode, so that a mode change alters only the height. */
export function stageEnvelope(ask: Rectangle, display: Display, safeArea: IslandSafeArea): Rectangle {
  const modes = Object.keys(MODE_SIZES) as IslandMode[]
  const widest = Math.max(...modes.map((mode) => modeBaseWidth(mode, safeArea, safeArea.fit)))
  return { ...ask, ...centeredOn(display, Math.max(widest + FLARE_PAD, ask.width)) }
}

/** A window grows at once and shrinks after the page's morph. Returns null when it can stay as it is. */
export function planEnvelope(
  held: Rectangle,
  target: Rectangle,
  ask: Rectangle,
): { now: Rectangle; later: Rectangle | null } | null {
  const fits = ask.width <= held.width && ask.height <= held.height
  const nearTarget =
    ask.y === target.y &&
    Math.abs(ask.x - target.x) <= 1 &&
    Math.abs(ask.width - target.width) <= 2 &&
    Math.abs(ask.height - target.height) <= 2
  if (fits && nearTarget) return null
  const now = union(held, ask)
  return { now, later: sameRectangle(now, ask) ? null : ask }
}

/** Returns the part of the granted area that the pill covers. */
export function pillBounds(granted: Rectangle): Rectangle {
  const width = Math.max(0, granted.width - FLARE_PAD)
  return {
    x: Math.round(granted.x + (granted.width - width) / 2),
    y: granted.y + TOP_OVERSCAN,
    width,
    height: Math.max(0, granted.height - TOP_OVERSCAN),
  }
}
