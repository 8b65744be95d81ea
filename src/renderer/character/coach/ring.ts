import type { Frame } from '../../../shared/desktop/frame.ts'
import { anchorOfElement, type HighlightAnchor } from '../../../shared/overlay/highlight/anchors.ts'
import type { HighlightQuery } from '../../../shared/overlay/highlight/find-by-text.ts'
import { highlightBounds } from '../../../shared/overlay/highlight/rects.ts'
import { namedControl } from './named-control.ts'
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

/** Rings the control of that name in the window as it is now, or else the name where it is written. */
export async function ringNamed(run: CoachRun, name: HighlightQuery): Promise<boolean> {
  const elements = (await run.jarn.axDigest().catch(() => null))?.elements ?? []
  const element = namedControl(name, elements)
  if (element && (await ringRect(run, highlightBounds(element)!, anchorOfElement(element)))) return true
  return ringRect(run, ANYWHERE, { text: name.text })
}
