export type IslandMode = 'listening' | 'realtime' | 'working' | 'question' | 'answer' | 'permission' | 'panel'

/** What the camera cutout takes of a display's top, in logical pixels. `halfWidth` is 0 without a cutout. */
export interface NotchInsets {
  top: number
  halfWidth: number
}

/** How much room the island has on a Windows display. */
export interface IslandFit {
  narrow: boolean
  maxPageH: number
}

export interface IslandSafeArea extends NotchInsets {
  /** Null except on Windows. */
  fit: IslandFit | null
  /** The height at which the island ends above the bottom of the work area. */
  maxHeight?: number
}

export const ISLAND_W = 312
const QUESTION_W = 440
export const ANSWER_W = 600
export const ANSWER_W_COMPACT = 440
const PANEL_W = 400
const PANEL_W_COMPACT = 400
const PANEL_H_COMPACT = 82
/** The largest width that a page may ask for, without the flare pad. */
export const MAX_ISLAND_W = 720

/** Added to every width, for the pill's flared top corners. */
export const FLARE_PAD = 28
/** The window starts this far above the display's top edge. */
export const TOP_OVERSCAN = 2
/** The least height above the band of a strip mode. */
export const WORKING_TOP_MIN = 20

/** The duration of the morph between two modes. The window shrinks only after it. */
export const MORPH_MS = 320
/** The duration of the page's exit animation. The window hides after it. */
export const LEAVE_MS = 240

/** A strip's height is the band below the cutout. A card's height applies until the page has measured it. */
export const MODE_SIZES: Readonly<Record<IslandMode, { width: number; height: number }>> = {
  listening: { width: ISLAND_W, height: 10 },
  realtime: { width: ISLAND_W, height: 12 },
  working: { width: ISLAND_W, height: 12 },
  question: { width: QUESTION_W, height: 244 },
  answer: { width: ANSWER_W, height: 300 },
  permission: { width: ISLAND_W, height: 200 },
  panel: { width: PANEL_W, height: 44 },
}

export function isIslandMode(mode: unknown): mode is IslandMode {
  return typeof mode === 'string' && Object.hasOwn(MODE_SIZES, mode)
}

/** Returns a mode's width without the flare pad. */
export function modeBaseWidth(mode: IslandMode, insets: NotchInsets, fit: IslandFit | null): number {
  if (fit && (mode === 'panel' || mode === 'answer')) return ISLAND_W
  if (insets.halfWidth > 0 && mode === 'panel') return PANEL_W_COMPACT
  if (insets.halfWidth > 0 && mode === 'answer') return ANSWER_W_COMPACT
  return MODE_SIZES[mode].width
}

/** Returns a mode's height from the display's top edge, without the overscan. */
export function heightFor(mode: IslandMode, insets: NotchInsets, heightOverride?: number): number {
  const base = heightOverride ?? MODE_SIZES[mode].height
  switch (mode) {
    case 'listening':
    case 'realtime':
    case 'working':
      return base + Math.max(insets.top, WORKING_TOP_MIN)
    case 'panel':
      return heightOverride ?? (insets.halfWidth > 0 ? PANEL_H_COMPACT : base)
    default:
      return base + insets.top
  }
}
