/**
 * Draws a small airline mark as inline SVG. AirlineBadge picks one of three shape components by
 * the airline's name and puts it in a 24 by 24 view box, which sets the units of the shapes'
 * coordinates.
 */
const Globe = () => (
  <>
    <circle cx="12" cy="12" r="10.500" fill="#1d4fa3" stroke="#0c2a5c" />
    <path
      d="M12 2v20M12 2c-8 5-8 15 0 20M12 2c8 5 8 15 0 20M3 8h18M2 12h20M3 16h18"
      fill="none"
      stroke="#a9c8f5"
    />
  </>
)

/**
 * The coloured bands run past the outline, and the clip path cuts them to the heart.
 */
const Heart = () => (
  <>
    <clipPath id="heart">
      <path d="M12 21.500C5 16.500 1.500 12.500 1.500 8.200 1.500 4.800 4 2.500 7 2.500c2.100 0 3.900 1.200 5 3 1.100-1.800 2.900-3 5-3 3 0 5.500 2.300 5.500 5.700 0 4.300-3.500 8.300-10.500 13.300Z" />
    </clipPath>
    <g clipPath="url(#heart)">
      <path fill="#2b52be" d="M0 0h24v24H0Z" />
      <path fill="#d62c34" d="m13 0 11 11v6L7 0Z" />
      <path fill="#f9b62d" d="M7 0 24 17v6L1 0Z" />
    </g>
  </>
)

const Triangle = () => (
  <>
    <path fill="#7c0f22" d="m12 15 10 6H2Z" />
    <path fill="#d9233c" d="M12 3v12L2 21Z" />
    <path fill="#a5172d" d="m12 3 10 18-10-6Z" />
  </>
)

export function AirlineBadge({ airline }: { airline: string }) {
  // The names must match exactly. Any other name gets Triangle, as Delta does.
  const Mark = airline === 'United' ? Globe : airline === 'Southwest' ? Heart : Triangle
  return (
    <svg width="24" height="24" viewBox="0 0 24 24" aria-hidden="true">
      <Mark />
    </svg>
  )
}
