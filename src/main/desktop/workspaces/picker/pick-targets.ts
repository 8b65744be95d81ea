import type { Rectangle } from '../../../../platform/screen.ts'
import type { DesktopWindow, DisplayIdentity, Frame } from '../../../../shared/ipc/windows.ts'
import type { PickTarget } from '../../../../shared/ipc/workspaces.ts'
import { displayForFrame } from '../../windows/window-placement.ts'
import { appKeyOf, canonicalApp } from '../select-apps.ts'

/** A smaller part of a window can't be seen or clicked. */
const MIN_PICK_PX = 24
const MAX_PICK_TARGETS = 60

/** The part of a frame that an overlay shows, in the overlay's own coordinates; null when it is too small. */
export function toOverlayRect(frame: Frame, overlay: Rectangle, least: number): Frame | null {
  const left = Math.max(0, frame.x - overlay.x)
  const top = Math.max(0, frame.y - overlay.y)
  const w = Math.min(overlay.width, frame.x + frame.w - overlay.x) - left
  const h = Math.min(overlay.height, frame.y + frame.h - overlay.y) - top
  if (!(w >= least && h >= least)) return null
  return { x: Math.round(left), y: Math.round(top), w: Math.round(w), h: Math.round(h) }
}

/** The windows that can be chosen on an overlay, from front to back. */
export function pickerTargets(
  windows: readonly DesktopWindow[],
  overlay: Rectangle,
  isJunkApp: (name: string, bundle: string) => boolean,
): PickTarget[] {
  return windows
    .toSorted((one, other) => one.z - other.z)
    .flatMap((window): PickTarget[] => {
      const { id, app, bundle = '', onScreen, z } = window
      const frame = onScreen && !isJunkApp(app, bundle) && toOverlayRect(window, overlay, MIN_PICK_PX)
      return frame ? [{ id, key: appKeyOf(app), app: canonicalApp(app), ...frame, z }] : []
    })
    .slice(0, MAX_PICK_TARGETS)
}

/** Groups windows by display. A window on none belongs to the primary one. */
export function windowsByDisplay(
  windows: readonly DesktopWindow[],
  displays: readonly DisplayIdentity[],
): Map<number | undefined, DesktopWindow[]> {
  const primary = displays.find((display) => display.primary)
  return Map.groupBy(windows, (window) => (displayForFrame(window, displays) ?? primary)?.id)
}
