import type { GestureConfig, SnapReason } from '../gesture/gesture.ts'
import type { Side } from './side.ts'

/** A motion that runs without script. */
interface SettleMotion {
  type: 'settle'
  /** The extent of the sheet after so many milliseconds. */
  extentAt(elapsed: number): number
  /** On the timeline of the document. */
  startTime: number
  duration: number
}

/** A motion that follows the scroll position of an element. */
interface TimelineMotion {
  type: 'timeline'
  /** The extent of the sheet at a progress from 0 to 1. */
  extentAt(progress: number): number
  timeline: AnimationTimeline
}

export type SheetMotion = SettleMotion | TimelineMotion

/** What a driver asks of the sheet and reports to it. `source` is the input event that caused a report. */
export interface DriverOptions {
  config(): GestureConfig
  side(): Side
  /** The length of the sheet along its axis. */
  size(): number
  /** Where a closed sheet stands: 0, or less to hide its shadow too. */
  closedExtent(): number
  /** Whether a press on the target belongs to this sheet. */
  owns(target: Element): boolean
  canMouseDrag(target: Element): boolean
  /** Whether the page behind stays usable while the sheet rests at a snap point. */
  isInteractive(id: string): boolean
  onFrame(extent: number): void
  onMotion(motion: SheetMotion): void
  /** The last motion begins later than it was reported. */
  onMotionStart(startTime: number): void
  onSnap(id: string, reason: SnapReason, source?: Event): void
  /** The id is null when the sheet has closed. */
  onRest(id: string | null): void
  /** The sheet is closing by a swipe. `snapTo` brings it back. */
  onDismiss(source?: Event): void
  onDismissAttempt(source?: Event): void
  onDragChange(dragging: boolean): void
}

export interface SheetDriver {
  open(id: string, animate: boolean): void
  close(): void
  snapTo(id: string, reason: SnapReason): void
  /** Lets the sheet dip and spring back. */
  nudge(): void
  /** Places the sheet again after its size or its snap points have changed. */
  relayout(immediate: boolean, fallbackId: string): void
  isMoving(): boolean
  destroy(): void
}
