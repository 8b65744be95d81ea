import type { Frame } from '../../../shared/desktop/frame.ts'
import type { HighlightAnchor } from '../../../shared/overlay/highlight/anchors.ts'
import type { CoachRun } from './run.ts'

/** The op requires a rectangle even when it finds the target by its text. */
const ANYWHERE: Frame = { x: 0, y: 0, w: 1, h: 1 }

/** Resolves to whether the ring is up. A stale run draws nothing. */
export async function ringRect(
  run: CoachRun,
  rect: Frame,
  anchor?: Partial<HighlightAnchor>,
): Promise<boolean> {
  return !run.stale() && (await run.jarn.overlayRing(rect, anchor).catch(() => null))?.ok === true
}

export const ringText = (run: CoachRun, text: string): Promise<boolean> => ringRect(run, ANYWHERE, { text })
