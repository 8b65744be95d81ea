import type { PaletteName } from './colors.ts'

export interface BeamConfig {
  id: string
  theme: 'dark' | 'light'
  palette: PaletteName
  sensitivity: number
  /** Above 0, the blobs are warped. */
  distortion: number
  coreIntensity: number
  scale: number
  rangeWidth: number
  rangeHeight: number
  /** The host's corner radius. */
  radius: number

  bandStrength: number
  bandWidth: number
  bandAberration: number
  /** Each the three components of a colour, as in "255, 120, 0". */
  bandColors: Record<'above' | 'mid' | 'core' | 'below', string>
  bandPosition: number
  bandOffset: number
  bandCurve: number
  bandSpread: number
  bandSkew: number
  bandTail: number
  bandTailOverflow: number
  bandTailPosition: number
  bandTailCurve: number
}

/** The glow of the listening strip. The island is black in both themes, and the words must stay readable over it. */
export const STRIP_BEAM: Omit<BeamConfig, 'id'> = {
  theme: 'dark',
  palette: 'ocean',
  sensitivity: 1,
  distortion: 6,
  coreIntensity: 0.3,
  scale: 0.6,
  rangeWidth: 1,
  rangeHeight: 0.3,
  radius: 18,
  bandStrength: 1.4,
  bandWidth: 0.4,
  bandAberration: 0.25,
  bandColors: { above: '167, 139, 250', mid: '125, 211, 252', core: '255, 255, 255', below: '56, 130, 246' },
  bandPosition: 0.7,
  bandOffset: 0,
  bandCurve: 2,
  bandSpread: 0.55,
  bandSkew: 0,
  bandTail: 0,
  bandTailOverflow: 12,
  bandTailPosition: 0.6,
  bandTailCurve: 2,
}
