import type { Frame, Point } from '../../desktop/frame.ts'

export const ANNOTATION_SHAPE_KINDS = ['line', 'arrow', 'circle', 'curve', 'polygon'] as const
export type ShapeKind = (typeof ANNOTATION_SHAPE_KINDS)[number]

/** The window that a mark was drawn over. */
export interface AnnotationOwner {
  pid: number
  windowId: number
  /** The address of a browser's front tab, else empty. */
  document: string
  rect: Frame
}

export interface SceneMark {
  id: string
  groupId: string
  kind: ShapeKind
  /** A circle's two points are opposite corners of its box. */
  points: Point[]
  /** 0 for any display. */
  displayId: number
  owner: AnnotationOwner | null
  label: string
  filled: boolean
  /** A hex colour; empty for the default. */
  ink: string
  /** The share of the stroke that is drawn, from 0 to 1. */
  progress: number
  /** True while the owner cannot be read. */
  hidden: boolean
}

/** The tip that rides a mark's drawing head, or rests at a point. */
export type SceneGuide = { markId: string } | { point: Point; displayId: number }

export interface AnnotationScene {
  marks: SceneMark[]
  guide: SceneGuide | null
  revision: number
}

export const EMPTY_SCENE: AnnotationScene = { marks: [], guide: null, revision: 0 }

type MarkPatch = Partial<Pick<SceneMark, 'points' | 'label' | 'filled' | 'ink' | 'progress' | 'groupId'>>

/** With "screenshot", points are fractions of the screenshot that the model saw. */
type Space = { space?: 'screenshot' | 'global' }

export type SceneOp =
  | { op: 'probe' }
  /** A mark without `owner` belongs to the front window; with null, to none. */
  | { op: 'add'; mark: Pick<SceneMark, 'id' | 'kind' | 'points'> & Partial<SceneMark> & Space }
  | { op: 'update'; id: string; patch: MarkPatch }
  | { op: 'clear'; id: string }
  | { op: 'clearGroup'; groupId: string }
  | { op: 'clearAll'; reason?: string }
  | ({ op: 'guide'; guide: { markId: string } | { point: Point; displayId?: number } | null } & Space)

export interface SceneApplyResult {
  ok: boolean
  /** Whether the operation's mark or guide is on the screen. */
  displayed: boolean
  revision: number
  markIds: string[]
}
