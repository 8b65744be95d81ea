/*
 * Reads the monitors from Windows in pixels, lays them out in one plane of points, and converts
 * frames and points between the two. The layout has to come first, because the conversions need
 * both the pixel bounds and the corner in points. Each conversion picks one monitor, the nearest
 * to a point or to a frame's centre, and uses its scale for the whole frame, even if that reaches
 * onto another monitor.
 */
import type { Frame, Point } from '../../../shared/desktop/frame.ts'
import type { WindowsApi } from '../system/api.ts'
import { type Rect, readRect } from '../system/places.ts'

const PIXELS_PER_INCH = 96
const MONITOR_INFO_SIZE = 40
const BOUNDS_AT = 4
const FLAGS_AT = 36
const IS_PRIMARY = 1

export interface Monitor {
  bounds: Rect
  scale: number
  primary: boolean
}

/** A monitor, and its top left corner in points. */
export type PlacedMonitor = Monitor & Point

export function readMonitors(api: WindowsApi): Monitor[] {
  const monitors: Monitor[] = []
  api.EnumDisplayMonitors(
    0,
    null,
    (monitor) => {
      const info = Buffer.alloc(MONITOR_INFO_SIZE)
      // Windows reads the structure's size from its first field, so it has to be there before the
      // call.
      info.writeUInt32LE(MONITOR_INFO_SIZE)
      if (api.GetMonitorInfoW(monitor, info)) {
        const dpi: [number | null] = [null]
        api.GetDpiForMonitor(monitor, 0, dpi, [null])
        // 144 dots per inch give a scale of 1.5. If no value comes back, the scale is 1.
        const scale = (dpi[0] ?? PIXELS_PER_INCH) / PIXELS_PER_INCH
        monitors.push({
          bounds: readRect(info, BOUNDS_AT),
          scale,
          primary: (info.readUInt32LE(FLAGS_AT) & IS_PRIMARY) !== 0,
        })
      }
      // Anything but 0 continues the enumeration, also after a monitor that couldn't be read.
      return 1
    },
    0,
  )
  return monitors
}

/** Where a side of a monitor begins, relative to its neighbour's, in points. */
function offsetBeside(
  placed: [start: number, end: number],
  next: [start: number, end: number],
  scales: Point,
) {
  const [start, end] = next.map((edge) => edge - placed[0]) as [number, number]
  const length = placed[1] - placed[0]
  // A start that is aligned, or that lies further along without the ends being aligned, is
  // measured in the placed monitor's scale. Otherwise the end is fixed and the length is taken
  // off: from -360 to 1080 beside a side of 1080, with scales 1 and 2, the start is 1080 / 1 -
  // 1440 / 2 = 360.
  if (start === 0 || (start > 0 && end !== length)) return start / scales.x
  return end / scales.x - (end - start) / scales.y
}

/** Places a monitor beside one that it touches. */
function placeBeside(placed: PlacedMonitor, next: Monitor): PlacedMonitor | undefined {
  const [a, b] = [placed.bounds, next.bounds]
  const scales = { x: placed.scale, y: next.scale }
  const down = offsetBeside([a.top, a.bottom], [b.top, b.bottom], scales)
  const across = offsetBeside([a.left, a.right], [b.left, b.right], scales)
  // The comparisons are strict, so monitors that meet only at a corner don't count as touching.
  const overlapsDown = b.top < a.bottom && b.bottom > a.top
  const overlapsAcross = b.left < a.right && b.right > a.left
  if (overlapsDown && b.left === a.right)
    return { ...next, x: placed.x + (a.right - a.left) / placed.scale, y: placed.y + down }
  if (overlapsDown && b.right === a.left)
    return { ...next, x: placed.x - (b.right - b.left) / next.scale, y: placed.y + down }
  if (overlapsAcross && b.top === a.bottom)
    return { ...next, x: placed.x + across, y: placed.y + (a.bottom - a.top) / placed.scale }
  if (overlapsAcross && b.bottom === a.top)
    return { ...next, x: placed.x + across, y: placed.y - (b.bottom - b.top) / next.scale }
  return undefined
}

