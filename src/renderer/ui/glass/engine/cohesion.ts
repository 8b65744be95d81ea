import { ramp } from '../../motion/ramp.ts'
import type { Glow, LensModel, Optics, Shape } from './lens.ts'

/** How many others a piece of glass can flow into at once. */
export const MOST_NEIGHBOURS = 3

/** Two pieces flow into each other from this distance on, as a share of the lower one's height. */
const SOFTNESS = 0.28

/** A piece of glass that may flow into others, with the light that is in it. */
export interface Piece {
  host: HTMLElement
  lens: LensModel
  glow: Glow | undefined
}

/** Glass that flows into another piece, in the coordinates of that piece's lens. */
export interface Neighbour {
  host: HTMLElement
  shape: Shape
  /** Over which distance the two flow into each other. */
  melt: number
  optics: Pick<Optics, 'tint' | 'cover'>
  glow: Glow | undefined
  /** Its host is painted above the other. */
  isAbove: boolean
}

/** A piece as it stands in the window. Its host may be swollen or pulled. */
function placed(piece: Piece) {
  const { host, lens } = piece
  const { left, top, width, height } = host.getBoundingClientRect()
  const [scaleX, scaleY] = [width / host.offsetWidth, height / host.offsetHeight]
  return {
    piece,
    scaleX,
    scaleY,
    x: left + width / 2,
    y: top + height / 2,
    hx: lens.body.hx * scaleX,
    hy: lens.body.hy * scaleY,
  }
}

type Placed = ReturnType<typeof placed>

function neighbour(own: Placed, other: Placed): { gap: number; neighbour: Neighbour } | undefined {
  const [a, b] = [own.piece, other.piece]
  const softness = SOFTNESS * 2 * Math.min(a.lens.body.hy, b.lens.body.hy)
  const gap = Math.max(
    Math.abs(other.x - own.x) - own.hx - other.hx,
    Math.abs(other.y - own.y) - own.hy - other.hy,
  )
  const melt = softness * (1 - ramp(0.5, 1, gap / softness))
  // Farther apart, neither changes its shape.
  if (melt <= gap || a.host.contains(b.host) || b.host.contains(a.host)) return
  const { body, optics } = b.lens
  const x = a.lens.body.x + (other.x - own.x) / own.scaleX
  const y = a.lens.body.y + (other.y - own.y) / own.scaleY
  // Light crosses over only where the two are very near.
  const share = 1 - ramp(softness / 4, softness / 2, gap)
  return {
    gap,
    neighbour: {
      host: b.host,
      shape: { x, y, hx: other.hx / own.scaleX, hy: other.hy / own.scaleY, radius: body.radius },
      melt,
      optics,
      glow: b.glow && {
        x: x + b.glow.x - body.x,
        y: y + b.glow.y - body.y,
        radius: b.glow.radius,
        amount: b.glow.amount * share,
      },
      isAbove: Boolean(a.host.compareDocumentPosition(b.host) & Node.DOCUMENT_POSITION_FOLLOWING),
    },
  }
}

/** Finds for each piece the nearest ones that it flows into, like drops that come near each other. */
export function findNeighbours(pieces: readonly Piece[]): Neighbour[][] {
  const all = pieces.map(placed)
  return all.map((own) =>
    all
      .flatMap((other) => (other === own ? [] : (neighbour(own, other) ?? [])))
      .toSorted((a, b) => a.gap - b.gap)
      .slice(0, MOST_NEIGHBOURS)
      .map((near) => near.neighbour),
  )
}
