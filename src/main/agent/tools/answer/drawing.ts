import type { Frame, Point } from '../../../../shared/desktop/frame.ts'
import { type BeatVisual, parseBeats, type WireBeat } from '../../../../shared/overlay/beats.ts'

const isFraction = ({ x, y }: Point) => [x, y].every((share) => share >= -0.05 && share <= 1.05)

/** Returns null when the visual has no place in the window. */
function onScreen(visual: BeatVisual, window: Frame | null): BeatVisual | null {
  if (visual.kind !== 'shape' && visual.kind !== 'point') return visual
  const given = visual.kind === 'shape' ? visual.mark.points : [visual.at]
  if (!window || !given.every(isFraction)) return null
  const points = given.map(({ x, y }) => ({ x: window.x + x * window.w, y: window.y + y * window.h }))
  return visual.kind === 'shape'
    ? { ...visual, mark: { ...visual.mark, points } }
    : { ...visual, at: points[0]! }
}

/**
 * Reads an answer's drawing, whose points are fractions of the front window, into beats on the screen. A beat that
 * cannot be placed keeps only its line for that case. Returns none when nothing can be shown.
 */
export async function drawingOf(
  wire: unknown,
  frontWindow: () => Promise<Frame | null>,
): Promise<WireBeat[]> {
  const { beats } = parseBeats(wire)
  if (beats.length === 0) return []
  const window = await frontWindow().catch(() => null)
  const placed = beats.flatMap((beat) => {
    const visual = beat.visual && onScreen(beat.visual, window)
    if (visual || !beat.visual) return [{ ...beat, visual }]
    return beat.speechWithoutVisual ? [{ id: beat.id, speech: beat.speechWithoutVisual, visual: null }] : []
  })
  return placed.some(({ visual }) => visual) ? placed : []
}
