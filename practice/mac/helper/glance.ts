import type { PerceptionRow } from '../../../src/main/desktop/perception/elements/projection.ts'
import type { DirtyRect } from '../../../src/main/desktop/perception/geometry.ts'
import type { EyesEvent } from '../../../src/main/desktop/perception/live/protocol.ts'
import type { Rectangle } from '../../../src/platform/screen.ts'
import type { Frame } from '../../../src/shared/desktop/frame.ts'

const MAX_AREAS = 16

/** One reading of the screen, for the helpers that watch it. */
export interface Glance {
  front: Omit<EyesEvent & { kind: 'front' }, 'kind'> & { bounds: Rectangle }
  /** Of the front app's windows and of the alerts. */
  rows: PerceptionRow[]
  focus?: Frame
  /** The windows on screen, other than those of the excluded process. */
  windows: (Frame & { id: number; pid: number; alert: boolean })[]
}

function around(frames: Frame[]): Frame {
  const [x, y] = [Math.min(...frames.map((each) => each.x)), Math.min(...frames.map((each) => each.y))]
  const w = Math.max(...frames.map((each) => each.x + each.w)) - x
  return { x, y, w, h: Math.max(...frames.map((each) => each.y + each.h)) - y }
}

/**
 * Where the screen differs between two readings. Comparing pictures instead would hide Jarn's windows many times a
 * second, so a change that only a canvas shows is not seen.
 */
export function changedAreas(before: Glance, after: Glance): DirtyRect[] {
  const things = ({ rows, windows }: Glance) =>
    new Map<string, Frame>([...windows, ...rows].map((each) => [JSON.stringify({ ...each, index: 0 }), each]))
  const [old, now] = [things(before), things(after)]
  const changed = [...old, ...now].filter(([key]) => old.has(key) !== now.has(key)).map(([, frame]) => frame)
  return (changed.length > MAX_AREAS ? [around(changed)] : changed).map(({ x, y, w, h }) => [x, y, w, h])
}
