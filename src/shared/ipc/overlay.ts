import type { Frame, Point } from '../desktop/frame.ts'
import type { HighlightAnchor } from '../overlay/highlight/anchors.ts'
import type { AnnotationScene, SceneApplyResult, SceneOp } from '../overlay/scene/types.ts'
import type { SnowPayload } from '../overlay/snow/state.ts'
import type { CoachAction, CoachStepCard } from '../overlay/step-card.ts'

// Positions in events to an overlay page are relative to its window. All others are on the screen.

export const OVERLAY_AGENT_CURSOR_CHANNEL = 'overlay:agentCursor'
export const OVERLAY_POINTER_CHANNEL = 'overlay:pointer'
export const OVERLAY_POINTER_HIDE_CHANNEL = 'overlay:pointerHide'

export interface OverlayRing extends Frame {
  explanation: string
  /** The display that holds the target. */
  displayBounds: Frame
}

/** Jarn's own pointer. Its position and target are fractions of the overlay. */
export interface AgentCursor extends Point {
  task: string
  pid: number
  windowId: number
  generation: number
  /** The page starts a move for each new value. */
  seq: number
  target: Point & { width: number; height: number }
  at: number
}

/** A control in System Settings that the user should press. */
export interface SettingsPointerTarget extends Frame {
  label?: string
}

/** The last leg of the character's flight out of the onboarding window. `x` and `y` are its centre. */
export interface ExitFlightPayload extends Point {
  toX: number
  toY: number
  size: number
  scale: number
  endScale: number
  /** Counted from `sentAt`. */
  startInMs: number
  durMs: number
  sentAt: number
}

export interface RingSignal {
  kind: 'clicked' | 'cursor-inside' | 'target-gone'
}

export type RingResult =
  | { ok: true; anchored: boolean; provenance: string; rect: Frame }
  | { ok: false; anchored?: false; reason?: string }

export interface HighlightTarget {
  /** A row of the last observation. */
  index?: number
  text?: string
  role?: string
  area?: string
  /** In fractions of the last screenshot. With `text`, it limits the search. */
  region?: Frame
  explanation?: string
  /** Shown when there is no explanation. */
  note?: string
}

export interface HighlightResult {
  ok: boolean
  /** One box is shown at a time, so this has at most one entry. */
  drawn: { label: string; rect: Frame; provenance: string }[]
  missed: { label?: string; reason: string }[]
  /** Each is shown when the user clicks the one before it. */
  queued: { label: string }[]
}

declare module './ipc.ts' {
  interface OverlayOps {
    /** Rings one target and follows it. Without an anchor, the rectangle moves with its window. */
    'jarn:overlay:ring': (rect: Frame, anchor?: Partial<HighlightAnchor>) => RingResult
    'jarn:overlay:hideRing': () => void
    /** An empty list removes the highlight. */
    'jarn:overlay:highlight': (targets: HighlightTarget[]) => HighlightResult
    /** Null removes the card. */
    'jarn:overlay:coachStep': (card: CoachStepCard | null) => { ok: boolean }
    'jarn:overlay:coachNext': (action: CoachAction) => void
    'jarn:overlay:setInteractive': (on: boolean) => void
    'jarn:overlay:scene': (op: SceneOp) => SceneApplyResult
    'jarn:overlay:closeSketch': () => void
    'jarn:overlay:snow': (snow: SnowPayload) => { ok: boolean; active: boolean; durationMs?: number }
  }
  interface OverlayEvents {
    'overlay:ring': (ring: OverlayRing) => void
    'overlay:ringFade': () => void
    'overlay:ringHide': () => void
    'overlay:rings': (rings: (OverlayRing & { id: number })[]) => void
    /** To the character page. */
    'overlay:ringSignal': (signal: RingSignal) => void
    /** The character page also receives a stop. */
    'overlay:snow': (snow: SnowPayload) => void
    /** The whole trail, oldest point first. Null fades it out. */
    'overlay:swirlTrail': (points: Point[] | null) => void
    'overlay:flightTrail': (point: Point) => void
    'overlay:exitFlight': (flight: ExitFlightPayload) => void
    'overlay:coachStep': (card: CoachStepCard | null) => void
    /** To the character page: a button of the step card was pressed. */
    'overlay:coachAction': (action: CoachAction) => void
    /** To the character page, from the debug server. */
    'jarn:debug:annotate': (payload: unknown) => void
    'overlay:scene': (scene: AnnotationScene) => void
    'overlay:sketch': (lesson: { topic: string }) => void
    'overlay:char': (character: null) => void
    [OVERLAY_AGENT_CURSOR_CHANNEL]: (cursor: AgentCursor | null) => void
    [OVERLAY_POINTER_CHANNEL]: (target: SettingsPointerTarget) => void
    [OVERLAY_POINTER_HIDE_CHANNEL]: () => void
  }
  interface StageEvents {
    /** Takes the place of "overlay:flightTrail" while the setup stage is open. */
    'stage:trail': (point: Point) => void
  }
}
