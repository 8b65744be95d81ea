export type Rgb = readonly [number, number, number]

export interface WavePalette {
  /** The colours along the rim. */
  colors: readonly Rgb[]
  /** The light before the front and behind it. */
  ahead: Rgb
  behind: Rgb
}

/** An arc that runs upwards, one that runs to the right, or a ring. */
export type WaveType = 'vertical' | 'horizontal' | 'center'

/** Lengths are in points of the wave's area, times in seconds. */
export interface WaveStyle {
  type: WaveType
  /** The time in which the wave gathers before its launch. */
  anticipation: number
  /** The time that the front takes to cross the page. */
  travel: number
  /** Added to half the source's thickness, gives the radius of the launch. */
  launchGap: number
  /** When the rim starts to clear, counted from the launch. */
  linger: number
  rimFade: number
  /** How fast the page behind the front comes to rest. */
  returnSpeed: number
  /** How far the gathering pulls the page. */
  pull: number
  /** How far out the front begins before the gathering draws it in. */
  inhale: number
  gatherGlow: number
  gatherDots: number
  /** How far the front shifts the page, and over which width. */
  amplitude: number
  lensWidth: number
  /** How far the front separates the colours. */
  aberration: number
  swell: number
  blur: number
  blurAhead: number
  blurBehind: number
  /** How far the light reaches before the front and behind it, and how strong it is. */
  lead: number
  tail: number
  strength: number
  rimWidth: number
  rimUnevenness: number
  rimStrength: number
  rimSoftness: number
  /** The corners of the panel along which the rim runs. */
  cornerRadius: number
  rimPulse: number
  hairlineWidth: number
  hairlineOpacity: number
  hairlineWhite: number
  hairlineLinger: number
  hairlineFade: number
  particleCount: number
  particleSize: number
  particleReach: number
  particleFlight: number
  particleGap: number
  particleLife: number
  particleSpread: number
  palette: WavePalette
  /** The control points of the front's easing, when it has one of its own. */
  easeX1?: number
  easeY1?: number
  easeX2?: number
  easeY2?: number
}

export const PALETTES = {
  colorful: {
    colors: [
      [255, 201, 21],
      [126, 196, 255],
      [180, 40, 230],
      [235, 100, 160],
      [255, 176, 122],
      [154, 160, 255],
      [127, 217, 238],
    ],
    ahead: [255, 122, 182],
    behind: [90, 190, 255],
  },
  green: {
    colors: [
      [53, 186, 0],
      [140, 235, 90],
      [0, 196, 110],
      [190, 250, 130],
      [40, 160, 60],
      [110, 225, 160],
      [90, 210, 40],
    ],
    ahead: [196, 255, 120],
    behind: [0, 150, 70],
  },
} satisfies Record<string, WavePalette>

const ARC: Omit<WaveStyle, 'type'> = {
  anticipation: 0.5,
  travel: 2.28,
  launchGap: 0,
  linger: -0.35,
  rimFade: 3.03,
  returnSpeed: 1.45,
  pull: 24,
  inhale: 56,
  gatherGlow: 0.33,
  gatherDots: 1,
  amplitude: 34,
  lensWidth: 150,
  aberration: 0.78,
  swell: 22,
  blur: 18,
  blurAhead: 90,
  blurBehind: 240,
  lead: 130,
  tail: 300,
  strength: 0.92,
  rimWidth: 14,
  rimUnevenness: 1,
  rimStrength: 0.82,
  rimSoftness: 343,
  cornerRadius: 62,
  rimPulse: 0.6,
  hairlineWidth: 1.5,
  hairlineOpacity: 0.9,
  hairlineWhite: 0.95,
  hairlineLinger: 0.47,
  hairlineFade: 3,
  particleCount: 64,
  particleSize: 1.8,
  particleReach: 150,
  particleFlight: 30,
  particleGap: 24,
  particleLife: 2.19,
  particleSpread: 1,
  palette: PALETTES.colorful,
}

const RING: Partial<WaveStyle> = {
  anticipation: 0.25,
  travel: 3.43,
  rimFade: 2.51,
  pull: 14.4,
  inhale: 33.6,
  gatherGlow: 0,
  gatherDots: 0,
  amplitude: 20.4,
  lensWidth: 90,
  aberration: 0,
  swell: 13.2,
  blur: 10.8,
  blurAhead: 54,
  blurBehind: 144,
  lead: 78,
  tail: 180,
  strength: 0.6,
  rimStrength: 0.6,
  rimSoftness: 205.8,
  cornerRadius: 48,
  hairlineLinger: 0.96,
  particleCount: 89,
  particleReach: 90,
  particleFlight: 18,
  particleGap: 11,
  particleLife: 3.93,
  particleSpread: 0.64,
  palette: PALETTES.green,
}

export const defaultStyle = (type: WaveType): WaveStyle => ({
  ...ARC,
  ...(type === 'center' && RING),
  type,
})

/** How long the wave lasts, in seconds. */
export const duration = (style: WaveStyle): number =>
  style.anticipation +
  Math.max(
    0.6 * style.travel,
    style.linger + style.rimFade,
    style.linger + style.hairlineLinger + style.hairlineFade,
    style.particleLife,
  )
