/** How the page moves around a point. Lengths are CSS pixels. */
export const GATHER = {
  /** The length that the lean is measured by. */
  span: 420,
  /** How far the field reaches, in spans. */
  reach: 1.15,
  /** Where the crest of a ripple starts, as a share of the reach. */
  peek: 0.08,
  /** Half the width of the crest. */
  tight: 28,
  pull: 0.16,
  /** The share of the span over which the pull fades. */
  falloff: 0.45,
  haze: 16,
  crest: 22,
  trough: 8,
  wake: 14,
  split: 2,
}

/** The least distortion that can be seen. */
const SHOWS = 0.19

/** The distance from the point beyond which a lean without a ripple shows nothing. */
export function shownReach(gather: number, haze: number, reach: number): number {
  const pull = Math.abs(gather) * GATHER.pull
  const blur = Math.abs(haze) * GATHER.haze
  const fade = GATHER.falloff * GATHER.span
  const most = (far: number) => far * pull * Math.exp(-far / fade) + blur * Math.exp((-2 * far) / fade)
  // The pull is strongest at the length of its fade, and the haze begins 48 pixels from the point.
  if ((pull * fade) / Math.E + blur * Math.exp(-96 / fade) < SHOWS) return 0
  if (most(reach) >= SHOWS) return reach
  let near = Math.min(fade, reach)
  if (most(near) < SHOWS) return near
  let far = reach
  for (let turn = 0; turn < 24; turn += 1) {
    const middle = (near + far) / 2
    if (most(middle) >= SHOWS) near = middle
    else far = middle
  }
  return far
}
