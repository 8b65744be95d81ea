import { perDocument } from '../../kit/kernel/per-document.ts'

interface TextPlace {
  originX: number
  originY: number
  /** The document's language, for upper and lower case. */
  locale: string | undefined
  isVisible(rect: DOMRect): boolean
  /** Reused for every text. */
  range: Range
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

/** Sets the font of a canvas and returns its measures. */
function metricsOf(ctx: CanvasRenderingContext2D, font: string): FontMetrics {
  const fonts = knownFonts()
  ctx.font = font
  const known = fonts.get(font)
  if (known) return known
  const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent, width } = ctx.measureText(' ')
  if (fonts.size > MOST_FONTS) fonts.clear()
  const metrics = { ascent, descent, space: width }
  fonts.set(font, metrics)
  return metrics
}

/** Paints a text with its parent's style, wrapped as it is on the page. */
export function drawText(
  ctx: CanvasRenderingContext2D,
  node: Text,
  style: CSSStyleDeclaration,
  { originX, originY, locale, isVisible, range }: TextPlace,
  color = style.color,
) {
  const raw = node.data
  const collapsed = raw.replace(/\s+/g, ' ').trim()
  if (!collapsed) return
  const text = transformed(collapsed, style.textTransform, locale)
  range.selectNodeContents(node)
  const lines = [...range.getClientRects()].filter(({ width }) => width > 0.5)
  if (!lines.some(isVisible)) return

  const font = `${style.fontStyle} ${style.fontWeight} ${style.fontSize} ${style.fontFamily}`
  const { ascent, descent, space } = metricsOf(ctx, font)
  ctx.letterSpacing = style.letterSpacing === 'normal' ? '0px' : style.letterSpacing
  ctx.direction = style.direction === 'rtl' ? 'rtl' : 'ltr'
  ctx.textAlign = 'left'
  ctx.textBaseline = 'alphabetic'
  ctx.fillStyle = color

  const words = text.split(' ')
  for (const [i, box] of lines.entries()) {
    let line = words.shift() ?? ''
    if (i === lines.length - 1) line = [line, ...words].join(' ')
    else
      while (words.length > 0 && ctx.measureText(`${line} ${words[0]}`).width <= box.width + 1)
        line += ` ${words.shift()}`
    if (!line || !isVisible(box)) continue
    // White space at the start of an inline text takes room in its line.
    const isIndented =
      i === 0 &&
      ctx.direction === 'ltr' &&
      /^\s/.test(raw) &&
      box.width - ctx.measureText(line).width > space / 2
    const baseline = box.top - originY + (box.height - ascent - descent) / 2 + ascent
    ctx.fillText(line, box.left - originX + (isIndented ? space : 0), baseline)
  }
}
