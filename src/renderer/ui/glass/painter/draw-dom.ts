/*
 * Repaints elements of the live page onto a 2D canvas by walking the DOM. `paintBody` and
 * `paintPage` first fill the surface colour and then call `drawDom`, in which `paint` decides
 * whether and how an element appears, `paintBox` draws its box, and `paintChildren` sorts what is
 * inside and calls `paint` again. Boxes are measured in the viewport and moved by `origin` into
 * canvas coordinates. The steps of a drawing share the context's state, `place` for texts, and the
 * `pinned` list, which is painted last.
 */
import { perDocument } from '../../kit/kernel/per-document.ts'
import { type Box, paintBackgrounds } from './backgrounds.ts'
import { isVisibleColor, lengthOf, placeOf } from './css-values.ts'
import { type Look, readLooks } from './looks.ts'
import { imageCopy, isClean, isLoaded } from './sources.ts'
import { drawSvg } from './svg.ts'
import { drawText, type TextPlace } from './text.ts'

/** In the viewport's coordinates. */
export interface Region {
  left: number
  top: number
  right: number
  bottom: number
}

export interface DrawOptions {
  /** The point of the viewport that becomes the canvas's (0, 0). */
  origin: { left: number; top: number }
  /** Only what meets it is painted. */
  region?: Region
  /** Leaves out an element with everything in it. */
  skip?(element: Element): boolean
  /** Called when a picture that was still loading can be painted. */
  onStale?(): void
  /** Paints only texts and icons, all in this colour. */
  ink?: string
}

/**
 * Edges that merely touch don't count: a box ending at 100 doesn't meet a region starting at 100.
 */
const overlaps = (a: Region, b: Region) =>
  a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top

/**
 * A box of 1 × 1 counts as empty, as does 0 × 50, but a line of 1 × 20 doesn't. The negated
 * comparison also catches NaN.
 */
const isEmpty = ({ width, height }: DOMRect) => !(width > 0 && height > 0) || (width <= 1 && height <= 1)

/** Whether nothing of an element can be seen. What overflows an empty box can. */
const isUnseen = (rect: DOMRect, look: Look, isVisible: (rect: DOMRect) => boolean) =>
  isEmpty(rect) ? look.overflow !== 'visible' : !isVisible(rect)

const isPinned = ({ position }: Look) => position === 'fixed' || position === 'sticky'

/**
 * They need their box in `paintReplaced`, so an inline one must not take the shortcut for bare
 * elements.
 */
const REPLACED = new Set(['img', 'svg', 'canvas', 'video', 'iframe'])

/** Whether only the content of an element can be seen, as with most that mark a part of a text. */
const isBare = (element: Element, look: Look) =>
  look.display === 'inline' &&
  look.borderTopWidth === '0px' &&
  look.backgroundColor === 'rgba(0, 0, 0, 0)' &&
  look.backgroundImage === 'none' &&
  look.backdropFilter === 'none' &&
  look.clipPath === 'none' &&
  !REPLACED.has(element.localName)

/**
 * `Intl.getCanonicalLocales` throws a RangeError for a malformed tag, and a page's wrong `lang`
 * must not stop the painting.
 */
function localeOf(lang: string): string | undefined {
  try {
    return Intl.getCanonicalLocales(lang)[0]
  } catch {
    return undefined
  }
}

/**
 * Replaces the context's current path, ready for the caller to fill, stroke or clip. `roundRect`
 * throws on a negative radius, which `paintBorder` can pass when the border is thicker than the
 * corner is round.
 */
function roundBox(ctx: CanvasRenderingContext2D, { x, y, w, h }: Box, radius: number) {
  ctx.beginPath()
  ctx.roundRect(x, y, w, h, Math.max(radius, 0))
}

/**
 * Gives the clip as a path in canvas coordinates. Unset means a shape that isn't understood, and
 * the element is then painted unclipped, whereas a path without any area hides it entirely.
 */
