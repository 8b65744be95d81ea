import { centreOf, sameFrame } from '../../../shared/desktop/frame.ts'
import type { DisplayIdentity, Frame } from '../../../shared/ipc/windows.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { placeableDisplays } from './display-identity.ts'
import type { DisplayMatch, SavedDisplay } from './display-match.ts'
import { overlapArea, sidesOf } from './frame.ts'

const atLeast1 = (side: number) => Math.max(1, side)

function holdsPoint(frame: Frame, { x, y }: { x: number; y: number }): boolean {
  return x >= frame.x && x < frame.x + frame.w && y >= frame.y && y < frame.y + frame.h
}

/** The display that holds a window. */
export function displayForFrame(
  frame: Frame & { display?: number },
  displays: readonly DisplayIdentity[],
): DisplayIdentity | undefined {
  const placeable = placeableDisplays(displays)
  const holding =
    placeable.find(({ id }) => id === frame.display) ??
    placeable.find(({ bounds }) => holdsPoint(bounds, centreOf(frame)))
  if (holding) return holding
  const areas = placeable.map(({ bounds }) => overlapArea(bounds, frame))
  const largest = Math.max(0, ...areas)
  return largest > 0 ? placeable[areas.indexOf(largest)] : undefined
}

/** Fits the frame into the area: moved as little as possible, shrunk if necessary, never enlarged. */
export function fitFrame(frame: Frame, area: Frame): Frame {
  const scale = Math.min(area.w / atLeast1(frame.w), area.h / atLeast1(frame.h), 1)
  const w = clamp(Math.round(frame.w * scale), 1, area.w)
  const h = clamp(Math.round(frame.h * scale), 1, area.h)
  return {
    x: Math.round(clamp(frame.x, area.x, area.x + area.w - w)),
    y: Math.round(clamp(frame.y, area.y, area.y + area.h - h)),
    w,
    h,
  }
}

/** The frame as fractions of the area, each from 0 to 1. */
export function relativeFrame(frame: Frame, area: Frame): Frame {
  const part = (length: number, of: number) => clamp(length / atLeast1(of), 0, 1)
  return {
    x: part(frame.x - area.x, area.w),
    y: part(frame.y - area.y, area.h),
    w: part(frame.w, area.w),
    h: part(frame.h, area.h),
  }
}

const isRelativeFrame = (rel: Frame | undefined): rel is Frame =>
  rel !== undefined &&
  sidesOf(rel).every((part) => Number.isFinite(part) && part! >= 0 && part! <= 1) &&
  rel.w > 0 &&
  rel.h > 0

interface PlacedFrame {
  frame: Frame
  /** The window's position differs, because the display has changed. */
  remapped: boolean
}

/** Where a window that was saved on one display lands on another, or on the same one today. */
export function placeWindow(
  want: Frame & { rel?: Frame },
  saved: SavedDisplay | undefined,
  target: Pick<DisplayIdentity, 'bounds' | 'workArea'>,
  how: DisplayMatch['how'] | 'primary',
): PlacedFrame {
  const { x, y, w, h, rel } = want
  const { workArea: area } = target
  const isSame =
    saved && sameFrame(saved, target.bounds) && (!saved.workArea || sameFrame(saved.workArea, area))
  if (how !== 'primary' && isSame) return { frame: { x, y, w, h }, remapped: false }

  // Without the saved display, only the window's size is meaningful.
  const from = saved ? (saved.workArea ?? saved) : { ...area, x, y }
  const parts = isRelativeFrame(rel) ? rel : relativeFrame(want, from)
  const frame = {
    x: area.x + parts.x * area.w,
    y: area.y + parts.y * area.h,
    w: atLeast1(parts.w * area.w),
    h: atLeast1(parts.h * area.h),
  }
  return { frame: fitFrame(frame, area), remapped: true }
}
