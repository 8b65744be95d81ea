/*
 * Relates windows, displays and captured images to each other. The picker chooses the display an
 * action is about, matchCaptureSource finds the image that belongs to a display,
 * captureDisplayGone tells whether a frame's coordinates still hold, and windowCrop converts a
 * window's frame into image pixels and back. Apart from the picker, which asks the screen afresh
 * at each call, these functions work on their arguments alone.
 */
import type { Display, Rectangle, Screen, ScreenSource } from '../../../../platform/screen.ts'
import { centreOf, type Frame } from '../../../../shared/desktop/frame.ts'
import { sameRectangle } from '../../../surfaces/rectangles.ts'
import { inspectImageDimensions } from '../images/inspect.ts'
import type { Size } from '../images/size.ts'

export const MIN_CROP_PX = 8

export interface ActiveDisplayPick {
  display: Display
  source: 'primary' | 'frontwindow' | 'ax-majority' | 'cursor'
}

/**
 * A scale factor of 0 or none counts as 1, so the size doesn't collapse to nothing.
 */
export const physicalSize = ({ bounds, scaleFactor }: Display): Size => ({
  width: Math.round(bounds.width * (scaleFactor || 1)),
  height: Math.round(bounds.height * (scaleFactor || 1)),
})

/** Returns a function that picks the display which an action is about. The desk display belongs to background tasks. */
export function createActiveDisplayPicker(screen: Screen, isDeskDisplayId: (id: number) => boolean) {
  function displayOf(frame: Frame): Display {
    const { x, y } = centreOf(frame)
    return screen.displayNearest({ x: Math.round(x), y: Math.round(y) })
  }

  // Each element with a box casts one vote, for the display nearest to its centre. The sort is
  // stable, so in a tie the display that got its first vote earlier wins; without boxes the result
  // is undefined.
  function majority(elements: readonly { bbox?: Frame }[]): Display | undefined {
    const displays = elements.flatMap(({ bbox }) => (bbox ? [displayOf(bbox)] : []))
    return [...Map.groupBy(displays, ({ id }) => id).values()].sort((a, b) => b.length - a.length)[0]?.[0]
  }

  // Tries the window first, then the elements, then the pointer, and reports in source which one
  // decided.
  return function resolveActiveDisplay(
    window: Frame | null,
    elements: readonly { bbox?: Frame }[] = [],
  ): ActiveDisplayPick {
    // With at most one display besides the desk display there is nothing to choose, so the primary
    // one is returned.
    if (screen.displays().filter(({ id }) => !isDeskDisplayId(id)).length <= 1)
      return { display: screen.primaryDisplay(), source: 'primary' }
    // A window of a point or less in width or height has no meaningful place and is passed over,
    // as is one on the desk display.
    const ofWindow = window && window.w > 1 && window.h > 1 ? displayOf(window) : undefined
    if (ofWindow && !isDeskDisplayId(ofWindow.id)) return { display: ofWindow, source: 'frontwindow' }
    const voted = majority(elements)
    if (voted) return { display: voted, source: 'ax-majority' }
    return { display: screen.displayNearest(screen.pointer()), source: 'cursor' }
  }
}

/** Whether the frame's display has been removed or moved, which makes the frame's coordinates wrong. */
export function captureDisplayGone(
  frame: { displayBounds: Rectangle; displayId?: number } | null | undefined,
  displays: readonly Pick<Display, 'id' | 'bounds'>[],
): boolean {
  // With no frame or an empty display list there is nothing to compare, and that doesn't count as
  // gone.
  if (!frame || displays.length === 0) return false
  // A frame without a displayId matches any display with the same bounds; with one, both the id
  // and the bounds must agree.
  return !displays.some(
    ({ id, bounds }) => (frame.displayId ?? id) === id && sameRectangle(bounds, frame.displayBounds),
  )
}

/**
 * Two decimals absorb the rounding of pixel sizes, but also make near shapes equal: 1366x768 and
 * 1920x1080 both give 1.78.
 */
const aspectOf = ({ width, height }: Size) => (width / Math.max(1, height)).toFixed(2)

/** Finds the display's source: by id, else by being the only one, by aspect ratio, or by position. */
export function matchCaptureSource(
  sources: readonly ScreenSource[],
  display: Display,
  displays: readonly Display[],
): ScreenSource | null {
  const named = sources.find(({ displayId }) => displayId === display.id)
  if (named) return named
  const usable = sources.filter(({ image }) => image.length > 0)
  if (usable.length === 1 && displays.length <= 1) return usable[0]!

  const aspect = aspectOf(display.bounds)
  const alike = usable.filter(({ image }) => {
    const size = inspectImageDimensions(image)
    return size && aspectOf(size) === aspect
  })
  // The shape decides only if it is unique on both sides, since two displays of the same shape
  // could otherwise get each other's picture.
  if (alike.length === 1 && displays.filter(({ bounds }) => aspectOf(bounds) === aspect).length <= 1)
    return alike[0]!
  // Looks in the unfiltered sources, because leaving out empty ones would shift the positions. The
  // order is relied on only when there is one source for each display.
  const atPosition = sources[displays.findIndex(({ id }) => id === display.id)]
  return sources.length === displays.length && atPosition?.image.length ? atPosition : null
}

/** Where a window lies in the picture of a display: in image pixels, and mapped back to global points. */
export function windowCrop(
  window: Frame,
  display: Rectangle,
  image: Size,
): { px: Rectangle; dip: Rectangle } | null {
  const numbers = [
    window.x,
    window.y,
    window.w,
    window.h,
    display.x,
    display.y,
    display.width,
    display.height,
  ]
  if (!numbers.every(Number.isFinite)) return null

  // Clips one axis to the display and rounds outwards to whole pixels. A start of 101 and a length
  // of 199 on 400 points and 600 pixels give a scale of 1.5, first = floor(151.5) = 151 and count
  // = 450 - 151 = 299. Mapped back, that is 100.67 and 199.33 points, so dip describes the pixels
  // really cut and not the window asked for.
  function along(start: number, length: number, origin: number, extent: number, pixels: number) {
    const [from, to] = [Math.max(start - origin, 0), Math.min(start + length - origin, extent)]
    const scale = pixels / extent
    const first = Math.floor(from * scale)
    const count = Math.min(pixels, Math.ceil(to * scale)) - first
    // Written as a negation so that a NaN count, which an unusable image size would cause, also
    // ends in null.
    if (!(to - from >= 1 && count >= MIN_CROP_PX)) return null
    return { first, count, point: origin + first / scale, points: count / scale }
  }

  const x = along(window.x, window.w, display.x, display.width, image.width)
  const y = along(window.y, window.h, display.y, display.height, image.height)
  // Missing the display along one axis is enough for there to be no crop.
  if (!x || !y) return null
  return {
    px: { x: x.first, y: y.first, width: x.count, height: y.count },
    dip: { x: x.point, y: y.point, width: x.points, height: y.points },
  }
}
