import { type Frame, frameAround } from '../../../src/shared/desktop/frame.ts'
import type { HelperElement } from '../../../src/shared/desktop/helper/commands.ts'
import { MAX_AREAS } from '../../../src/shared/desktop/helper/eyes.ts'

/** One reading of the screen, for the helpers that watch it. */
export interface Glance {
  /** The process in front. */
  pid: number
  /** The display that has the front window. */
  display: Frame
  /** Of the front app's window and of the alerts. */
  rows: HelperElement[]
  /** The windows on screen, other than those of the excluded process. */
  windows: (Frame & { id: number; pid: number; alert: boolean })[]
}

/**
 * Where the screen differs between two readings. Comparing pictures instead would hide Jarn's windows many times a
 * second, so a change that only a canvas shows is not seen.
 */
export function changedAreas(before: Glance, after: Glance): Frame[] {
  const things = ({ rows, windows }: Glance) =>
    new Map<string, Frame>([...windows, ...rows].map((each) => [JSON.stringify(each), each]))
  const [old, now] = [things(before), things(after)]
  const changed = [...old, ...now].filter(([key]) => old.has(key) !== now.has(key)).map(([, frame]) => frame)
  return changed.length > MAX_AREAS ? [frameAround(changed)] : changed
}
