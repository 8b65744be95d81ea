import type { Point, Rectangle } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { LayoutRow } from '../../../../shared/desktop/layout-shift.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { WindowOwner } from '../../../desktop/focus/focus-owner.ts'

/** Rows of this age are not acted on. */
const ROWS_MAX_AGE_MS = 30_000
const SNAPSHOTS_MAX = 8

/** The last screenshot, which the model's coordinates refer to. */
export interface CaptureGeometry {
  at: number
  width: number
  height: number
  displayBounds: Rectangle
  displayId?: number
  /** The front window and the places of its rows. */
  layout?: { win: Frame; snap: LayoutRow[] }
}

/** The windows that were on screen at an observation. */
export interface SeenWindows {
  windows: { id: number; pid: number }[]
  pids: number[]
}

export interface ObservedScreen {
  at: number
  elements: readonly GuideElement[]
  capture?: CaptureGeometry
  owner?: WindowOwner
  seen?: SeenWindows
}

/** The smallest row that contains the point; the first of equal ones. Right and bottom edges are outside. */
export function smallestRowAt(rows: readonly GuideElement[], { x, y }: Point): GuideElement | undefined {
  return rows
    .filter(({ bbox }) => x >= bbox.x && x < bbox.x + bbox.w && y >= bbox.y && y < bbox.y + bbox.h)
    .sort((one, other) => one.bbox.w * one.bbox.h - other.bbox.w * other.bbox.h)[0]
}

export type ObservationMemory = ReturnType<typeof createObservationMemory>

/** What the last observation showed. Every check of an action compares against it. */
export function createObservationMemory(now = () => Date.now()) {
  let current: ObservedScreen | undefined
  let lastElements: readonly GuideElement[] = []
  const observedInput = new Map<string, ObservedScreen>()

  const isStale = () => current !== undefined && now() - current.at >= ROWS_MAX_AGE_MS
  const freshRows = () => (current && !isStale() ? current.elements : [])

  return {
    current: () => current,
    /** The rows that an action addresses by index. */
    lastElements: () => lastElements,
    /** False when nothing was observed yet. */
    isStale,
    freshRows,
    computerElementAt: (point: Point) => smallestRowAt(freshRows(), point),

    /** An observation without a screenshot keeps the earlier one's geometry. */
    record(screen: ObservedScreen, observationId?: string): void {
      current = { ...screen, capture: screen.capture ?? current?.capture }
      lastElements = screen.elements
      if (observationId) setNewest(observedInput, observationId, current, SNAPSHOTS_MAX)
    },

    recordDigest(elements: readonly GuideElement[]): void {
      lastElements = elements
    },

    /** Makes a run's own observation current again, after another caller's replaced it. */
    restore(observationId: unknown): void {
      const screen = typeof observationId === 'string' && observedInput.get(observationId)
      if (!screen) return
      current = screen
      lastElements = screen.elements
    },
  }
}