/** Places the monitors in points as Electron does, outwards from the primary one. */
export function placeMonitors(monitors: readonly Monitor[]): PlacedMonitor[] {
  const first = monitors.find(({ primary }) => primary) ?? monitors[0]
  if (!first) return []
  const placed: PlacedMonitor[] = [{ ...first, x: 0, y: 0 }]
  const left = new Set(monitors.filter((each) => each !== first))
  // The list grows while it is walked, so each monitor placed here later serves as a neighbour
  // itself. That reaches monitors which touch the first one only through others.
  for (const neighbour of placed)
    for (const monitor of left) {
      const found = placeBeside(neighbour, monitor)
      if (found && left.delete(monitor)) placed.push(found)
    }
  // What touches no placed monitor still gets a place, from its own corner and scale alone.
  for (const monitor of left) {
    const { bounds, scale } = monitor
    placed.push({ ...monitor, x: bounds.left / scale, y: bounds.top / scale })
  }
  return placed
}

/**
 * It is 0 inside. The right and bottom edges lie outside, hence the 1: x = 1920 is 1 away from a
 * monitor that ends there, and 0 from one that begins there.
 */
const distance = (at: Point, { left, top, right, bottom }: Rect) =>
  Math.hypot(Math.max(left - at.x, 0, at.x - right + 1), Math.max(top - at.y, 0, at.y - bottom + 1))

/**
 * Sorts a copy, so the caller's order stays. At equal distances the earlier monitor wins, and
 * without monitors the result is undefined.
 */
const nearest = <M extends Monitor>(monitors: readonly M[], at: Point, boundsOf: (monitor: M) => Rect) =>
  monitors.toSorted((one, other) => distance(at, boundsOf(one)) - distance(at, boundsOf(other)))[0]

const inPoints = ({ bounds, scale, x, y }: PlacedMonitor): Rect => ({
  left: x,
  top: y,
  right: x + (bounds.right - bounds.left) / scale,
  bottom: y + (bounds.bottom - bounds.top) / scale,
})

/** Converts a rectangle in pixels. It belongs to the monitor that holds its centre. */
export function frameInPoints(monitors: readonly PlacedMonitor[], rect: Rect): Frame {
  const [w, h] = [rect.right - rect.left, rect.bottom - rect.top]
  const centre = { x: rect.left + w / 2, y: rect.top + h / 2 }
  const monitor = nearest(monitors, centre, ({ bounds }) => bounds)
  if (!monitor) return { x: rect.left, y: rect.top, w, h }
  const { bounds, scale, x, y } = monitor
  return {
    x: x + (rect.left - bounds.left) / scale,
    y: y + (rect.top - bounds.top) / scale,
    w: w / scale,
    h: h / scale,
  }
}

/** Converts a point, and gives the scale of the monitor that holds it. */
export function pointInPixels(monitors: readonly PlacedMonitor[], at: Point): Point & { scale: number } {
  const monitor = nearest(monitors, at, inPoints)
  if (!monitor) return { x: Math.round(at.x), y: Math.round(at.y), scale: 1 }
  const { bounds, scale, x, y } = monitor
  return {
    x: Math.round(bounds.left + (at.x - x) * scale),
    y: Math.round(bounds.top + (at.y - y) * scale),
    scale,
  }
}

export function frameInPixels(monitors: readonly PlacedMonitor[], { x, y, w, h }: Frame): Rect {
  // Going by the centre picks the monitor in the same way as frameInPoints does, also for a frame
  // across two monitors. The corner alone could lie on the other one, with another scale.
  const centre = pointInPixels(monitors, { x: x + w / 2, y: y + h / 2 })
  const [width, height] = [w * centre.scale, h * centre.scale]
  const left = Math.round(centre.x - width / 2)
  const top = Math.round(centre.y - height / 2)
  return { left, top, right: left + Math.round(width), bottom: top + Math.round(height) }
}
