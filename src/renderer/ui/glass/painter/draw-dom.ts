import { perDocument } from '../../kit/kernel/per-document.ts'
import { type Box, paintBackgrounds } from './backgrounds.ts'
import { isVisibleColor, lengthOf, placeOf } from './css-values.ts'
import { imageCopy, isClean, isLoaded } from './sources.ts'
import { drawSvg } from './svg.ts'
import { drawText } from './text.ts'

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

const overlaps = (a: Region, b: Region) =>
  a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top

const isEmpty = ({ width, height }: DOMRect) => !(width > 0 && height > 0) || (width <= 1 && height <= 1)

/** Whether nothing of an element can be seen. What overflows an empty box can. */
const isUnseen = (rect: DOMRect, style: CSSStyleDeclaration, isVisible: (rect: DOMRect) => boolean) =>
  isEmpty(rect) ? style.overflow !== 'visible' : !isVisible(rect)

/** The styles of an element that are needed more than once. Reading one takes longer than most of the painting. */
interface Look {
  style: CSSStyleDeclaration
  display: string
  position: string
  opacity: string
  backdropFilter: string
}

function lookOf(element: Element): Look {
  const style = getComputedStyle(element)
  const { display, position, opacity, backdropFilter } = style
  return { style, display, position, opacity, backdropFilter }
}

const isPinned = ({ position }: Look) => position === 'fixed' || position === 'sticky'

function localeOf(lang: string): string | undefined {
  try {
    return Intl.getCanonicalLocales(lang)[0]
  } catch {
    return undefined
  }
}

function roundBox(ctx: CanvasRenderingContext2D, { x, y, w, h }: Box, radius: number) {
  ctx.beginPath()
  ctx.roundRect(x, y, w, h, Math.max(radius, 0))
}

