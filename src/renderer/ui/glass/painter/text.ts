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

/** Paints a text with its parent's style, wrapped as it is on the page. */
export function drawText(
  ctx: CanvasRenderingContext2D,
  node: Text,
  style: CSSStyleDeclaration,
  { originX, originY, locale, isVisible, range }: TextPlace,
) {
  const raw = node.data
  const text = transformed(raw.replace(/\s+/g, ' ').trim(), style.textTransform, locale)
  if (!text) return
  range.selectNodeContents(node)
  const lines = [...range.getClientRects()].filter(({ width }) => width > 0.5)
  if (!lines.some(isVisible)) return

  ctx.font = `${style.fontStyle} ${style.fontWeight} ${style.fontSize} ${style.fontFamily}`
  ctx.letterSpacing = style.letterSpacing === 'normal' ? '0px' : style.letterSpacing
  ctx.direction = style.direction === 'rtl' ? 'rtl' : 'ltr'
  ctx.textAlign = 'left'
  ctx.textBaseline = 'alphabetic'
  ctx.fillStyle = style.color
  const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = ctx.measureText(text)
  const space = ctx.measureText(' ').width

  const words = text.split(' ')
  for (const [i, box] of lines.entries()) {
    let line = words.shift() ?? ''
    const isLast = i === lines.length - 1
    while (words.length > 0 && (isLast || ctx.measureText(`${line} ${words[0]}`).width <= box.width + 1))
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
