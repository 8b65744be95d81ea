import { distance, type Point } from '../../../shared/desktop/frame.ts'
import { clamp } from '../../../shared/util/clamp.ts'

/** Returns where a value lies in a rising list, as an index with a fraction. */
export function positionIn(length: number, valueAt: (index: number) => number, value: number): number {
  let [low, high] = [0, length - 1]
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (valueAt(middle) < value) low = middle
    else high = middle
  }
  return low + clamp((value - valueAt(low)) / (valueAt(high) - valueAt(low) || 1), 0, high - low)
}

/** A curve that is addressed by the share of its length. */
export class MotionPath {
  readonly length: number
  readonly #curve: (u: number) => Point
  readonly #lengths = [0]

  constructor(curve: (u: number) => Point, samples: number) {
    this.#curve = curve
    for (let i = 1; i <= samples; i++)
      this.#lengths.push(this.#lengths[i - 1]! + distance(curve((i - 1) / samples), curve(i / samples)))
    this.length = this.#lengths[samples]!
  }

  /** Beyond either end the path goes on in a straight line, so that a move can overshoot. */
  atFraction(fraction: number): Point {
    const within = clamp(fraction, 0, 1)
    if (this.length < 1e-9) return this.#curve(within)
    if (fraction === within) {
      const lengths = this.#lengths
      return this.#curve(
        positionIn(lengths.length, (i) => lengths[i]!, fraction * this.length) / (lengths.length - 1),
      )
    }
    const [end, inner] = [this.#curve(within), this.#curve(within === 0 ? 0.001 : 0.999)]
    const scale = (Math.abs(fraction - within) * this.length) / (distance(inner, end) || 1)
    return { x: end.x + (end.x - inner.x) * scale, y: end.y + (end.y - inner.y) * scale }
  }
}

export const straightPath = (a: Point, b: Point) =>
  new MotionPath((u) => ({ x: a.x + (b.x - a.x) * u, y: a.y + (b.y - a.y) * u }), 8)

interface PathShape {
  /** The sideways bow as a share of the distance. Its sign picks the side. */
  arcSize: number
  /** From -1 to 1: where along the path the bow is fuller. */
  arcFlow?: number
  startHandle?: number
  endHandle?: number
}

/** A cubic Bezier curve from `a` to `b`. */
export function cuaPath(
  a: Point,
  b: Point,
  { arcSize, arcFlow = 0, startHandle = 0.3, endHandle = 0.3 }: PathShape,
): MotionPath {
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  const flow = (arcFlow + 1) / 2
  const handle = (along: number, bow: number) => ({
    x: a.x + dx * along - dy * arcSize * bow,
    y: a.y + dy * along + dx * arcSize * bow,
  })
  const [first, second] = [handle(startHandle, 1 - 0.5 * flow), handle(1 - endHandle, 1 - 0.5 * (1 - flow))]
  const at = (axis: 'x' | 'y', u: number) =>
    (1 - u) ** 3 * a[axis] +
    3 * (1 - u) ** 2 * u * first[axis] +
    3 * (1 - u) * u ** 2 * second[axis] +
    u ** 3 * b[axis]
  return new MotionPath((u) => ({ x: at('x', u), y: at('y', u) }), 256)
}