function clipTo(value: string, box: Box): Path2D | undefined {
  const path = /^path\((?:\w+,\s*)?["'](.*)["']\)$/s.exec(value)
  if (path) {
    const shape = new Path2D()
    shape.addPath(new Path2D(path[1]), new DOMMatrix().translate(box.x, box.y))
    return shape
  }
  const inset = /^inset\((.*?)(?:\s*round\s+(\S+).*)?\)$/.exec(value)
  if (!inset) return
  const [top = '0', right = top, bottom = top, left = right] = inset[1]!.split(' ')
  const x = lengthOf(left, box.w)
  const y = lengthOf(top, box.h)
  const w = box.w - x - lengthOf(right, box.w)
  const h = box.h - y - lengthOf(bottom, box.h)
  const shape = new Path2D()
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
  style: CSSStyleDeclaration,
) {
  const [across, down] = [box.w / natural.w, box.h / natural.h]
  const scales: Record<string, number> = {
    cover: Math.max(across, down),
    none: 1,
    'scale-down': Math.min(across, down, 1),
  }
  const scale = scales[style.objectFit] ?? Math.min(across, down)
  const w = style.objectFit === 'fill' ? box.w : natural.w * scale
  const h = style.objectFit === 'fill' ? box.h : natural.h * scale
  const place = placeOf(style.objectPosition, box.w - w, box.h - h)
  ctx.save()
  if (radius > 0 || w > box.w + 0.5 || h > box.h + 0.5) {
    roundBox(ctx, box, radius)
    ctx.clip()
  }
  ctx.drawImage(source, box.x + place.x, box.y + place.y, w, h)
  ctx.restore()
}

const scratchCanvas = perDocument((doc) => doc.createElement('canvas'))

/** Blurs what is already painted under a box. */
function blurBackdrop(ctx: CanvasRenderingContext2D, box: Box, radius: number, blur: number) {
  const { a: scale, e, f } = ctx.getTransform()
  const x = Math.max(Math.floor(box.x * scale + e), 0)
  const y = Math.max(Math.floor(box.y * scale + f), 0)
  const w = Math.min(Math.ceil((box.x + box.w) * scale + e), ctx.canvas.width) - x
  const h = Math.min(Math.ceil((box.y + box.h) * scale + f), ctx.canvas.height) - y
  if (w < 1 || h < 1) return
  const pad = Math.ceil(blur * scale * 3)
  const scratch = scratchCanvas()
  Object.assign(scratch, { width: w + 2 * pad, height: h + 2 * pad })
  const copy = scratch.getContext('2d')!
  copy.imageSmoothingEnabled = false
  copy.drawImage(ctx.canvas, x, y, w, h, pad, pad, w, h)
  // The blur reads the colours of the edges beyond them, not emptiness.
  copy.drawImage(scratch, pad, pad, 1, h, 0, pad, pad, h)
  copy.drawImage(scratch, pad + w - 1, pad, 1, h, pad + w, pad, pad, h)
  copy.drawImage(scratch, 0, pad, w + 2 * pad, 1, 0, 0, w + 2 * pad, pad)
  copy.drawImage(scratch, 0, pad + h - 1, w + 2 * pad, 1, 0, pad + h, w + 2 * pad, pad)
  ctx.save()
  roundBox(ctx, box, radius)
  ctx.clip()
  ctx.resetTransform()
  ctx.globalAlpha = 1
  ctx.filter = `blur(${blur * scale}px)`
  ctx.drawImage(scratch, x - pad, y - pad)
  ctx.restore()
}

/** The order in which siblings are painted: below the others, among them, above them by position, and by z-index. */
function layerOf(look: Look, isInFlex: boolean): { band: number; z: number } {
  const { style, display, position, opacity, backdropFilter } = look
  const isPositioned = position !== 'static'
  const z = isPositioned || isInFlex ? Number.parseInt(style.zIndex, 10) || 0 : 0
  if (z !== 0) return { band: z < 0 ? 0 : 3, z }
  const isRaised =
    isPositioned ||
    opacity !== '1' ||
    backdropFilter !== 'none' ||
    // Texts beside each other don't overlap.
    (display !== 'inline' &&
      (style.transform !== 'none' || style.filter !== 'none' || style.isolation === 'isolate'))
  return { band: isRaised ? 2 : 1, z: 0 }
}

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
  const range = doc.createRange()
  const place = {
    originX: origin.left,
    originY: origin.top,
    locale: localeOf(doc.documentElement.lang),
    isVisible,
    range,
  }
  const pinned: { element: Element; look: Look; opacity: number }[] = []
  const toBox = ({ left, top, width, height }: DOMRect): Box => ({
    x: left - origin.left,
    y: top - origin.top,
    w: width,
    h: height,
  })

  function paintFill(style: CSSStyleDeclaration, box: Box, radius: number) {
    const { backgroundColor, backgroundImage } = style
    const hasColor = isVisibleColor(backgroundColor)
    const hasImage = backgroundImage !== 'none'
    if (!(hasColor || hasImage) || style.backgroundClip === 'text') return
    if (hasColor) {
      ctx.fillStyle = backgroundColor
      if (radius > 0) {
        roundBox(ctx, box, radius)
        ctx.fill()
      } else ctx.fillRect(box.x, box.y, box.w, box.h)
    }
    if (!hasImage) return
    const view = { x: -origin.left, y: -origin.top, w: innerWidth, h: innerHeight }
    ctx.save()
    roundBox(ctx, box, radius)
    ctx.clip()
    const area = style.backgroundAttachment.includes('fixed') ? view : box
    paintBackgrounds(ctx, style, area, region ? cut(box, region) : box, onStale)
    ctx.restore()
  }

  const cut = (box: Box, { left, top, right, bottom }: Region): Box => {
    const x = Math.max(box.x, left - origin.left)
    const y = Math.max(box.y, top - origin.top)
    const w = Math.min(box.x + box.w, right - origin.left) - x
    return { x, y, w, h: Math.min(box.y + box.h, bottom - origin.top) - y }
  }

  function paintBorder(style: CSSStyleDeclaration, { x, y, w, h }: Box, radius: number) {
    const width = Number.parseFloat(style.borderTopWidth)
    if (!(width > 0) || style.borderTopStyle === 'none' || !isVisibleColor(style.borderTopColor)) return
    ctx.strokeStyle = style.borderTopColor
    ctx.lineWidth = width
    ctx.setLineDash(style.borderTopStyle === 'dashed' ? [4, 3] : [])
    const inner = { x: x + width / 2, y: y + width / 2, w: w - width, h: h - width }
    roundBox(ctx, inner, radius - width / 2)
    ctx.stroke()
  }

  /** Paints an element that brings its own content. Returns whether it is one. */
  function paintReplaced(element: Element, style: CSSStyleDeclaration, box: Box, radius: number): boolean {
    if (element instanceof SVGSVGElement) drawSvg(ctx, element, ink ?? style.color, box, theme, onStale)
    else if (element instanceof HTMLCanvasElement) {
      if (element.width > 0 && element.height > 0 && isClean(element))
        ctx.drawImage(element, box.x, box.y, box.w, box.h)
    } else if (element instanceof HTMLImageElement) {
      const src = element.currentSrc || element.src
      if (!src) return true
      const isOwn = element.complete && element.naturalWidth > 0 && isClean(element, src)
      const image = isOwn ? element : imageCopy(src)
      if (isLoaded(image, onStale) && isClean(image, isOwn ? src : ''))
        drawFitted(ctx, image, { w: image.naturalWidth, h: image.naturalHeight }, box, radius, style)
    } else if (element instanceof HTMLVideoElement) {
      const natural = { w: element.videoWidth, h: element.videoHeight }
      if (element.readyState >= 2 && natural.w > 0 && isClean(element, element.currentSrc))
        drawFitted(ctx, element, natural, box, radius, style)
    } else if (element instanceof HTMLIFrameElement) {
      const { glassPicture } = element.dataset
      const image = glassPicture && imageCopy(glassPicture)
      if (image && isLoaded(image, onStale) && isClean(image))
        ctx.drawImage(image, box.x, box.y, box.w, box.h)
    } else return false
    return true
  }

  function paintChildren(element: Element, { style, display }: Look, opacity: number) {
    if (display !== 'inline' && style.contentVisibility === 'hidden') return
    const isClosed = element instanceof HTMLDetailsElement && !element.open
    const isInFlex = display.includes('flex') || display.includes('grid')
    const children: Child[] = []
    for (const node of element.childNodes) {
      if (node instanceof Text && !isClosed && /\S/.test(node.data)) children.push({ node, band: 1, z: 0 })
      if (!(node instanceof Element) || (isClosed && node.localName !== 'summary')) continue
      const look = lookOf(node)
      if (look.display === 'none') continue
      const isMeasured = look.display !== 'contents' && !isPinned(look)
      const rect = isMeasured ? node.getBoundingClientRect() : undefined
      if (rect && isUnseen(rect, look.style, isVisible)) continue
      children.push({ node, look, rect, ...layerOf(look, isInFlex) })
    }
    children.sort((a, b) => a.band - b.band || a.z - b.z)
    for (const { node, look, rect } of children) {
      if (node instanceof Element) paint(node, look!, opacity, rect)
      else {
        ctx.globalAlpha = opacity
        drawText(ctx, node, style, place, ink)
      }
    }
  }

  function paint(element: Element, look: Look, inherited: number, measured?: DOMRect, isDeferred = false) {
    const { style, display } = look
    if (display === 'none' || style.visibility === 'hidden' || skip?.(element)) return
    const opacity = inherited * Number(look.opacity)
    if (opacity < 0.01) return
    if (!isDeferred && element !== root && isPinned(look)) {
      pinned.push({ element, look, opacity: inherited })
      return
    }
    if (display === 'contents') {
      paintChildren(element, look, opacity)
      return
    }
    const rect = measured ?? element.getBoundingClientRect()
    // What has been measured can be seen.
    if (!measured && element !== root && isUnseen(rect, style, isVisible)) return
    if (isEmpty(rect)) {
      paintChildren(element, look, opacity)
      return
    }
    const box = toBox(rect)
    const clip = style.clipPath === 'none' ? undefined : clipTo(style.clipPath, box)
    if (clip) {
      ctx.save()
      ctx.clip(clip)
    }
    paintBox(element, look, box, opacity)
    if (clip) ctx.restore()
  }

  function paintBox(element: Element, look: Look, box: Box, opacity: number) {
    const { style, display, backdropFilter } = look
    const corner = style.borderTopLeftRadius
    const radius =
      corner === '0px' ? 0 : Math.min(lengthOf(corner.split(' ')[0]!, box.w), box.w / 2, box.h / 2)
    const blur = backdropFilter === 'none' ? null : /blur\(([\d.]+)px\)/.exec(backdropFilter)
    if (!ink && Number(blur?.[1]) > 0) blurBackdrop(ctx, box, radius, Number(blur![1]))
    ctx.globalAlpha = opacity
    if (!ink) {
      paintFill(style, box, radius)
      paintBorder(style, box, radius)
    }
    if (paintReplaced(element, style, box, radius)) return
    const isPage = element === root || element === doc.body || element === doc.documentElement
    const isClipping = display !== 'inline' && style.overflow !== 'visible' && !isPage
    if (isClipping) {
      ctx.save()
      roundBox(ctx, box, radius)
      ctx.clip()
    }
    paintChildren(element, look, opacity)
    if (isClipping) ctx.restore()
  }

  ctx.save()
  paint(root, lookOf(root), 1)
  // What is fixed to the window lies above the rest. More may be found on the way.
  for (const { element, look, opacity } of pinned) paint(element, look, opacity, undefined, true)
  ctx.restore()
}

/** The first visible background colour at or above an element. */
export function surfaceColorOf(element: Element | null): string {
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
 * Paints the page behind `host`: the part in `box`, whose corner becomes (0, 0), and `reach` pixels around it. Elements
 * with `data-glass-skip` are left out.
 */
export function paintPage(
  ctx: CanvasRenderingContext2D,
  host: Element,
  box: { left: number; top: number; width: number; height: number },
  reach: number,
  { onStale, beside = [], except, root }: PageOptions = {},
) {
  const { left, top, width, height } = box
  ctx.fillStyle = surfaceColorOf(host.parentElement)
  ctx.fillRect(-reach, -reach, width + 2 * reach, height + 2 * reach)
  drawDom(ctx, root ?? document.body, {
    origin: box,
    region: {
      left: left - reach,
      top: top - reach,
      right: left + width + reach,
      bottom: top + height + reach,
    },
    skip: (element) =>
      element === host ||
      beside.includes(element) ||
      element.hasAttribute('data-glass-skip') ||
      (except !== undefined && element.matches(except)),
    ...(onStale && { onStale }),
  })
}