function clipTo(value: string, box: Box): Path2D | undefined {
  const path = /^path\((?:\w+,\s*)?["'](.*)["']\)$/s.exec(value)
  if (path) {
    const shape = new Path2D()
    // The path's coordinates start at the corner of the element's box, so they are moved there.
    shape.addPath(new Path2D(path[1]), new DOMMatrix().translate(box.x, box.y))
    return shape
  }
  const inset = /^inset\((.*?)(?:\s*round\s+(\S+).*)?\)$/.exec(value)
  if (!inset) return
  // Missing sides follow the CSS shorthand: `10px 20px` gives 10 for top and bottom, 20 for right
  // and left.
  const [top = '0', right = top, bottom = top, left = right] = inset[1]!.split(' ')
  const x = lengthOf(left, box.w)
  const y = lengthOf(top, box.h)
  const w = box.w - x - lengthOf(right, box.w)
  const h = box.h - y - lengthOf(bottom, box.h)
  const shape = new Path2D()
  // The insets leave nothing over, and clipping to an empty path paints nothing.
  if (w <= 0 || h <= 0) return shape
  const radius = Math.min(lengthOf(inset[2] ?? '0', Math.min(w, h)), w / 2, h / 2)
  shape.roundRect(box.x + x, box.y + y, w, h, radius)
  return shape
}

/** Draws an image or a video frame by the element's `object-fit` and `object-position`. */
function drawFitted(
  ctx: CanvasRenderingContext2D,
  source: HTMLImageElement | HTMLVideoElement,
  natural: { w: number; h: number },
  box: Box,
  radius: number,
  { objectFit, objectPosition }: Look,
) {
  // A picture of 200 × 100 in a box of 100 × 100 has the factors 0.5 and 1. `cover` takes 1 and
  // draws it at 200 × 100, `contain` takes 0.5 and draws it at 100 × 50.
  const [across, down] = [box.w / natural.w, box.h / natural.h]
  const scales: Record<string, number> = {
    cover: Math.max(across, down),
    none: 1,
    'scale-down': Math.min(across, down, 1),
  }
  // `contain` ends up here, and so does `fill`, whose scale is then ignored.
  const scale = scales[objectFit] ?? Math.min(across, down)
  const w = objectFit === 'fill' ? box.w : natural.w * scale
  const h = objectFit === 'fill' ? box.h : natural.h * scale
  // The free space is negative where the picture is larger than its box, as with `cover`: -100
  // across in the example above.
  const place = placeOf(objectPosition, box.w - w, box.h - h)
  ctx.save()
  // Clipping is left out where the picture stays within square corners. Half a pixel of tolerance
  // keeps rounding from causing a clip.
  if (radius > 0 || w > box.w + 0.5 || h > box.h + 0.5) {
    roundBox(ctx, box, radius)
    ctx.clip()
  }
  ctx.drawImage(source, box.x + place.x, box.y + place.y, w, h)
  ctx.restore()
}

/**
 * One canvas serves all blurs of a document. Its content is only valid until the next call of
 * `blurBackdrop`.
 */
const scratchCanvas = perDocument((doc) => doc.createElement('canvas'))

/** Blurs what is already painted under a box. */
function blurBackdrop(ctx: CanvasRenderingContext2D, box: Box, radius: number, blur: number) {
  // Only the horizontal scale and the shift are read, so the context has to be scaled alike in
  // both directions and not rotated. From here on, sizes are in the canvas's own pixels.
  const { a: scale, e, f } = ctx.getTransform()
  const x = Math.max(Math.floor(box.x * scale + e), 0)
  const y = Math.max(Math.floor(box.y * scale + f), 0)
  const w = Math.min(Math.ceil((box.x + box.w) * scale + e), ctx.canvas.width) - x
  const h = Math.min(Math.ceil((box.y + box.h) * scale + f), ctx.canvas.height) - y
  // The part of the box on the canvas may be nothing, and `drawImage` throws when its source is a
  // canvas without size.
  if (w < 1 || h < 1) return
  // A Gaussian blur has almost faded out after three standard deviations. A blur of 8 at a scale
  // of 2 needs a margin of 48 pixels.
  const pad = Math.ceil(blur * scale * 3)
  const scratch = scratchCanvas()
  // Setting the size clears the canvas and resets its context, so smoothing has to be turned off
  // after this, not before.
  Object.assign(scratch, { width: w + 2 * pad, height: h + 2 * pad })
  const copy = scratch.getContext('2d')!
  // Otherwise stretching a strip of one pixel could mix in its neighbours.
  copy.imageSmoothingEnabled = false
  copy.drawImage(ctx.canvas, x, y, w, h, pad, pad, w, h)
  // The blur reads the colours of the edges beyond them, not emptiness.
  copy.drawImage(scratch, pad, pad, 1, h, 0, pad, pad, h)
  copy.drawImage(scratch, pad + w - 1, pad, 1, h, pad + w, pad, pad, h)
  // The rows are copied over the full width after the sides have been filled, which fills the four
  // corners too.
  copy.drawImage(scratch, 0, pad, w + 2 * pad, 1, 0, 0, w + 2 * pad, pad)
  copy.drawImage(scratch, 0, pad + h - 1, w + 2 * pad, 1, 0, pad + h, w + 2 * pad, pad)
  ctx.save()
  roundBox(ctx, box, radius)
  ctx.clip()
  // The clip keeps its place when the transform is reset, as it was fixed when it was made. The
  // copy is in canvas pixels and must not be scaled a second time.
  ctx.resetTransform()
  // An opacity left by an earlier element would let the sharp backdrop show through the blurred
  // one.
  ctx.globalAlpha = 1
  ctx.filter = `blur(${blur * scale}px)`
  ctx.drawImage(scratch, x - pad, y - pad)
  ctx.restore()
}

/** The order in which siblings are painted: below the others, among them, above them by position, and by z-index. */
function layerOf(look: Look, isInFlex: boolean): { band: number; z: number } {
  const isPositioned = look.position !== 'static'
  // `z-index` has no effect on other elements. `auto` parses to NaN and becomes 0.
  const z = isPositioned || isInFlex ? Number.parseInt(look.zIndex, 10) || 0 : 0
  if (z !== 0) return { band: z < 0 ? 0 : 3, z }
  const isRaised =
    isPositioned ||
    look.opacity !== '1' ||
    look.backdropFilter !== 'none' ||
    // Texts beside each other don't overlap.
    (look.display !== 'inline' &&
      (look.transform !== 'none' || look.filter !== 'none' || look.isolation === 'isolate'))
  return { band: isRaised ? 2 : 1, z: 0 }
}

/**
 * A child waiting to be sorted and painted. Elements have a `look`, texts don't, and `rect` is set
 * only where the box has already been measured, so that `paint` needn't measure it again.
 */
interface Child {
  node: Element | Text
  band: number
  z: number
  look?: Look
  rect?: DOMRect | undefined
}

/**
 * Paints an element of the live page with everything in it, from its computed styles and boxes. It knows colours,
 * gradients, pictures, icons, texts, round clips and blurred backdrops, and leaves out the rest, such as shadows and
 * rotations.
 */
export function drawDom(ctx: CanvasRenderingContext2D, root: Element, options: DrawOptions) {
  const { origin, region, skip, onStale, ink } = options
  const doc = root.ownerDocument
  const theme = `${doc.documentElement.className} ${doc.documentElement.dataset.theme}`
  const isVisible = (rect: Region) => !region || overlaps(rect, region)
  const lookOf = readLooks(doc)
  const range = doc.createRange()
  const place: TextPlace = {
    originX: origin.left,
    originY: origin.top,
    locale: localeOf(doc.documentElement.lang),
    isVisible,
    range,
    pen: undefined,
  }
  // Fixed and sticky elements put off until the end. `opacity` is that of the surroundings only,
  // because `paint` multiplies it by the element's own when it gets there.
  const pinned: { element: Element; look: Look; opacity: number }[] = []
  const toBox = ({ left, top, width, height }: DOMRect): Box => ({
    x: left - origin.left,
    y: top - origin.top,
    w: width,
    h: height,
  })

  // Ends a clip that was set around content with texts. The restore brings back the context's
  // older text settings too, so `pen` must not outlast it.
  function unclip() {
    ctx.restore()
    place.pen = undefined
  }

  function paintFill(look: Look, box: Box, radius: number) {
    const { backgroundColor, backgroundImage } = look
    const hasColor = isVisibleColor(backgroundColor)
    const hasImage = backgroundImage !== 'none'
    // With `background-clip: text` the background shows only inside the letters, and a filled box
    // would cover the place.
    if (!(hasColor || hasImage) || look.backgroundClip === 'text') return
    if (hasColor) {
      ctx.fillStyle = backgroundColor
      if (radius > 0) {
        roundBox(ctx, box, radius)
        ctx.fill()
      } else ctx.fillRect(box.x, box.y, box.w, box.h)
    }
    if (!hasImage) return
    // A fixed background is laid out against the window rather than the element, so the window's
    // box is given in canvas coordinates.
    const view = { x: -origin.left, y: -origin.top, w: innerWidth, h: innerHeight }
    ctx.save()
    roundBox(ctx, box, radius)
    ctx.clip()
    const area = look.backgroundAttachment.includes('fixed') ? view : box
    paintBackgrounds(ctx, look, area, region ? cut(box, region) : box, onStale)
    ctx.restore()
  }

  // The part of a box inside a region. The box is in canvas coordinates and the region in the
  // viewport's, hence the shift by `origin`. If they don't meet, the width or height comes out as
  // zero or negative.
  const cut = (box: Box, { left, top, right, bottom }: Region): Box => {
    const x = Math.max(box.x, left - origin.left)
    const y = Math.max(box.y, top - origin.top)
    const w = Math.min(box.x + box.w, right - origin.left) - x
    return { x, y, w, h: Math.min(box.y + box.h, bottom - origin.top) - y }
  }

  function paintBorder(look: Look, { x, y, w, h }: Box, radius: number) {
    const width = Number.parseFloat(look.borderTopWidth)
    if (!(width > 0) || look.borderTopStyle === 'none' || !isVisibleColor(look.borderTopColor)) return
    ctx.strokeStyle = look.borderTopColor
    ctx.lineWidth = width
    // The dash pattern stays in the context, so a solid border has to clear that of an earlier
    // dashed one.
    ctx.setLineDash(look.borderTopStyle === 'dashed' ? [4, 3] : [])
    // A stroke lies half on each side of its path. For a border of 2 on a box 100 wide, the path
    // runs from 1 to 99, and a radius of 8 becomes 7, so the outer edge meets the box.
    const inner = { x: x + width / 2, y: y + width / 2, w: w - width, h: h - width }
    roundBox(ctx, inner, radius - width / 2)
    ctx.stroke()
  }

  /** Paints an element that brings its own content. Returns whether it is one. */
  function paintReplaced(element: Element, look: Look, box: Box, radius: number): boolean {
    if (element instanceof SVGSVGElement) drawSvg(ctx, element, ink ?? look.color, box, theme, onStale)
    else if (element instanceof HTMLCanvasElement) {
      if (element.width > 0 && element.height > 0 && isClean(element))
        ctx.drawImage(element, box.x, box.y, box.w, box.h)
    } else if (element instanceof HTMLImageElement) {
      const src = element.currentSrc || element.src
      // True also when there is nothing to paint, since the caller would otherwise go on to the
      // children.
      if (!src) return true
      // The page's own image is preferred. While it is loading, has failed or would make the
      // canvas unreadable, the copy takes its place.
      const isOwn = element.complete && element.naturalWidth > 0 && isClean(element, src)
      const image = isOwn ? element : imageCopy(src)
      // The page's image may get another source, so its verdict is kept by `src`. A copy keeps the
      // source it was made with.
      if (isLoaded(image, onStale) && isClean(image, isOwn ? src : ''))
        drawFitted(ctx, image, { w: image.naturalWidth, h: image.naturalHeight }, box, radius, look)
    } else if (element instanceof HTMLVideoElement) {
      const natural = { w: element.videoWidth, h: element.videoHeight }
      // From 2 on, the video has data for the current frame.
      if (element.readyState >= 2 && natural.w > 0 && isClean(element, element.currentSrc))
        drawFitted(ctx, element, natural, box, radius, look)
    } else if (element instanceof HTMLIFrameElement) {
      // A canvas can't draw a frame's document, so a picture named by `data-glass-picture` stands
      // in for it. Without one nothing is painted.
      const { glassPicture } = element.dataset
      const image = glassPicture && imageCopy(glassPicture)
      if (image && isLoaded(image, onStale) && isClean(image))
        ctx.drawImage(image, box.x, box.y, box.w, box.h)
    } else return false
    return true
  }

  // Collects the children that can be seen, sorts them by layer and paints them. Texts take the
  // look of their parent, as they have none of their own.
  function paintChildren(element: Element, parent: Look, opacity: number) {
    const { display } = parent
    if (display !== 'inline' && parent.contentVisibility === 'hidden') return
    const isClosed = element instanceof HTMLDetailsElement && !element.open
    const isInFlex = display.includes('flex') || display.includes('grid')
    const children: Child[] = []
    // Iterating over `childNodes` takes several times as long.
    for (let node = element.firstChild; node; node = node.nextSibling) {
      if (node instanceof Text && !isClosed && /\S/.test(node.data)) children.push({ node, band: 1, z: 0 })
      if (!(node instanceof Element) || (isClosed && node.localName !== 'summary')) continue
      const look = lookOf(node)
      if (look.display === 'none') continue
      // `contents` has no box, a bare inline element doesn't need one, and pinned elements are
      // judged only when their turn comes. `paint` measures these if it has to.
      const isMeasured = look.display !== 'contents' && look.display !== 'inline' && !isPinned(look)
      const rect = isMeasured ? node.getBoundingClientRect() : undefined
      // This drops the child with everything in it, which saves reading the styles of whole parts
      // of the page that lie outside the region.
      if (rect && isUnseen(rect, look, isVisible)) continue
      children.push({ node, look, rect, ...layerOf(look, isInFlex) })
    }
    // The sort is stable, so children with equal band and z stay in document order. With z-indexes
    // of 5, -1 and none, the second is painted first and the first last.
    children.sort((a, b) => a.band - b.band || a.z - b.z)
    for (const { node, look, rect } of children) {
      if (node instanceof Element) paint(node, look!, opacity, rect)
      else {
        ctx.globalAlpha = opacity
        drawText(ctx, node, parent, place, ink)
      }
    }
  }

  // `inherited` is the product of the opacities above this element. `measured` is passed only for
  // a box already found visible, and `isDeferred` only from the final loop over `pinned`.
  function paint(element: Element, look: Look, inherited: number, measured?: DOMRect, isDeferred = false) {
    const { display } = look
    if (display === 'none' || look.visibility === 'hidden' || skip?.(element)) return
    // Opacity is multiplied down the tree and applied to each drawing step: 0.5 within 0.5 paints
    // at 0.25.
    const opacity = inherited * Number(look.opacity)
    if (opacity < 0.01) return
    // Without `isDeferred`, an element from the list would be put back on it forever. The root is
    // painted at once, even if it is pinned itself.
    if (!isDeferred && element !== root && isPinned(look)) {
      pinned.push({ element, look, opacity: inherited })
      return
    }
    if (display === 'contents' || isBare(element, look)) {
      paintChildren(element, look, opacity)
      return
    }
    const rect = measured ?? element.getBoundingClientRect()
    // What has been measured can be seen.
    if (!measured && element !== root && isUnseen(rect, look, isVisible)) return
    // There is no box to paint, but content may overflow it.
    if (isEmpty(rect)) {
      paintChildren(element, look, opacity)
      return
    }
    const box = toBox(rect)
    const clip = look.clipPath === 'none' ? undefined : clipTo(look.clipPath, box)
    if (clip) {
      ctx.save()
      ctx.clip(clip)
    }
    paintBox(element, look, box, opacity)
    if (clip) unclip()
  }

  function paintBox(element: Element, look: Look, box: Box, opacity: number) {
    const { backdropFilter, borderTopLeftRadius: corner } = look
    // Half of each side is the limit: `999px` on a box of 120 × 40 becomes 20, which gives round
    // ends.
    const radius =
      corner === '0px' ? 0 : Math.min(lengthOf(corner.split(' ')[0]!, box.w), box.w / 2, box.h / 2)
    const blur = backdropFilter === 'none' ? null : /blur\(([\d.]+)px\)/.exec(backdropFilter)
    // The blur must come before the element's own fill, because it works on what already lies on
    // the canvas.
    if (!ink && Number(blur?.[1]) > 0) blurBackdrop(ctx, box, radius, Number(blur![1]))
    ctx.globalAlpha = opacity
    if (!ink) {
      paintFill(look, box, radius)
      paintBorder(look, box, radius)
    }
    if (paintReplaced(element, look, box, radius)) return
    // The page's outermost elements don't clip here, as content may reach beyond their own boxes
    // when the page scrolls.
    const isPage = element === root || element === doc.body || element === doc.documentElement
    const isClipping = look.display !== 'inline' && look.overflow !== 'visible' && !isPage
    if (isClipping) {
      ctx.save()
      roundBox(ctx, box, radius)
      ctx.clip()
    }
    paintChildren(element, look, opacity)
    if (isClipping) unclip()
  }

  ctx.save()
  paint(root, lookOf(root), 1)
  // What is fixed to the window lies above the rest. More may be found on the way.
  for (const { element, look, opacity } of pinned) paint(element, look, opacity, undefined, true)
  ctx.restore()
}

/** The first visible background colour at or above an element. */
export function surfaceColorOf(element: Element | null): string {
  // Starting from null, the loop is skipped and the colour scheme decides.
  for (let each = element; each; each = each.parentElement) {
    const { backgroundColor } = getComputedStyle(each)
    if (isVisibleColor(backgroundColor)) return backgroundColor
  }
  return getComputedStyle(document.documentElement).colorScheme.includes('dark') ? 'black' : 'white'
}

/** Paints a part of the page, whose corner becomes (0, 0). Elements with `data-glass-skip` are left out. */
export function paintBody(ctx: CanvasRenderingContext2D, region: Region, onStale?: () => void) {
  const { left, top, right, bottom } = region
  ctx.fillStyle = surfaceColorOf(document.body)
  ctx.fillRect(0, 0, right - left, bottom - top)
  drawDom(ctx, document.body, {
    origin: region,
    region,
    skip: (element) => element.hasAttribute('data-glass-skip'),
    ...(onStale && { onStale }),
  })
}

interface PageOptions {
  onStale?: (() => void) | undefined
  /** Elements that don't lie behind the host either. */
  beside?: readonly Element[] | undefined
  /** Finds more of these. */
  except?: string | undefined
  /** Holds all that is painted. By default the page. */
  root?: Element | null | undefined
}

/**
 * Paints a part of the page behind `host`. The point `origin` of the window becomes (0, 0), and `part` is measured from
 * there. Elements with `data-glass-skip` are left out.
 */
export function paintPage(
  ctx: CanvasRenderingContext2D,
  host: Element,
  origin: { left: number; top: number },
  part: { left: number; top: number; width: number; height: number },
  { onStale, beside = [], except, root }: PageOptions = {},
) {
  // `region` has to be in the viewport's coordinates: an origin at 50 and a part at 10 give 60.
  // The fill below uses `part` as it is, since the canvas already starts at `origin`.
  const left = origin.left + part.left
  const top = origin.top + part.top
  // The host itself is left out of the painting, so the search for a colour starts at its parent.
  ctx.fillStyle = surfaceColorOf(host.parentElement)
  ctx.fillRect(part.left, part.top, part.width, part.height)
  drawDom(ctx, root ?? document.body, {
    origin,
    region: { left, top, right: left + part.width, bottom: top + part.height },
    skip: (element) =>
      element === host ||
      beside.includes(element) ||
      element.hasAttribute('data-glass-skip') ||
      (except !== undefined && element.matches(except)),
    ...(onStale && { onStale }),
  })
}
