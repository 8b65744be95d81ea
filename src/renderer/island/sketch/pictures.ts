// The drawing of each kind of object, in a box of about 70 by 56.
import type { ObjectKind } from '../../../shared/answers/show/object-kinds.ts'
import { type Drawable, INK, type Options, type Point, pen } from './strokes.ts'

/**
 * x and y are the top left corner; y grows downwards.
 */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

export interface Canvas extends Box {
  /** The box's centre, across and down. */
  c: number
  m: number
  /**
   * For strokes without a fill. filled adds hachure in the colour of the object's family to the
   * same stroke.
   */
  outline: Options
  filled: Options
}

const { PI } = Math

/** Pairs a flat list of coordinates. */
const points = (...flat: number[]): Point[] => flat.flatMap((x, at) => (at % 2 ? [] : [[x, flat[at + 1]!]]))
/**
 * Stays open, while polygon joins its last point to its first.
 */
const polyline = (style: Options, ...flat: number[]) => pen.linearPath(points(...flat), style)
const polygon = (style: Options, ...flat: number[]) => pen.polygon(points(...flat), style)
/**
 * Solid ink whatever style comes in; 4 is the diameter, as pen.circle expects.
 */
const dot = (style: Options, x: number, y: number) =>
  pen.circle(x, y, 4, { ...style, fill: INK, fillStyle: 'solid' })
/**
 * The angle is in radians. Because y grows downwards, 0 points right and PI / 2 points down.
 */
const around = (c: number, m: number, radius: number, angle: number): Point => [
  c + radius * Math.cos(angle),
  m + radius * Math.sin(angle),
]
/**
 * Evenly spaced angles from 0, without the full turn, which would repeat the first: turns(6) ends
 * at 300 degrees.
 */
const turns = (count: number) => Array.from({ length: count }, (_, index) => (2 * PI * index) / count)

/**
 * The Record type demands a picture for each ObjectKind. Drawables paint in array order, so later
 * ones lie on top. Many offsets are fixed numbers that suit a box of about 70 by 56, so a much
 * smaller box would distort the pictures.
 */
