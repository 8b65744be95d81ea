import type { Rgb, WaveStyle } from './wave/style.ts'

/** Where a sweep starts: at a side of the window, or at the point itself. */
export type SweepFrom = 'top' | 'bottom' | 'left' | 'right' | 'center'

/** colour(t) = a + b * cos(2π(c * t + d)), for each channel from 0 to 1. */
export interface CosinePalette {
  a: Rgb
  b: Rgb
  c: Rgb
  d: Rgb
}

export interface SweepSettings {
  look: 'wave' | 'band'
  /** Changes to the style of the wave. */
  wave: Partial<WaveStyle>
  from: SweepFrom
  colors: readonly Rgb[]
  palette: CosinePalette
  /** How long the page gathers while the work is pending, with a pause added, and how far. */
  gather: number
  beat: number
  hold: number
  /** How far the page gathers before it turns, and how long that takes from rest. */
  strike: number
  snap: number
  /** How far the kept element shrinks with the page. */
  sink: number
  /** How long the wave takes to let go of the gathered page. */
  letGo: number
  /** How long the band takes to cross the page, to come up to its strength, and to let go of the page. */
  run: number
  ramp: number
  release: number
  /** The share of its way that the band shows while the page gathers. */
  peek: number
  /** The strength of the ripple that runs through the page, and how long it takes. */
  ripple: number
  rippleRun: number
  /** How far the band bows back at its ends, as a share of its way. */
  curve: number
  alpha: number
  /** How narrow the band is, how bright its wake, how long that is in pixels, and how much the band swells. */
  tight: number
  brightness: number
  wake: number
  swell: number
  /** How far the page darkens while it gathers. */
  dusk: number
}

/** Durations are milliseconds. */
export const SWEEP: SweepSettings = {
  look: 'wave',
  wave: {},
  from: 'top',
  colors: [],
  palette: {
    a: [0.3868, 0.4775, 0.9051],
    b: [0.3987, 0.2431, 0.0931],
    c: [0.5, 0.5, 0.5],
    d: [0.4333, 0.0268, 0.7671],
  },
  gather: 1500,
  beat: 0,
  hold: 1.35,
  strike: 1.8,
  snap: 700,
  sink: 0,
  letGo: 240,
  run: 1700,
  ramp: 140,
  release: 1200,
  peek: 0.08,
  ripple: 1,
  rippleRun: 900,
  curve: 0.4,
  alpha: 1.1,
  tight: 15,
  brightness: 1.8,
  wake: 600,
  swell: 0.3,
  dusk: 0,
}

export interface SweepOptions extends Partial<SweepSettings> {
  /** The point of the window towards which the page gathers. */
  at: { x: number; y: number }
  /** The page gathers until this settles. */
  work: Promise<unknown>
  /** An element that stays above the sweep, such as the control that the user pressed. */
  keep?: Element
  /** Changes the page. It is called exactly once if the sweep plays. */
  change(): unknown
}
