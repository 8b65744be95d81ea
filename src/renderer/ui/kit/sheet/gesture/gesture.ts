import type { SheetPhysics } from '../physics.ts'

export interface SnapPoint {
  id: string
  /** How many pixels of the sheet are shown. */
  extent: number
}

export interface GestureConfig {
  physics: SheetPhysics
  dismissible: boolean
  /** Whether a push on scrollable content first grows the sheet. */
  expandOnScroll: boolean
  /** The length of the container. */
  dimension: number
  /** The smallest comes first. There is at least one. */
  snapPoints: readonly SnapPoint[]
}

interface Rest {
  extent: number
  /** The snap point that was last reported, or -1 when the sheet was closed. */
  restingIndex: number
}

export interface Idle extends Rest {
  phase: 'idle'
}

/** Pressed, but not moved far enough for a gesture. */
export interface Pending extends Rest {
  phase: 'pending'
  originX: number
  originY: number
  slop: number
}

/** The sheet follows the pointer: at `anchorY` it would show `anchorExtent`. */
export interface Dragging extends Rest {
  phase: 'dragging'
  anchorY: number
  anchorExtent: number
  lastY: number
  isScrollingContent: boolean
}

/** The browser scrolls the content, and the sheet stands still. */
export interface Scrolling extends Rest {
  phase: 'scrolling'
  lastY: number
}

interface Settling extends Rest {
  phase: 'settling'
  /** -1 when the sheet closes. */
  targetIndex: number
  from: number
  to: number
  velocity: number
  response: number
  dampingRatio: number
  startTime: number
}

export type GestureState = Idle | Pending | Dragging | Scrolling | Settling

/** Which ends the scrollable content under the pointer has reached. */
export interface ScrollContext {
  atStart: boolean
  atEnd: boolean
}

export type SnapReason = 'swipe' | 'imperative' | 'content-resize'

/** `y` decreases while the pointer moves in the direction that opens the sheet. `x` runs across it. */
export type GestureEvent =
  | { type: 'down'; time: number; x: number; y: number; pointer: 'mouse' | 'pen' | 'touch' }
  | { type: 'move'; time: number; x: number; y: number; scroll?: ScrollContext | undefined }
  | { type: 'up'; time: number; velocity: number }
  | { type: 'settled' }
  | { type: 'rest'; extent: number }
  | { type: 'snap-to'; time: number; id: string; reason: SnapReason }
  | { type: 'nudge'; time: number }
  | { type: 'close'; time: number }

export type MoveEvent = Extract<GestureEvent, { type: 'move' }>

/** What a driver has to do, in this order. Velocities are positive in the opening direction. */
export type GestureEffect =
  | { type: 'move'; extent: number }
  | { type: 'settle'; from: number; to: number; velocity: number; response: number; dampingRatio: number }
  | { type: 'snap'; id: string; reason: SnapReason }
  | { type: 'dismiss'; reason: 'swipe' | 'imperative' }
  | { type: 'attempt-dismiss'; reason: 'swipe' }
  | { type: 'scroll'; delta: number }
  | { type: 'fling-scroll'; velocity: number }

export interface Transition {
  state: GestureState
  effects: readonly GestureEffect[]
}

const NO_EFFECTS: readonly GestureEffect[] = []

export const withoutEffects = (state: GestureState): Transition => ({ state, effects: NO_EFFECTS })
