/*
 * Draws one object of a sketch: its picture, its label, an optional note and, when it is hot, a
 * ring around it. The kind selects both the picture and the fill colour, and an unknown kind
 * becomes a plain box in the compute colour. The geometry goes into one Canvas, which the picture
 * and the ring share.
 */
import { OBJECT_KINDS, objectKindOf } from '../../../shared/answers/show/object-kinds.ts'
import { labelLines } from './label-lines.ts'
import { Appearing, Label, Paths } from './marks.tsx'
import { type Box, type Canvas, PICTURES } from './pictures.ts'
import { HOT, INK, type Point, pen, seedOf } from './strokes.ts'

const RING_DELAY_MS = 350
const RING_POINTS = 24

const FILL = {
  compute: 'var(--show-1)',
  network: 'var(--show-1)',
  storage: 'var(--show-2)',
  data: 'var(--show-2)',
  security: 'var(--show-3)',
  people: 'var(--show-4)',
}

/** A rounded box, because an ellipse of this size would cut off the corners of most pictures. */
function ringAround({ c, m, w, h }: Canvas): Point[] {
  // The cube root pushes the diagonals out towards the corners: at 45 degrees 0.71 becomes 0.89.
  const bulge = (part: number) => Math.sign(part) * Math.abs(part) ** (1 / 3)
  // The two extra points repeat the first two, so the stroke runs over its own start and closes
  // the ring.
  return Array.from({ length: RING_POINTS + 2 }, (_, index) => {
    const angle = (index / RING_POINTS) * 2 * Math.PI
    return [c + (w / 2 + 6) * bulge(Math.cos(angle)), m - 3 + (h / 2 + 6) * bulge(Math.sin(angle))]
  })
}

interface ObjectArtProps extends Box {
  kind: string
  label: string
  hot?: boolean
  note?: string
  delayMs: number
}

export function ObjectArt({ kind, label, x, y, w, h, hot = false, note = '', delayMs }: ObjectArtProps) {
  const known = objectKindOf(kind)
  const fill = FILL[known ? OBJECT_KINDS[known].family : 'compute']
  // Made from kind and label alone, so moving an object does not change its seed.
  const seed = seedOf(`${kind}|${label}`)
  const outline = { seed, roughness: 1.15, bowing: 1.2, stroke: INK, strokeWidth: 1.6 }
  const filled = {
    ...outline,
    fill,
    fillStyle: 'hachure',
    fillWeight: 1.1,
    hachureGap: 5.5,
    hachureAngle: -41,
  }
  const c = x + w / 2
  const canvas: Canvas = { x, y, w, h, c, m: y + h / 2, outline, filled }
  const shapes = known ? PICTURES[known](canvas) : [pen.rectangle(x, y, w, h, filled)]
  const ringStyle = { seed: seed + 7, roughness: 1, stroke: HOT, strokeWidth: 2.2 }
  // A second label line lies 16.5 lower, at about 34.5 below the box, so the note then moves from
  // 34 to 50.
  return (
    <Appearing delayMs={delayMs}>
      <Paths drawables={shapes} fill={fill} hot={hot} />
      {hot && (
        <Appearing delayMs={delayMs + RING_DELAY_MS}>
          <Paths drawables={[pen.curve(ringAround(canvas), ringStyle)]} hot />
        </Appearing>
      )}
      <Label at={[c, y + h + 18]} text={label} tone={hot && 'hot'} />
      <Label at={[c, y + h + (labelLines(label).length > 1 ? 50 : 34)]} text={note} size={12} tone="note" />
    </Appearing>
  )
}
