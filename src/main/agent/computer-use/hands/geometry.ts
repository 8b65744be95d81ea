/** Conversions between the model's pixels, the capture's pixels and desktop points. */
import { clamp } from '../../../../shared/util/clamp.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { isNumberList, type Point } from '../toolset/members.ts'

/** The size of the image that the model saw, and of the capture that it was made from. */
export interface FrameGeometry {
  modelW: number
  modelH: number
  capW: number
  capH: number
}

export interface ZoomRect {
  x1: number
  y1: number
  x2: number
  y2: number
}

export interface DisplayBounds {
  x: number
  y: number
  width: number
  height: number
}

/**
 * False without a geometry, with a size below 1, or when both images have the same size. Callers
 * then pass coordinates through unchanged, and nothing is divided by zero.
 */
function scales(geometry: FrameGeometry | undefined): geometry is FrameGeometry {
  if (!geometry) return false
  const { modelW, modelH, capW, capH } = geometry
  return Math.min(modelW, modelH, capW, capH) >= 1 && (modelW !== capW || modelH !== capH)
}

/**
 * The last pixel is `size - 1`. From 1024 to 2048 wide, x = 1023.9 gives 2047.8, which rounds to
 * 2048 and is held at 2047.
 */
const pixelWithin = (value: number, size: number) => clamp(Math.round(value), 0, size - 1)

const scalePoint = (x: number, y: number, { modelW, modelH, capW, capH }: FrameGeometry): Point => [
  pixelWithin((x * capW) / modelW, capW),
  pixelWithin((y * capH) / modelH, capH),
]

function scaleModelRectToCapture(rect: ZoomRect, geometry: FrameGeometry | undefined): ZoomRect {
  if (!scales(geometry)) return rect
  const { modelW, modelH, capW, capH } = geometry
  const [x1, y1] = scalePoint(rect.x1, rect.y1, geometry)
  // The far edges may equal the capture's full size, unlike a point. From 1024 to 2048, a right
  // edge of 1024 becomes 2048, where `scalePoint` would stop at 2047 and cut off a column.
  const x2 = clamp(Math.round((rect.x2 * capW) / modelW), 1, capW)
  return { x1, y1, x2, y2: clamp(Math.round((rect.y2 * capH) / modelH), 1, capH) }
}

function rectOf(corners: unknown): ZoomRect | null {
  if (!isNumberList(corners, 4)) return null
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = corners
  return { x1, y1, x2, y2 }
}

export function scaleModelInputToCapture(input: JsonObject, geometry: FrameGeometry | undefined): JsonObject {
  if (!scales(geometry)) return input
  // Scales the first two entries and keeps what follows them. A list that does not start with two
  // numbers is returned as it came.
  const scaleList = (list: unknown) =>
    Array.isArray(list) && isNumberList(list.slice(0, 2), 2)
      ? [...scalePoint(list[0], list[1], geometry), ...list.slice(2)]
      : list
  // A shallow copy, so the caller's input keeps the model's coordinates.
  const scaled = { ...input }
  for (const field of ['coordinate', 'start_coordinate'])
    if (field in input) scaled[field] = scaleList(input[field])
  if (Array.isArray(input.path)) scaled.path = input.path.map(scaleList)
  const region = rectOf(input.region)
  // This relies on the rectangle being built in the order x1, y1, x2, y2.
  if (region) scaled.region = Object.values(scaleModelRectToCapture(region, geometry))
  const point = [input.x, input.y]
  if (isNumberList(point, 2)) [scaled.x, scaled.y] = scaleList(point) as Point
  return scaled
}

export function scaleSequenceStepToCapture<Step extends JsonObject>(
  step: Step,
  geometry: FrameGeometry | undefined,
): Step {
  // A step may also carry its corners as separate fields, which the general scaling does not
  // touch. They are spread last so that the scaled corners replace the copied ones.
  const rect = rectOf([step.x1, step.y1, step.x2, step.y2])
  return {
    ...step,
    ...scaleModelInputToCapture(step, geometry),
    ...(rect && scaleModelRectToCapture(rect, geometry)),
  }
}

/** Whether a coordinate of the input lies outside the model's image. Scaling would move it onto the screen's edge. */
export function pointsOutsideFrame(input: JsonObject, geometry: FrameGeometry | undefined): boolean {
  return [input.coordinate, input.start_coordinate].some((point) => {
    if (!geometry || !Array.isArray(point)) return false
    const [x, y] = point
    return x < 0 || y < 0 || x >= geometry.modelW || y >= geometry.modelH
  })
}

export function normalizeZoomRect(step: JsonObject): ZoomRect | null {
  // A `region` wins over separate corners. Either may be given from any corner: 300, 200, 100, 50
  // becomes 100, 50, 300, 200.
  const rect = rectOf(step.region) ?? rectOf([step.x1, step.y1, step.x2, step.y2])
  if (!rect) return null
  const { x1, y1, x2, y2 } = rect
  return { x1: Math.min(x1, x2), y1: Math.min(y1, y2), x2: Math.max(x1, x2), y2: Math.max(y1, y2) }
}

/**
 * The sum is finite only if both x and y are, so one test covers the two.
 */
const hasArea = (bounds?: DisplayBounds): bounds is DisplayBounds =>
  !!bounds && Number.isFinite(bounds.x + bounds.y) && bounds.width > 0 && bounds.height > 0

export function displayBoundsOfCapture(capture: {
  displayBounds?: DisplayBounds
  displays?: readonly { bounds: DisplayBounds; active?: boolean }[]
}): DisplayBounds | null {
  return [capture.displayBounds, capture.displays?.find(({ active }) => active)?.bounds].find(hasArea) ?? null
}

/** Null when the point is not on the captured display. */
export function dipPointToCapture(
  [x, y]: Point,
  bounds: DisplayBounds | null,
  geometry: Pick<FrameGeometry, 'capW' | 'capH'> | undefined,
): Point | null {
  // Without bounds or a capture size there is nothing to convert with, so the point comes back
  // unchanged and not as null.
  if (!bounds || !geometry) return [x, y]
  // Fractions of the display. With bounds starting at x = 1000, 800 wide, and a capture of 1600, x
  // = 1200 gives 0.25 and so pixel 400. The negated test below also turns NaN into null.
  const [across, down] = [(x - bounds.x) / bounds.width, (y - bounds.y) / bounds.height]
  if (!(across >= 0 && across < 1 && down >= 0 && down < 1)) return null
  return [
    pixelWithin(across * geometry.capW, geometry.capW),
    pixelWithin(down * geometry.capH, geometry.capH),
  ]
}
