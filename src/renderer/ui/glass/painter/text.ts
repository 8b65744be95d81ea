import { perDocument } from '../../kit/kernel/per-document.ts'
import type { Look } from './looks.ts'

export interface TextPlace {
  originX: number
  originY: number
  /** The document's language, for upper and lower case. */
  locale: string | undefined
  isVisible(rect: DOMRect): boolean
  /** Reused for every text. */
  range: Range
  /** How the canvas is set to write, or nothing where that isn't known. Setting it anew for each text takes time. */
  pen: Pen | undefined
}

interface Pen extends FontMetrics {
  font: string
  letterSpacing: string
  direction: string
}

function transformed(text: string, how: string, locale: string | undefined): string {
  if (how === 'uppercase') return text.toLocaleUpperCase(locale)
  if (how === 'lowercase') return text.toLocaleLowerCase(locale)
  return how === 'capitalize' ? text.replace(/(^|\s)\S/g, (start) => start.toUpperCase()) : text
}

interface FontMetrics {
  ascent: number
  descent: number
  /** The width of a space. */
  space: number
}

const MOST_FONTS = 100
const knownFonts = perDocument(() => new Map<string, FontMetrics>())

/** Returns the measures of the font that a canvas is set to. */
function metricsOf(ctx: CanvasRenderingContext2D, font: string): FontMetrics {
  const fonts = knownFonts()
  const known = fonts.get(font)
  if (known) return known
  const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent, width } = ctx.measureText(' ')
  if (fonts.size > MOST_FONTS) fonts.clear()
  const metrics = { ascent, descent, space: width }
  fonts.set(font, metrics)
  return metrics
}

/** Sets a canvas to write in a style. */
function setPen(ctx: CanvasRenderingContext2D, style: Look, last: Pen | undefined): Pen {
  const { letterSpacing, direction } = style
  const font = `${style.fontStyle} ${style.fontWeight} ${style.fontSize} ${style.fontFamily}`
  const isSameFont = font === last?.font
  if (isSameFont && letterSpacing === last.letterSpacing && direction === last.direction) return last
  if (!last) {
    ctx.textAlign = 'left'
    ctx.textBaseline = 'alphabetic'
  }
  if (!isSameFont) ctx.font = font
  if (letterSpacing !== last?.letterSpacing)
    ctx.letterSpacing = letterSpacing === 'normal' ? '0px' : letterSpacing
  if (direction !== last?.direction) ctx.direction = direction === 'rtl' ? 'rtl' : 'ltr'
  const { ascent, descent, space } = isSameFont ? last : metricsOf(ctx, font)
  return { font, letterSpacing, direction, ascent, descent, space }
}

/** Paints a text with its parent's style, wrapped as it is on the page. */
export function drawText(
  ctx: CanvasRenderingContext2D,
  node: Text,
  style: Look,
  place: TextPlace,
  color = style.color,
) {
  const { originX, originY, locale, isVisible, range } = place
  const raw = node.data
  const collapsed = raw.replace(/\s+/g, ' ').trim()
  if (!collapsed) return
  range.selectNodeContents(node)
  const rects = range.getClientRects()
  // Most texts have one line.
  const lines = rects.length === 1 ? [rects[0]!] : [...rects].filter(({ width }) => width > 0.5)
  if (!lines.some(isVisible)) return

  place.pen = setPen(ctx, style, place.pen)
  const { ascent, descent, space, direction } = place.pen
  ctx.fillStyle = color

  const text = transformed(collapsed, style.textTransform, locale)
  const words = lines.length > 1 ? text.split(' ') : [text]
  for (const [i, box] of lines.entries()) {
    let line = words.shift() ?? ''
    if (i === lines.length - 1) line = [line, ...words].join(' ')
    else
      while (words.length > 0 && ctx.measureText(`${line} ${words[0]}`).width <= box.width + 1)
        line += ` ${words.shift()}`
    if (!line || !isVisible(box)) continue
    // White space at the start of an inline text takes room in its line.
    const isIndented =
      i === 0 && direction === 'ltr' && /^\s/.test(raw) && box.width - ctx.measureText(line).width > space / 2
    const baseline = box.top - originY + (box.height - ascent - descent) / 2 + ascent
    ctx.fillText(line, box.left - originX + (isIndented ? space : 0), baseline)
  }
}
