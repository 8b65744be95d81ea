/**
 * Draws a small icon that tells who acted: a rounded outline with two eyes for one kind, and five
 * coloured squares for the others. Screen readers skip it.
 */
const SIDE = 'h2.6v2.6h-2.6z'
/**
 * Each corner becomes a closed subpath such as "M11.5 3.5h2.6v2.6h-2.6z", so one path element
 * draws all five squares.
 */
const SQUARES = ['11.5 3.5', '3.5 7.5', '7.5 7.5', '3.5 11.5', '11.5 11.5']
  .map((corner) => `M${corner}${SIDE}`)
  .join('')

/** Who did something: Jarn, the advisor, or anybody else. */
export const ActorGlyph = ({ kind }: { kind: 'jarn' | 'cto' | 'other' }) => (
  <svg viewBox="0 0 18 18" width="18" height="18" aria-hidden="true">
    {kind === 'jarn' ? (
      <g fill="#38bdf8">
        <rect
          x="2.4"
          y="4.4"
          width="13.2"
          height="9.2"
          rx="4.6"
          fill="none"
          stroke="#38bdf8"
          strokeWidth="1.75"
        />
        <rect x="1" y="7.5" width="1.6" height="3" rx="0.8" />
        <rect x="15.4" y="7.5" width="1.6" height="3" rx="0.8" />
        <circle cx="6.9" cy="9" r="1.15" />
        <circle cx="11.1" cy="9" r="1.15" />
      </g>
    ) : (
      <path d={SQUARES} fill={kind === 'cto' ? '#a78bfa' : '#34d399'} shapeRendering="crispEdges" />
    )}
  </svg>
)
