/*
 * Draws an annotation scene as one SVG: strokes that grow with their progress, labels for finished
 * marks, and a dot for the guide's tip. `AnnotationLayer` paints the marks first and the labels
 * after them, because SVG paints in document order and no stroke should cover a label. `Mark` and
 * `Label` both take their points from `sampleMark`, so that a label is placed by the line that is
 * really drawn.
 */
import type { Point } from '../../shared/desktop/frame.ts'
import {
  arrowHead,
  guideTipFor,
  polylinePath,
  sampleMark,
  strokeDashOffset,
} from '../../shared/overlay/scene/geometry.ts'
import type { AnnotationScene, SceneMark } from '../../shared/overlay/scene/types.ts'
import { clamp } from '../../shared/util/clamp.ts'
import { useGlide } from './motion/use-glide.ts'

const DEFAULT_INK = '#3FAAF6'
const FILL_OPACITY = 0.16
const STROKE_WIDTH = 4
const LABEL_HALF_LETTER = 4.5
/** Chinese, Japanese and Korean letters are wider. */
const WIDE_LETTER = /[\u1100-\u11ff\u2e80-\ud7ff\uf900-\uffdc]/g

/** Above the mark, but for an arrow at its tail, on the side that the shaft leaves free. */
function labelAnchor({ kind, label }: SceneMark, line: readonly Point[]): Point {
  const part = kind === 'arrow' ? line.slice(0, 1) : line
  const [xs, ys] = [part.map(({ x }) => x), part.map(({ y }) => y)]
  // A wide letter counts as one and a half. Ten Latin letters give a margin of 16 + 10 * 4.5 = 61
  // pixels, ten wide ones 16 + 15 * 4.5 = 83.5.
  const letters = label.length + (label.match(WIDE_LETTER)?.length ?? 0) / 2
  const margin = 16 + letters * LABEL_HALF_LETTER
  const top = Math.min(...ys)
  // Screen y grows downwards, so a tail with a larger y than the head has its shaft above it, and
  // the label goes below.
  const isBelow = top < 60 || (kind === 'arrow' && top > line.at(-1)!.y)
  return {
    x: clamp((Math.min(...xs) + Math.max(...xs)) / 2, margin, innerWidth - margin),
    y: isBelow ? Math.min(Math.max(...ys) + 20, innerHeight - 16) : top - 18,
  }
}

function Mark({ mark }: { mark: SceneMark }) {
  const { id, kind, progress, filled } = mark
  const ink = mark.ink || DEFAULT_INK
  const line = sampleMark(kind, mark.points)
  const isComplete = progress >= 1
  // The head waits for the full stroke, or it would stand at the end before the line gets there.
  const head = isComplete && kind === 'arrow' && arrowHead(line)
  const stroke = {
    fill: 'none',
    stroke: ink,
    strokeWidth: STROKE_WIDTH,
    strokeLinecap: 'round',
    strokeLinejoin: 'round',
  } as const
  // A `pathLength` of 1 makes the dash as long as the whole stroke, so the offset depends on the
  // progress alone and not on the length in pixels.
  return (
    <g data-mark={id} data-progress={progress}>
      {isComplete && filled && (kind === 'polygon' || kind === 'circle') && (
        <path d={`${polylinePath(line)} Z`} fill={ink} fillOpacity={FILL_OPACITY} />
      )}
      <path
        className="jarn-scene-stroke"
        d={polylinePath(line)}
        pathLength={1}
        strokeDasharray="1 1"
        strokeDashoffset={strokeDashOffset(progress)}
        {...stroke}
      />
      {head && <path d={polylinePath(head)} {...stroke} />}
    </g>
  )
}

function Label({ mark }: { mark: SceneMark }) {
  if (mark.progress < 1 || !mark.label) return null
  const anchor = labelAnchor(mark, sampleMark(mark.kind, mark.points))
  // The size of the text is not known here, so the box is a single pixel and the label overflows
  // it.
  return (
    <foreignObject width={1} height={1} overflow="visible" {...anchor}>
      <span className="jarn-scene-label" style={{ borderColor: mark.ink || DEFAULT_INK }}>
        {mark.label}
      </span>
    </foreignObject>
  )
}

function GuideTip({ tip, isParked, ink }: { tip: Point; isParked: boolean; ink: string }) {
  // A parked tip glides to its place. A tip that rides on a mark gets null and jumps to each new
  // point, as a glide would trail behind the stroke.
  const { x, y } = useGlide(tip, isParked ? { seed: `tip|${tip.x},${tip.y}` } : null)
  return <circle className="jarn-scene-tip" cx={x} cy={y} r={6} fill={ink} />
}

export function AnnotationLayer({ scene }: { scene: AnnotationScene }) {
  const { marks, guide } = scene
  if (marks.length === 0 && !guide) return null
  const tip = guideTipFor(scene)
  const ridden = marks.find(({ id }) => guide && 'markId' in guide && id === guide.markId)
  return (
    <svg className="jarn-scene" aria-hidden="true">
      {marks.map((mark) => (
        <Mark key={mark.id} mark={mark} />
      ))}
      {marks.map((mark) => (
        <Label key={mark.id} mark={mark} />
      ))}
      {tip && <GuideTip tip={tip} isParked={!ridden} ink={ridden?.ink || DEFAULT_INK} />}
    </svg>
  )
}
