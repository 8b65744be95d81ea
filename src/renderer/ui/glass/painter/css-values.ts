/** Splits at the separators that stand outside parentheses. */
export function splitTop(text: string, separator: ',' | ' '): string[] {
  const pieces: string[] = []
  let depth = 0
  let from = 0
  for (let i = 0; i <= text.length; i += 1) {
    const char = text[i]
    if (char === '(') depth += 1
    else if (char === ')') depth -= 1
    else if (i === text.length || (char === separator && depth === 0)) {
      const piece = text.slice(from, i).trim()
      if (piece) pieces.push(piece)
      from = i + 1
    }
  }
  return pieces
}

/** A length in pixels, or a share of `span`. */
export const lengthOf = (token: string, span: number) =>
  ((Number.parseFloat(token) || 0) * (token.endsWith('%') ? span : 100)) / 100

/** One axis of a position, within the free space between a container and an item. */
function along(token: string | undefined, free: number): number {
  if (!token) return free / 2
  const mixed = /^calc\((-?[\d.]+)% ([+-]) ([\d.]+)px\)$/.exec(token)
  if (mixed) return (free * Number(mixed[1])) / 100 + Number(mixed[3]) * (mixed[2] === '-' ? -1 : 1)
  if (/^-?[\d.]/.test(token)) return lengthOf(token, free)
  if (token === 'left' || token === 'top') return 0
  return token === 'right' || token === 'bottom' ? free : free / 2
}

export function placeOf(position: string, freeX: number, freeY: number) {
  const [x, y] = splitTop(position, ' ')
  return { x: along(x, freeX), y: along(y, freeY) }
}

const ZERO_ALPHA = /^rgba\([^/]*,\s*0(\.0+)?\)$|\/\s*0(\.0+)?%?\s*\)$/

export const isVisibleColor = (color: string) =>
  // The first is how browsers write "transparent". It stands for most elements.
  color !== 'rgba(0, 0, 0, 0)' && color !== '' && color !== 'transparent' && !ZERO_ALPHA.test(color)

/** The same colour, fully transparent, so that a gradient fades without going grey. */
export function clearOf(color: string): string {
  const legacy = /^rgba?\(([^,]+),([^,]+),([^,)]+)/.exec(color)
  if (legacy) return `rgba(${legacy[1]},${legacy[2]},${legacy[3]}, 0)`
  const modern = /^([a-z-]+\([^/)]+)/.exec(color)
  return modern ? `${modern[1]!.trim()} / 0)` : color
}
