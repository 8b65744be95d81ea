import { type Frame, relativeTo } from '../../desktop/frame.ts'
import type { GuideElement } from '../../desktop/guide-element.ts'
import { type LayoutRow, layoutShift, layoutSnapshot } from '../../desktop/layout-shift.ts'

/** A highlighted part of a window that is no element. */
export interface RegionTrack {
  rect: Frame
  /** The window's rectangle when the region was last placed. */
  base: Frame
  /** The window's layout when the region was last shown. */
  ref: LayoutRow[]
  pending?: { kind: 'scroll' | 'action'; at: number }
}

export type RegionStep =
  | { kind: 'hide'; track: RegionTrack; reason: string }
  | { kind: 'wait' | 'show'; track: RegionTrack }
  | { kind: 'clear'; reason: string }

interface RegionObservation {
  ownerVisible: boolean
  win: Frame | null
  elements: readonly GuideElement[]
  now: number
}

/** Moves the region with its window, and gives it up once the content under it has moved. */
export function stepRegion(
  track: RegionTrack,
  { ownerVisible, win, elements, now }: RegionObservation,
  settleMs = 400,
): RegionStep {
  const { base, pending } = track
  if (!ownerVisible || !win) return { kind: 'hide', track, reason: 'owner-not-front' }
  if (Math.abs(win.w - base.w) >= 1 || Math.abs(win.h - base.h) >= 1)
    return { kind: 'hide', track, reason: 'window-resized' }

  const inWindow = relativeTo(track.rect, base)
  const rect = { ...inWindow, x: inWindow.x + win.x, y: inWindow.y + win.y }
  if (pending && now - pending.at < settleMs) return { kind: 'wait', track: { ...track, rect, base: win } }

  const ref = layoutSnapshot(elements, win)
  const shift = layoutShift(track.ref, ref, inWindow)
  if (shift === 'moved') return { kind: 'clear', reason: 'region-content-moved' }
  if (shift === 'unknown' && pending?.kind === 'scroll')
    return { kind: 'clear', reason: 'region-scroll-unverifiable' }
  return { kind: 'show', track: { rect, base: win, ref } }
}
