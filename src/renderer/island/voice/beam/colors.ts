/**
 * Turns lists of bare hex digits into `rgb(r, g, b)` strings once, when the module loads, and
 * keeps them by palette and theme. The result has the opaque form that `rgbWithAlpha` recognises,
 * so a translucent variant can be made later by rewriting the text alone. `parseCssRgb` does the
 * number work and is usable above its own definition because function declarations are hoisted.
 */
type Palette = Record<'dark' | 'light', string[]>

/**
 * Entries are three or six digits without `#`, with exactly one space between them. `f472b6`
 * becomes `rgb(244, 114, 182)`.
 */
const fromHex = (colors: string) =>
  colors.split(' ').map((hex) => `rgb(${parseCssRgb(`#${hex}`)?.join(', ')})`)
const palette = (dark: string, light: string): Palette => ({ dark: fromHex(dark), light: fromHex(light) })

export const VOICE_BEAM_PALETTES = {
  colorful: palette(
    'f472b6 38bdf8 a78bfa 4ade80 fb923c 818cf8 2dd4bf',
    'facc15 7dd3fc a855f7 f472b6 fdba74 c4b5fd a5f3fc',
  ),
  mono: palette(
    'e5e5e5 d4d4d4 f5f5f5 c4c4c4 dedede b8b8b8 ededed',
    '404040 525252 262626 5e5e5e 383838 6b6b6b 303030',
  ),
  ocean: palette(
    '3b82f6 22d3ee 8b5cf6 60a5fa 06b6d4 6366f1 38bdf8',
    '1d4ed8 0e7490 6d28d9 2563eb 155e75 4338ca 0369a1',
  ),
  sunset: palette(
    'fb923c f87171 f472b6 fdba74 ef4444 fb7185 f97316',
    'c2410c b91c1c be185d ea580c 991b1b be123c 9a3412',
  ),
  forest: palette(
    '4ade80 2dd4bf a3e635 22c55e 34d399 84cc16 14b8a6',
    '15803d 0f766e 4d7c0f 166534 047857 3f6212 115e59',
  ),
  candy: palette(
    'f472b6 e879f9 c084fc f9a8d4 d946ef a855f7 ec4899',
    'be185d a21caf 7e22ce db2777 86198f 6b21a8 9d174d',
  ),
  ice: palette(
    'bae6fd cffafe dbeafe a5f3fc e0f2fe bfdbfe c7d2fe',
    '38bdf8 22d3ee 60a5fa 06b6d4 0ea5e9 3b82f6 818cf8',
  ),
  gold: palette(
    'fbbf24 fde047 f59e0b fcd34d facc15 fde68a eab308',
    'b45309 a16207 92400e d97706 854d0e ca8a04 78350f',
  ),
}

export type PaletteName = keyof typeof VOICE_BEAM_PALETTES

/** Reads a hex colour of three or six digits, or the first three numbers of `rgb(` or `rgba(`. */
function parseCssRgb(text: string): number[] | null {
  const color = text.trim()
  const hex = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(color)?.[1]
  if (hex) {
    // Each digit of the short form is doubled, so `f80` reads as ff, 88 and 00, which gives 255,
    // 136 and 0.
    const pairs = hex.length === 3 ? [...hex].map((digit) => digit + digit) : hex.match(/../g)!
    return pairs.map((pair) => Number.parseInt(pair, 16))
  }
  // The pattern has no end anchor, so an alpha after the third number is ignored.
  const numbers = /^rgba?\(\s*([\d.]+)\s*,\s*([\d.]+)\s*,\s*([\d.]+)/i.exec(color)
  return numbers?.slice(1).map((number) => Math.round(Number(number))) ?? null
}

/** Changes only a colour that is written as `rgb(`. */
export const rgbWithAlpha = (color: string, alpha: number) =>
  color.replace(/^rgb\((\s*[\d.]+\s*,\s*[\d.]+\s*,\s*[\d.]+\s*)\)$/, `rgba($1, ${alpha.toFixed(2)})`)