export const PICTURES: Record<ObjectKind, (canvas: Canvas) => Drawable[]> = {
  database({ x, y, w, h, c, outline, filled }) {
    // The full height of the lid's ellipse, about 14.6 for a height of 56. Half of it is kept free
    // at the top and bottom for the curves.
    const e = 0.26 * h
    // Runs down the left side, along the lower half of an ellipse and up the right side. The top
    // stays open, and the lid drawn after it closes the shape.
    const body = `M${x} ${y + e / 2} V${y + h - e / 2} A${w / 2} ${e / 2} 0 0 0 ${x + w} ${y + h - e / 2} V${y + e / 2}`
    // Angles from 0 to PI give the lower half of an ellipse, the front edge of a cylinder.
    const bands = [0.42, 0.66].map((at) => pen.arc(c, y + at * h, w, e, 0, PI, false, outline))
    return [pen.path(body, filled), pen.ellipse(c, y + e / 2, w, e, outline), ...bands]
  },

  server: ({ x, y, w, h, outline, filled }) =>
    [0, 1, 2].flatMap((slab) => {
      // A third of the height each, less 3 for the gap: at 56 a slab is about 15.7 high.
      const [top, height] = [y + (slab * h) / 3 + 1, h / 3 - 3]
      const middle = top + height / 2
      return [
        pen.rectangle(x, top, w, height, slab === 0 ? filled : outline),
        dot(outline, x + w - 10, middle),
        pen.line(x + 8, middle, x + w / 2, middle, outline),
      ]
    }),

  // The arc from PI to 2 PI is an upper half. Its centre lies at 0.42 of the height, where the
  // body starts, so the two ends of the shackle meet the body.
  lock: ({ y, h, c, outline, filled }) => [
    pen.arc(c, y + 0.42 * h, 0.62 * 0.8 * h, 0.7 * h, PI, 2 * PI, false, outline),
    pen.rectangle(c - 0.4 * h, y + 0.42 * h, 0.8 * h, 0.58 * h, filled),
    pen.circle(c, y + 0.66 * h, 7, outline),
    pen.line(c, y + 0.7 * h, c, y + 0.84 * h, outline),
  ],

  shield({ y, h, c, outline, filled }) {
    // Maps shield units to coordinates: across runs from -1 to 1 over the width, down from 0 to 1
    // over the height. At a height of 56, at(1, 0.16) is about 25.8 right of the centre and 9
    // below the top.
    const at = (across: number, down: number) => `${c + across * 0.46 * h} ${y + down * h}`
    // From the top to the tip along the right side. The left side runs back through the same
    // points with across negated, so a change here needs its mirror below.
    const right = `L${at(1, 0.16)} C${at(1, 0.62)} ${at(0.5, 0.86)} ${at(0, 1)}`
    return [
      pen.path(`M${at(0, 0)} ${right} C${at(-0.5, 0.86)} ${at(-1, 0.62)} ${at(-1, 0.16)} Z`, filled),
      polyline(outline, c - 10, y + 0.5 * h, c - 2, y + 0.62 * h, c + 12, y + 0.36 * h),
    ]
  },

  // Boxes at a width of 70 start every 17.5 and are 14.5 wide. The filled one is the last, on the
  // side of the arrow's head.
  queue: ({ x, y, w, h, outline, filled }) => [
    ...[0, 1, 2, 3].map((box) =>
      pen.rectangle(x + (box * w) / 4, y + h / 4, w / 4 - 3, h / 2, box === 3 ? filled : outline),
    ),
    pen.line(x, y + 0.95 * h, x + w, y + 0.95 * h, outline),
    polyline(outline, x + w - 8, y + 0.88 * h, x + w, y + 0.95 * h, x + w - 8, y + 1.02 * h),
  ],

  // Each box takes 0.34 of the width, so the right child starts at 0.66 to end flush with the
  // edge. The lines run from the parent's bottom centre to each child's top centre.
  index: ({ x, y, w, h, c, outline, filled }) => [
    pen.rectangle(c - 0.17 * w, y, 0.34 * w, 0.28 * h, filled),
    ...[x, x + 0.66 * w].flatMap((left) => [
      pen.rectangle(left, y + 0.72 * h, 0.34 * w, 0.28 * h, outline),
      pen.line(c, y + 0.28 * h, left + 0.17 * w, y + 0.72 * h, outline),
    ]),
  ],

  file({ y, h, c, outline, filled }) {
    const [left, right] = [c - 0.39 * h, c + 0.39 * h]
    // The fold starts at 68% of the page's width, which is 0.78 of the height. The page's outline
    // skips that corner, and the open stroke after it draws the flap.
    const [foldX, foldY] = [left + 0.68 * 0.78 * h, y + 0.26 * h]
    return [
      polygon(filled, left, y, foldX, y, right, foldY, right, y + h, left, y + h),
      polyline(outline, foldX, y, foldX, foldY, right, foldY),
      pen.line(left + 7, y + 0.52 * h, right - 7, y + 0.52 * h, outline),
      pen.line(left + 7, y + 0.72 * h, right - 12, y + 0.72 * h, outline),
    ]
  },

  // The first corner points right, which leaves the top and bottom edges flat. side mirrors the
  // bracket: -1 opens it as <, 1 as >.
  api: ({ h, c, m, outline, filled }) => [
    polygon(filled, ...turns(6).flatMap((angle) => around(c, m, 0.52 * h, angle))),
    ...[-1, 1].map((side) => polyline(outline, c + 8 * side, m - 7, c + 15 * side, m, c + 8 * side, m + 7)),
  ],

  cpu({ h, c, m, outline, filled }) {
    const half = 0.35 * h
    // Three positions along each of four sides make twelve pins, each 7 long and starting on the
    // chip's edge.
    const pins = [-half / 2, 0, half / 2].flatMap((along) =>
      [-1, 1].flatMap((side) => [
        pen.line(c + along, m + side * half, c + along, m + side * (half + 7), outline),
        pen.line(c + side * half, m + along, c + side * (half + 7), m + along, outline),
      ]),
    )
    return [
      pen.rectangle(c - half, m - half, 2 * half, 2 * half, filled),
      pen.rectangle(c - 0.4 * half, m - 0.4 * half, 0.8 * half, 0.8 * half, outline),
      ...pins,
    ]
  },

  // pen.circle takes a diameter, so 0.8 of the height puts the rim at a radius of 0.4, which is
  // where the eight teeth start.
  gear: ({ h, c, m, outline, filled }) => [
    pen.circle(c, m, 0.8 * h, filled),
    pen.circle(c, m, 0.28 * h, outline),
    ...turns(8).map((angle) =>
      pen.linearPath([around(c, m, 0.4 * h, angle), around(c, m, 0.4 * h + 7, angle)], {
        ...outline,
        strokeWidth: 4,
      }),
    ),
  ],

  // The sides narrow from 52 to 36, and the ellipse of 53 covers the straight top edge of the
  // polygon.
  bucket: ({ y, h, c, outline, filled }) => [
    polygon(filled, c - 26, y + 9, c - 18, y + h, c + 18, y + h, c + 26, y + 9),
    pen.ellipse(c, y + 8, 53, 14, outline),
  ],

  // The bolt's points come in opposite pairs, such as (6, -20) and (-6, 20), so it looks the same
  // after half a turn. Move a point together with its partner.
  cache: ({ y, h, c, m, outline, filled }) => [
    pen.rectangle(c - 27, y + 2, 54, h - 4, outline),
    polygon(filled, c + 6, m - 20, c - 13, m + 4, c - 1, m + 4, c - 6, m + 20, c + 13, m - 4, c + 1, m - 4),
  ],

  // The two heavy strokes form a lambda. The short leg starts at (1, -3) from the centre, close to
  // where the long stroke passes.
  function: ({ y, h, c, m, outline, filled }) => [
    pen.rectangle(c - h / 2, y, h, h, filled),
    polyline({ ...outline, strokeWidth: 2.4 }, c - 11, m - 16, c - 4, m - 15, c + 12, m + 16),
    pen.line(c + 1, m - 3, c - 12, m + 16, { ...outline, strokeWidth: 2.4 }),
  ],

  clock: ({ h, c, m, outline, filled }) => [
    pen.circle(c, m, h, filled),
    polyline({ ...outline, strokeWidth: 2.2 }, c, m - 0.33 * h, c, m, c + 0.22 * h, m + 0.13 * h),
  ],

  // The curve does not reach its control points at 0.36 of the height: it peaks at 0.52, below the
  // head, which ends at 0.43.
  user: ({ y, h, c, outline, filled }) => [
    pen.circle(c, y + 0.22 * h, 0.42 * h, outline),
    pen.path(
      `M${c - 23} ${y + h} C${c - 23} ${y + 0.36 * h} ${c + 23} ${y + 0.36 * h} ${c + 23} ${y + h} Z`,
      filled,
    ),
  ],

  // The screen ends at h - 14, the same edge on which the wider base begins.
  laptop: ({ x, y, w, h, outline, filled }) => [
    pen.rectangle(x + 8, y + 4, w - 16, h - 18, filled),
    polygon(outline, x + 8, y + h - 14, x + w - 8, y + h - 14, x + w, y + h - 3, x, y + h - 3),
  ],

  phone: ({ y, h, c, outline, filled }) => [
    pen.rectangle(c - 16, y, 32, h, filled),
    pen.line(c - 5, y + 6, c + 5, y + 6, outline),
    dot(outline, c, y + h - 7),
  ],

  // The bar spans 2 to 15 and the page starts right below it, so 8.5 centres the dots in the bar.
  browser: ({ x, y, w, h, outline, filled }) => [
    pen.rectangle(x, y + 2, w, 13, outline),
    pen.rectangle(x, y + 15, w, h - 17, filled),
    ...[8, 16, 24].map((across) => dot(outline, x + across, y + 8.5)),
  ],

  // The bow's right edge is at 29.5, so the shaft begins at 30 and touches it without crossing.
  key: ({ x, w, m, outline, filled }) => [
    pen.circle(x + 15, m, 29, filled),
    polyline(outline, x + 30, m, x + w - 2, m, x + w - 2, m + 13),
    pen.line(x + w - 13, m, x + w - 13, m + 10, outline),
  ],

  // The sheet ends 12 above the bottom of the box; the seal and its notched ribbon hang over that
  // edge.
  cert: ({ x, y, w, h, outline, filled }) => [
    pen.rectangle(x, y + 2, w, h - 14, outline),
    pen.line(x + 9, y + 13, x + w - 9, y + 13, outline),
    pen.line(x + 9, y + 23, x + w / 2, y + 23, outline),
    pen.circle(x + w - 18, y + h - 19, 20, filled),
    polyline(
      outline,
      x + w - 23,
      y + h - 10,
      x + w - 24,
      y + h,
      x + w - 18,
      y + h - 4,
      x + w - 12,
      y + h,
      x + w - 13,
      y + h - 10,
    ),
  ],

  // The sides add up to 11 + 14 + 11 = 36, from m - 18 to m + 18. Both arcs sweep inwards and cut
  // the notches.
  token: ({ x, w, m, outline, filled }) => [
    pen.path(`M${x} ${m - 18} h${w} v11 a7 7 0 0 0 0 14 v11 h${-w} v-11 a7 7 0 0 0 0 -14 Z`, filled),
    pen.line(x + 0.68 * w, m - 13, x + 0.68 * w, m + 13, outline),
  ],

  globe: ({ h, c, m, outline, filled }) => [
    pen.circle(c, m, h, filled),
    pen.ellipse(c, m, 0.42 * h, h, outline),
    pen.line(c - h / 2, m, c + h / 2, m, outline),
  ],

  // The lines leave the circle close together, 12 * 0.38 or about 4.6 apart, and fan out to about
  // 21 at the boxes.
  balancer: ({ x, w, h, m, outline, filled }) => [
    pen.circle(x + 15, m, 29, filled),
    ...[-0.38, 0, 0.38].flatMap((down) => [
      pen.line(x + 30, m + down * 12, x + w - 12, m + down * h, outline),
      pen.rectangle(x + w - 12, m + down * h - 6, 12, 12, outline),
    ]),
  ],

  envelope: ({ x, y, w, h, c, m, outline, filled }) => [
    pen.rectangle(x + 2, y + 7, w - 4, h - 14, filled),
    polyline(outline, x + 2, y + 7, c, m + 4, x + w - 2, y + 7),
  ],

  // The circle's radius is 16, so each line stops at its rim.
  commit: ({ x, w, c, m, outline, filled }) => [
    pen.line(x, m, c - 16, m, outline),
    pen.circle(c, m, 32, filled),
    pen.line(c + 16, m, x + w, m, outline),
  ],
}
