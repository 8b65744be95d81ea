import type { Display, Point } from '../../../../platform/screen.ts'
import { type Frame, frameOf, liesInside, pointInside } from '../../../../shared/desktop/frame.ts'
import { CREW_LIMITS } from '../../../../shared/tasks/concurrency.ts'
import { overlapArea } from '../../../desktop/windows/frame.ts'

const MIN_USER_WIDTH = 480
const MIN_TILE_HEIGHT = 200

export interface TilePlan {
  /** Where the user's window belongs. Absent when there is none. */
  userTarget?: Frame
  /** From top to bottom. */
  tiles: Frame[]
}

interface PlanInput {
  workArea: Frame
  userFrame?: Frame
  /** How many tiles are wanted. */
  count: number
}

/** Divides a display between the user's window on the left and a column of tiles on the right. */
export function planSplitScreen({ workArea, userFrame, count }: PlanInput): TilePlan {
  const none: TilePlan = { tiles: [], ...(userFrame && { userTarget: { ...userFrame } }) }
  const wanted = Math.min(count, CREW_LIMITS.tiles, Math.floor(workArea.h / MIN_TILE_HEIGHT))
  const share = count >= 3 ? 1 / 2 : 2 / 3
  const userWidth = Math.min(Math.round(workArea.w * share), workArea.w - CREW_LIMITS.minTileWidth)
  if (count < 1 || userWidth < MIN_USER_WIDTH) return none

  const top = (index: number) => workArea.y + Math.round((workArea.h * index) / wanted)
  const tiles = Array.from({ length: Math.max(0, wanted) }, (_, index) => ({
    x: workArea.x + userWidth,
    y: top(index),
    w: workArea.w - userWidth,
    h: top(index + 1) - top(index),
  }))
  if (!userFrame || tiles.length === 0) return { ...none, tiles }
  const userPart = { ...workArea, w: userWidth }
  return { tiles, userTarget: liesInside(userFrame, userPart) ? { ...userFrame } : userPart }
}

/** The display that holds most of the frame, else the one with the point, else the first. */
export function displayFor(
  displays: readonly Display[],
  frame: Frame | undefined,
  point: Point,
): Display | undefined {
  const shareOf = ({ bounds }: Display) => (frame ? overlapArea(frameOf(bounds), frame) : 0)
  const [most] = displays.toSorted((a, b) => shareOf(b) - shareOf(a))
  if (most && shareOf(most) > 0) return most
  return displays.find(({ bounds }) => pointInside(point, frameOf(bounds))) ?? displays[0]
}
