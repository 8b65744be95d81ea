/*
 * Turns computed `background-image` values into data and paints the gradients among them onto a
 * canvas. `parseImages` splits the layers and caches the result per document, and `fillGradient`
 * later draws one parsed gradient over a tile. Parsing keeps stops as written, because their
 * places depend on the size of the tile. Only when filling does `rampOf` spread, repeat and
 * normalise them for the canvas gradient.
 */
import { perDocument } from '../../kit/kernel/per-document.ts'
import { clearOf, isVisibleColor, lengthOf, placeOf, splitTop } from './css-values.ts'

interface Stop {
  color: string
  /** Unset where CSS spreads the stops evenly. */
  at?: number
  /**
   * Whether `at` is in pixels. Otherwise it is a percentage.
   */
  isPx?: boolean
}

interface GradientLayer {
  isRepeating: boolean
  stops: Stop[]
}

interface LinearGradient extends GradientLayer {
  kind: 'linear'
  /** In radians. 0 points up, and it grows clockwise. */
  angle: number
  /**
   * Two letters such as `tr` for `to top right`. When they are set, `fillLinear` works out the
   * angle from the tile's shape and ignores `angle`.
   */
  corner: string
}

interface RadialGradient extends GradientLayer {
  kind: 'radial'
  isCircle: boolean
  extent: string
  /**
   * Explicit radii, at most two of which are used. They take precedence over `extent`.
   */
  size: string[]
  at: string
}

export type Gradient = LinearGradient | RadialGradient
export type BackgroundImage = { kind: 'url'; src: string } | Gradient

const RADIANS: Record<string, number> = {
  deg: Math.PI / 180,
  grad: Math.PI / 200,
  rad: 1,
  turn: 2 * Math.PI,
}
const SIDE_ANGLES: Record<string, number> = { t: 0, r: Math.PI / 2, b: Math.PI, l: 1.5 * Math.PI }
/**
 * The colour space at the head, such as `in oklch longer hue`, is removed so that the rest can be
 * read as a direction or shape.
 */
const INTERPOLATION = /\bin [\w-]+(?: (?:shorter|longer|increasing|decreasing) hue)?/
const LENGTH = /-?[\d.]+(?:px|%)/g

/**
 * A colour with two places becomes two stops: `red 10% 30%` gives red at 10 and red at 30.
 */
function parseStops(args: string[], currentColor: string): Stop[] {
  return args.flatMap((arg): Stop[] => {
    const tokens = splitTop(arg, ' ')
    const places: string[] = []
    // Places are taken off the end, and `unshift` puts them back in their written order. What
    // remains is the colour, which may itself contain spaces.
    while (tokens.length > 0 && /^-?[\d.]+(px|%)$/.test(tokens.at(-1)!)) places.unshift(tokens.pop()!)
    // Without a colour it is a hint between two stops.
    if (tokens.length === 0) return []
    const color = tokens.join(' ').replace(/currentcolor/gi, currentColor)
    if (places.length === 0) return [{ color }]
    return places.map((place) => ({ color, at: Number.parseFloat(place), isPx: place.endsWith('px') }))
  })
}

/**
 * Unset when the text is no direction, which tells `parseGradient` that its first argument is
 * already a stop.
 */
function parseDirection(head: string): { angle: number; corner: string } | undefined {
  const turned = /^(-?[\d.]+)(deg|grad|rad|turn)$/.exec(head)
  if (turned) return { angle: Number(turned[1]) * RADIANS[turned[2]!]!, corner: '' }
  if (!head.startsWith('to ')) return
  const vertical = /top|bottom/.exec(head)?.[0][0] ?? ''
  const horizontal = /left|right/.exec(head)?.[0][0] ?? ''
  if (vertical && horizontal) return { angle: 0, corner: vertical + horizontal }
  return { angle: SIDE_ANGLES[vertical || horizontal] ?? Math.PI, corner: '' }
}

function parseGradient(text: string, currentColor: string): Gradient | undefined {
  const match = /^(repeating-)?(linear|radial)-gradient\((.*)\)$/s.exec(text)
  if (!match) return
  const [first = '', ...others] = splitTop(match[3]!, ',')
  const head = first.replace(INTERPOLATION, '').trim()
  const isRepeating = match[1] !== undefined
  const stopsFrom = (isHead: boolean) => parseStops(isHead ? others : [first, ...others], currentColor)

  if (match[2] === 'linear') {
    const direction = parseDirection(head)
    // A head that held nothing but a colour space is no stop either.
    const stops = stopsFrom(direction !== undefined || head === '')
    return { kind: 'linear', isRepeating, stops, ...(direction ?? { angle: Math.PI, corner: '' }) }
  }
  const isShape = head === '' || /^(circle|ellipse|closest-|farthest-|at |-?[\d.]+(px|%))/.test(head)
  // `circle at 20% 30%` is split into the shape before `at` and the centre after it.
  const [shape = '', at = ''] = isShape ? head.split(/\bat\b/) : []
  const size = shape.match(LENGTH) ?? []
  return {
    kind: 'radial',
    isRepeating,
    stops: stopsFrom(isShape),
    isCircle: shape.includes('circle') || size.length === 1,
    extent: /(closest|farthest)-(side|corner)/.exec(shape)?.[0] ?? 'farthest-corner',
    size,
    at: at.trim() || 'center',
  }
}

