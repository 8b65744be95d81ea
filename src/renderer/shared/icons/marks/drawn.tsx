/*
 * Holds the logos that need more than one flat path: several colours, a gradient, a stroke or a
 * ground behind the path. Each is drawn in a `MarkBox` or on a `Tile`, and the view box sets the
 * margin around it.
 */
import { useId } from 'react'
import { siAirtable, siClickup, siGumroad } from 'simple-icons'
import { GoogleMark as GoogleLetter } from '../../sign-in/provider-marks.tsx'
import { MarkBox, Tile } from './tile.tsx'

/**
 * Adds 2 units on each side of a 24-unit logo, which then fills 24/28, or about 86%, of the box.
 */
const WITH_MARGIN = '-2 -2 28 28'

/**
 * Runs from the bottom left to the top right, as y goes from 1 to 0.
 */
const Gradient = ({ id, from, to }: Record<'id' | 'from' | 'to', string>) => (
  <linearGradient id={id} x1="0" y1="1" x2="1" y2="0">
    <stop stopColor={from} />
    <stop offset="1" stopColor={to} />
  </linearGradient>
)

export const GoogleMark = () => (
  <MarkBox viewBox="-1 -1 18 18">
    <GoogleLetter />
  </MarkBox>
)

/**
 * The squares span 0 to 21 and the view box -3 to 24, which leaves 3 units on each side.
 */
export const MicrosoftMark = () => (
  <MarkBox viewBox="-3 -3 27 27">
    <path d="M0 0h10v10H0Z" fill="#f25022" />
    <path d="M11 0h10v10H11Z" fill="#7fba00" />
    <path d="M0 11h10v10H0Z" fill="#00a4ef" />
    <path d="M11 11h10v10H11Z" fill="#ffb900" />
  </MarkBox>
)

export function AirtableMark() {
  // Ids are shared by the whole page. With a fixed one, a second copy of the mark would refer to
  // the first copy's clip and break if that were hidden or removed.
  const clip = useId()
  return (
    <MarkBox viewBox={WITH_MARGIN}>
      <clipPath id={clip}>
        <path d={siAirtable.path} />
      </clipPath>
      <g clipPath={`url(#${clip})`}>
        <path d="M0 0h24v24H0Z" fill="#fcb400" />
        <path d="M12 11.8 24 7v17H12Z" fill="#18bfff" />
        <path d="M12 11.8 0 7v17h12Z" fill="#f82b60" />
      </g>
    </MarkBox>
  )
}

export function ClickUpMark() {
  const gradient = useId()
  return (
    <MarkBox viewBox={WITH_MARGIN}>
      <Gradient id={gradient} from="#8930fd" to="#ff5aa8" />
      <path d={siClickup.path} fill={`url(#${gradient})`} />
    </MarkBox>
  )
}

export function CanvaMark() {
  const gradient = useId()
  return (
    <MarkBox>
      <Gradient id={gradient} from="#7d2ae7" to="#00c4cc" />
      <circle cx="12" cy="12" r="11" fill={`url(#${gradient})`} />
      <path
        d="M15.5 8.5C14 5 8 7.5 8 13c0 5 6 5 8 1"
        fill="none"
        stroke="#fff"
        strokeWidth="1.8"
        strokeLinecap="round"
      />
    </MarkBox>
  )
}

export const RampMark = () => (
  <MarkBox>
    <circle cx="12" cy="12" r="11" fill="#e4f222" />
    <path d="M5.5 16.5c5 0 8.5-4 8.5-10l2.5 2c0 5-4.5 8-11 8Zm6 0 3-1.8h2l2 1.8Z" fill="#1c1b17" />
  </MarkBox>
)

export const ChargebeeMark = () => (
  <MarkBox viewBox={WITH_MARGIN}>
    <path d="M0 12 22 6V0H12Zm0 0 22 6v6H12Z" fill="#ff3300" />
  </MarkBox>
)

/**
 * Four half circles of radius 1.5, 3, 4.5 and 6 form the spiral. Their ends lie on y = 12, at x =
 * 15, 9, 18 and 6.
 */
export const GranolaMark = () => (
  <Tile fill="#b2c248">
    <path
      d="M12 12a1.5 1.5 0 0 1 3 0 3 3 0 0 1-6 0 4.5 4.5 0 0 1 9 0 6 6 0 0 1-12 0"
      fill="none"
      stroke="#1e1e1e"
      strokeWidth="1.3"
      strokeLinecap="round"
    />
  </Tile>
)

export const GumroadMark = () => (
  <MarkBox viewBox="-1 -1 26 26">
    <circle cx="12" cy="12" r="12.7" />
    <path d={siGumroad.path} fill={`#${siGumroad.hex}`} />
  </MarkBox>
)

/**
 * The four pieces meet at (13, 12), so moving that point means editing every path.
 */
export const GooglePlayMark = () => (
  <MarkBox>
    <path d="M3.5 2 13 12l-9.5 10Z" fill="#4285f4" />
    <path d="m3.5 2 12.7 7L13 12Z" fill="#34a853" />
    <path d="m3.5 22 12.7-7L13 12Z" fill="#ea4335" />
    <path d="m16.2 9 5.3 3-5.3 3L13 12Z" fill="#fbbc04" />
  </MarkBox>
)
