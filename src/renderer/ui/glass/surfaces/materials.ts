import { perDocument } from '../../kit/kernel/per-document.ts'
import type { Optics, Rgb } from '../engine/lens.ts'

export type Tone = 'light' | 'dark'

const CLEAR = {
  rim: 15,
  refract: 26,
  dispersion: 0.14,
  gather: 0.2,
  shadowBlur: 9,
  shadowOffset: 3,
}

/** Clear glass on a light and on a dark page. The cover keeps a label legible on whatever lies behind. */
export const CLEAR_GLASS: Record<Tone, Optics> = {
  light: {
    ...CLEAR,
    tint: [0.985, 0.985, 0.99],
    cover: 0.7,
    edge: [1, 1, 1],
    edgeAlpha: 0.95,
    shadowAlpha: 0.2,
  },
  dark: {
    ...CLEAR,
    tint: [0.055, 0.06, 0.07],
    cover: 0.7,
    edge: [1, 1, 1],
    edgeAlpha: 0.5,
    shadowAlpha: 0.34,
  },
}

/** Glass in the colour of the text, for the chosen one of several. Its own text is in the colour of the page. */
export const INK_GLASS: Record<Tone, Partial<Optics>> = {
  light: { tint: [0.086, 0.094, 0.114], cover: 0.86, edgeAlpha: 0.5 },
  dark: { tint: [0.96, 0.96, 0.97], cover: 0.86, edgeAlpha: 0.95 },
}

/** The tone of an element's surroundings. */
export const toneOf = (element: Element): Tone =>
  getComputedStyle(element).colorScheme.includes('dark') ? 'dark' : 'light'

const colorProbe = perDocument((doc) =>
  Object.assign(doc.createElement('canvas'), { width: 1, height: 1 }).getContext('2d', {
    willReadFrequently: true,
  }),
)

/** The colour that a host with `data-glass-fill` brings, or nothing when its background is clear. */
export function fillOf(host: HTMLElement): { color: Rgb; tone: Tone } | undefined {
  const probe = colorProbe()
  if (!(probe && host.hasAttribute('data-glass-fill'))) return
  probe.fillStyle = getComputedStyle(host).backgroundColor
  probe.clearRect(0, 0, 1, 1)
  probe.fillRect(0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0, alpha = 0] = probe.getImageData(0, 0, 1, 1).data
  if (alpha <= 0.02 * 255) return
  const luminance = (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255
  return { color: [red / 255, green / 255, blue / 255], tone: luminance > 0.5 ? 'light' : 'dark' }
}