const MOST_PARSED = 300
const parsedImages = perDocument(() => new Map<string, (BackgroundImage | undefined)[]>())

/** The layers of a computed background image. A layer of a kind that can't be painted is unset. */
export function parseImages(text: string, currentColor: string): (BackgroundImage | undefined)[] {
  const parsed = parsedImages()
  // The element's colour belongs to the key only if the text refers to it, so other backgrounds
  // are shared between elements of different colours.
  const key = /currentcolor/i.test(text) ? `${text}|${currentColor}` : text
  const known = parsed.get(key)
  if (known) return known
  // The whole cache is dropped once it has grown past the limit, which bounds it without tracking
  // what is in use.
  if (parsed.size > MOST_PARSED) parsed.clear()
  const layers = splitTop(text, ',').map((layer): BackgroundImage | undefined => {
    const url = /^url\((["']?)(.*)\1\)$/s.exec(layer)
    return url ? { kind: 'url', src: url[2]!.replace(/\\(.)/g, '$1') } : parseGradient(layer, currentColor)
  })
  parsed.set(key, layers)
  return layers
}

const MOST_REPEATS = 200

/**
 * `from` and `to` say where the canvas gradient starts and ends on the CSS gradient's line. The
 * places of `stops` run from 0 to 1 between those two.
 */
interface Ramp {
  from: number
  to: number
  stops: { at: number; color: string }[]
}

/** Gives every stop a place on the gradient's line, from 0 to 1, as CSS does. */
function spreadStops(stops: Stop[], length: number): { at: number; color: string }[] {
  // Pixels are divided by the length of the line, which is kept above zero. Unset places stay
  // unset for now.
  const places = stops.map(({ at, isPx }) => at && (isPx ? at / Math.max(length, 1e-6) : at / 100))
  places[0] ??= 0
  places[places.length - 1] ??= 1
  for (let i = 1; i < places.length; i += 1) {
    const before = places[i - 1]!
    // The last place has been set above, so one is always found. For 0, unset, unset, 90%, the
    // second stop gets 0 + 0.9 / 3 = 0.3 and the third 0.3 + 0.6 / 2 = 0.6.
    const next = places.findIndex((place, index) => index >= i && place !== undefined)
    places[i] ??= before + (Math.max(places[next]!, before) - before) / (next - i + 1)
    // A stop never lies before its predecessor: 50% followed by 20% puts both at 50%, a hard edge.
    places[i] = Math.max(places[i]!, before)
  }
  return stops.map(({ color }, i) => ({ color, at: places[i]! }))
}

/** A transparent stop takes the hue of the visible ones beside it. */
function fadeInHue(stops: { at: number; color: string }[]) {
  // A canvas blends colours without weighting them by alpha, so fading to transparent black would
  // look grey. Between red and blue, a transparent stop becomes two at the same place, first a
  // clear red, then a clear blue.
  return stops.flatMap(({ at, color }, i) => {
    if (isVisibleColor(color)) return [{ at, color }]
    const visible = [stops[i - 1], stops[i + 1]].filter((stop) => stop && isVisibleColor(stop.color))
    return visible.length > 0 ? visible.map((stop) => ({ at, color: clearOf(stop!.color) })) : [{ at, color }]
  })
}

/**
 * `length` is the gradient line's length in pixels, and `reach` how far the tile extends along it,
 * where 1 is the end of the line. Unset means that nothing is painted.
 */
function rampOf({ stops, isRepeating }: GradientLayer, length: number, reach = 1): Ramp | undefined {
  if (stops.length < 2) return
  const once = fadeInHue(spreadStops(stops, length))
  let from = once[0]!.at
  let to = once.at(-1)!.at
  let all = once
  const period = to - from
  if (isRepeating && period > 1e-4) {
    // Whole turns are laid out to cover 0 to `reach`. Stops from 0.1 to 0.35 have a period of
    // 0.25, so `first` is -1 and `count` 5, and the ramp runs from -0.15 to 1.1.
    const first = Math.floor(-from / period)
    const count = Math.ceil((reach - from) / period) - first
    if (count > MOST_REPEATS) return
    all = Array.from({ length: count }, (_, i) => i + first).flatMap((turn) =>
      once.map(({ at, color }) => ({ at: at + turn * period, color })),
    )
    from += first * period
    to = from + count * period
  }
  // Stops that all share one place would cause a division by zero, and a canvas gradient of no
  // length paints nothing. The line therefore gets at least 0.02 pixels.
  const span = Math.max(to - from, 0.02 / Math.max(length, 1e-6))
  // `addColorStop` throws outside 0 to 1, which rounding alone could cause.
  const mapped = all.map(({ at, color }) => ({
    color,
    at: Math.min(Math.max((at - from) / span, 0), 1),
  }))
  return { from, to: from + span, stops: mapped }
}

function addStops(gradient: CanvasGradient, { stops }: Ramp) {
  for (const { at, color } of stops) gradient.addColorStop(at, color)
  return gradient
}

function fillLinear(ctx: CanvasRenderingContext2D, gradient: LinearGradient, w: number, h: number) {
  // Towards a corner, CSS has the middle colour pass through the two neighbouring corners. On a
  // tile of 200 × 100, `tr` is therefore about 26.6 degrees from upright, not 45.
  const base = Math.atan2(h, w)
  const corners: Record<string, number> = { tr: base, br: Math.PI - base, bl: Math.PI + base, tl: -base }
  const angle = corners[gradient.corner] ?? gradient.angle
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  // This length puts the first and last colours exactly at the tile's corners. At 90 degrees it is
  // simply the width.
  const length = Math.abs(w * sin) + Math.abs(h * cos)
  const ramp = rampOf(gradient, length)
  if (!ramp) return
  // Maps a place on the line to the tile, with 0.5 at its centre. The cosine is subtracted because
  // y grows downwards.
  const point = (t: number) => [w / 2 + sin * length * (t - 0.5), h / 2 - cos * length * (t - 0.5)] as const
  ctx.fillStyle = addStops(ctx.createLinearGradient(...point(ramp.from), ...point(ramp.to)), ramp)
  ctx.fillRect(0, 0, w, h)
}

function fillRadial(ctx: CanvasRenderingContext2D, gradient: RadialGradient, w: number, h: number) {
  const { x, y } = placeOf(gradient.at, w, h)
  const farthest = { x: Math.max(Math.abs(x), Math.abs(w - x)), y: Math.max(Math.abs(y), Math.abs(h - y)) }
  const isClosest = gradient.extent.startsWith('closest')
  const pick = isClosest ? Math.min : Math.max
  const dx = pick(Math.abs(x), Math.abs(w - x))
  const dy = pick(Math.abs(y), Math.abs(h - y))
  const isCorner = gradient.extent.endsWith('corner')

  let [rx, ry] = [dx, dy]
  if (gradient.size.length > 0) {
    rx = lengthOf(gradient.size[0]!, w)
    ry = gradient.size[1] ? lengthOf(gradient.size[1], h) : rx
  } else if (gradient.isCircle) {
    // A circle reaches the corner at the diagonal distance, or else the nearer or farther side.
    rx = isCorner ? Math.hypot(dx, dy) : pick(dx, dy)
    ry = rx
  } else if (isCorner) {
    // The ellipse through the corner keeps the proportions of the one that touches the sides,
    // which makes both radii larger by the root of 2.
    rx *= Math.SQRT2
    ry *= Math.SQRT2
  }
  // Written this way round, the test also turns away NaN.
  if (!(rx >= 0.01 && ry >= 0.01)) return
  // The farthest corner, measured in radii, tells how many turns a repeating gradient needs to
  // cover the tile.
  const ramp = rampOf(gradient, rx, Math.hypot(farthest.x / rx, farthest.y / ry))
  if (!ramp) return
  const inner = Math.max(rx * ramp.from, 0)
  ctx.save()
  ctx.translate(x, y)
  // The canvas gradient is drawn as a circle of radius `rx` and squeezed into an ellipse. The
  // rectangle below is stretched by the inverse: at a ratio of 0.5, a height of 100 is filled as
  // 200 and lands on 100 again.
  ctx.scale(1, ry / rx)
  const outer = Math.max(rx * ramp.to, inner + 0.001)
  ctx.fillStyle = addStops(ctx.createRadialGradient(0, 0, inner, 0, 0, outer), ramp)
  ctx.fillRect(-x, (-y * rx) / ry, w, (h * rx) / ry)
  ctx.restore()
}

/** Fills a tile whose corner is the context's origin. A gradient that can't be understood paints nothing. */
export function fillGradient(ctx: CanvasRenderingContext2D, gradient: Gradient, w: number, h: number) {
  if (gradient.kind === 'linear') fillLinear(ctx, gradient, w, h)
  else fillRadial(ctx, gradient, w, h)
}
