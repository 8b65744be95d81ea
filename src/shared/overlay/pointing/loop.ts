import type { Point } from '../../desktop/frame.ts'
import { dist, segmentsCross, turn } from './path.ts'
import { POINTING } from './thresholds.ts'

const MIN_POINTS = 6
/** A path closes when its ends are this near, in points or as a share of its length. */
const CLOSING_GAP = { points: 8, share: 0.12 }
/** In each direction, the ends must be nearer than this share of the loop's size. Half of a flat loop is not closed. */
const CLOSING_GAP_OF_SIZE = 0.5
/** Loops that differ by less count as equally round. */
const ROUNDNESS_MARGIN = 0.05
/** The points before a loop belong to it while they are within this share of its size around it. */
const LEAD_IN_SHARE = 0.25

/** The part of a path from `start` to `end`, with its measures. */
interface Piece {
  start: number
  end: number
  length: number
  /** Signed by the direction of drawing. */
  area: number
  left: number
  right: number
  top: number
  bottom: number
}

/** Adds the point before the piece. Updating the measures keeps the search over all pieces quadratic. */
function extended(piece: Piece, path: readonly Point[]): Piece {
  const [point, next] = [path[piece.start - 1]!, path[piece.start]!]
  return {
    start: piece.start - 1,
    end: piece.end,
    length: piece.length + dist(point, next),
    area: piece.area + turn(path[piece.end]!, point, next) / 2,
    left: Math.min(piece.left, point.x),
    right: Math.max(piece.right, point.x),
    top: Math.min(piece.top, point.y),
    bottom: Math.max(piece.bottom, point.y),
  }
}

function isRoundLoop({ start, end, length, area, left, right, top, bottom }: Piece): boolean {
  const [width, height] = [right - left, bottom - top]
  return (
    end - start + 1 >= MIN_POINTS &&
    Math.min(width, height) >= POINTING.loopMinBox &&
    length >= POINTING.loopMinPath &&
    Math.abs(area) >= POINTING.loopMinFill * width * height
  )
}

function isClosed({ length, left, right, top, bottom }: Piece, first: Point, last: Point): boolean {
  const gap = dist(first, last)
  if (gap <= CLOSING_GAP.points) return true
  return (
    gap <= CLOSING_GAP.share * length &&
    Math.abs(last.x - first.x) <= CLOSING_GAP_OF_SIZE * (right - left) &&
    Math.abs(last.y - first.y) <= CLOSING_GAP_OF_SIZE * (bottom - top)
  )
}

/** The round loop that ends at this point and starts earliest. */
function loopEndingAt(path: readonly Point[], end: number): Piece | undefined {
  const last = path[end]!
  const { x, y } = last
  let piece: Piece = { start: end, end, length: 0, area: 0, left: x, right: x, top: y, bottom: y }
  let found: Piece | undefined
  while (piece.start > 0) {
    const shorter = piece
    piece = extended(shorter, path)
    const first = path[piece.start]!
    const crosses = segmentsCross(first, path[shorter.start]!, path[end - 1]!, last)
    const closes = end - piece.start >= MIN_POINTS && isClosed(piece, first, last)
    const candidate = crosses ? shorter : piece
    if ((crosses || closes) && isRoundLoop(candidate)) found = candidate
  }
  return found
}

/** The last loop of a thinned path, with its lead-in. Of overlapping loops it takes the roundest. */
export function latestLoop<P extends Point>(path: readonly P[]): P[] | undefined {
  const loops = path.flatMap((_, end) => loopEndingAt(path, end) ?? [])
  const latest = loops.at(-1)
  if (!latest) return undefined
  const roundness = ({ start, end, length, area }: Piece) =>
    (4 * Math.PI * Math.abs(area)) / (length + dist(path[start]!, path[end]!)) ** 2
  const { start, end, left, right, top, bottom } = loops
    .filter((loop) => loop.end >= latest.start)
    .reduce((chosen, later) => (roundness(later) >= roundness(chosen) - ROUNDNESS_MARGIN ? later : chosen))

  const [padX, padY] = [(right - left) * LEAD_IN_SHARE, (bottom - top) * LEAD_IN_SHARE]
  const isOutside = ({ x, y }: Point) =>
    x < left - padX || x > right + padX || y < top - padY || y > bottom + padY
  return path.slice(path.slice(0, start).findLastIndex(isOutside) + 1, end + 1)
}
