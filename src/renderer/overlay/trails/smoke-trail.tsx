/*
 * Draws a line of points as smoke by stacking three strokes of the same path, two of them
 * distorted and blurred by SVG filters. A polyline has one width and one opacity along its whole
 * length, so chunksOf cuts the path into pieces, and each layer works out both values from a
 * piece's t. Towards the new end the smoke gets narrower and denser.
 */
import type { Point } from '../../../shared/desktop/frame.ts'
import { classNames } from '../../shared/class-names.ts'
import { prefersReducedMotion } from '../../shared/reduced-motion.ts'

const SMOKE_CHUNKS = 8

/** From back to front. `t` runs from the old end of the trail to 1 at its new end. */
const LAYERS = [
  {
    filter: 'url(#jarn-smoke)',
    stroke: '#7CC8FF',
    // For 17 points t goes from 0.125 to 1, so the width falls from 32.5 to 22 while the opacity
    // rises from about 0.07 to 0.22.
    width: (t: number) => 34 - 12 * t,
    opacity: (t: number) => 0.05 + 0.17 * t,
  },
  {
    filter: 'url(#jarn-smoke-soft)',
    stroke: '#3FAAF6',
    width: (t: number) => 14 - 4 * t,
    opacity: (t: number) => 0.06 + 0.3 * t,
  },
  { filter: undefined, stroke: '#CFEBFF', width: () => 4, opacity: (t: number) => 0.55 * t * t },
]

/** Neighbouring chunks share a point. */
function chunksOf(points: readonly Point[]) {
  // Counts the segments between points, not the points: 3 points give 2 chunks. Fewer than two
  // points give none.
  const count = Math.min(SMOKE_CHUNKS, points.length - 1)
  // Rounding up can use the points early. 11 points have 10 segments, so the size is 2 and five
  // chunks hold them all; the other three get one point or none, and the filter drops them.
  const size = Math.ceil((points.length - 1) / count)
  return Array.from({ length: count }, (_, i) => ({
    t: (i + 1) / count,
    part: points.slice(i * size, (i + 1) * size + 1),
  }))
    .filter(({ part }) => part.length >= 2)
    .map(({ t, part }) => ({ t, line: part.map(({ x, y }) => `${x},${y}`).join(' ') }))
}

interface SmokeTrailProps {
  /** Oldest first. */
  points: readonly Point[]
  /**
   * Adds the fading variant of the class; taking the trail away afterwards is up to the caller.
   */
  fading: boolean
  className?: string
}

/** The path of a pointing gesture, as a wisp of smoke. */
export function SmokeTrail({ points, fading, className = 'jarn-overlay-swirl-trail' }: SmokeTrailProps) {
  const chunks = chunksOf(points)
  return (
    <svg className={classNames(className, fading && `${className}--fading`)} aria-hidden="true">
      <filter id="jarn-smoke" x="-30%" y="-30%" width="160%" height="160%">
        <feTurbulence type="fractalNoise" baseFrequency="0.018 0.028" numOctaves={2} seed={3}>
          {!prefersReducedMotion() && (
            <animate
              attributeName="baseFrequency"
              values="0.018 0.028;0.024 0.02;0.018 0.028"
              dur="6s"
              repeatCount="indefinite"
            />
          )}
        </feTurbulence>
        <feDisplacementMap in="SourceGraphic" scale={22} xChannelSelector="R" yChannelSelector="G" />
        <feGaussianBlur stdDeviation={5} />
      </filter>
      <filter id="jarn-smoke-soft" x="-20%" y="-20%" width="140%" height="140%">
        <feTurbulence type="fractalNoise" baseFrequency="0.04" numOctaves={1} seed={9} />
        <feDisplacementMap in="SourceGraphic" scale={8} xChannelSelector="R" yChannelSelector="G" />
        <feGaussianBlur stdDeviation={1.6} />
      </filter>
      {LAYERS.map(({ filter, stroke, width, opacity }) => (
        <g
          key={stroke}
          filter={filter}
          stroke={stroke}
          fill="none"
          strokeLinecap="round"
          strokeLinejoin="round"
        >
          {chunks.map(({ t, line }) => (
            <polyline key={t} points={line} strokeWidth={width(t)} opacity={opacity(t)} />
          ))}
        </g>
      ))}
    </svg>
  )
}
