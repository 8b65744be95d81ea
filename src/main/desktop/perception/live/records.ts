import type { Rectangle } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { AxCompleteness } from '../../accessibility/completeness.ts'
import type { ScreenFrame } from '../capture/screen-frame.ts'

/** Receives a function that abandons the request. */
export type OnCancel = (cancel: () => void) => void

export interface PerceptionSnapshot {
  seq: number
  at: number
  app: string
  pid: number
  window: string
  url: string
  elements: GuideElement[]
  /** How many raw rows are held, disabled ones included. */
  rows: number
  partial: boolean
  partialWhy?: string
  completeness: AxCompleteness
  quietMs: number
  lastChangeAt: number
  lastInputAt: number
  inputAvailable: boolean
  displayBounds: Rectangle
  /** The held frame, as long as it still shows the display that `elements` were numbered for. */
  screenshot(onCancel?: OnCancel): Promise<ScreenFrame | null>
}

export interface FrontEntry {
  name: string
  bundle: string
  pid: number
  at: number
}

export type SettleJudgement =
  | { kind: 'blind'; reason: 'starting' | 'silent' | 'no-frame' | 'no-ax' }
  /** `ms` of quiet are still needed; `fresh` means that the last walk is newer than the last change. */
  | { kind: 'owed'; ms: number; fresh: boolean; changedAt: number }
  | { kind: 'quiet' }

export type UnavailableReason = 'disabled' | 'refused' | 'no-helper' | 'exited' | 'silent'

export interface SequenceWaitResult {
  status: 'passed' | 'timeout' | 'aborted' | 'unavailable'
  seq: number
  elapsedMs: number
  reason?: UnavailableReason
}

export interface QuietWaitResult {
  status: 'quiet' | 'moving' | 'aborted' | 'unavailable'
  frames: number
  dirtyFrames: number
  elapsedMs: number
  /** "timeout": no frame or no walk arrived within the wait. */
  reason?: UnavailableReason | 'timeout' | 'no-picture'
  /** Frames whose only change was periodic. */
  caretFrames?: number
  axChanges?: number
  notifies?: number
  /** Rectangles that were taken for periodic motion. */
  stillRects?: number
  movedBy?: 'pixels' | 'ax' | 'notify' | 'none'
  /** The rectangle that changed in the most frames. */
  dirtyTop?: Frame & { frames: number }
  observation?: PerceptionSnapshot
}

export type PixelRowsMiss =
  | 'ax-rich'
  | 'event-feed-disabled'
  | 'accessibility-denied'
  | 'screen-recording-denied'
  | 'helper-refused'
  | 'helper-unavailable'
  | 'first-frame-timeout'
  | 'helper-stopped'
  | 'frame-unavailable'
  | 'display-mismatch'
  | 'request-capacity'
  | 'recognition-timeout'
  | 'helper-no-reply'

export interface PixelRowsOptions {
  /** The size of the accessibility list; a rich list needs no pass. */
  axRows?: number
  axContentRows?: number
  onUnavailable?(reason: PixelRowsMiss): void
  timeoutMs?: number
  /** The display that the caller's list belongs to. */
  bounds?: Rectangle
  /** "pid:windowId" */
  budgetKey?: string
  full?: boolean
  crop?: Frame | null
}
