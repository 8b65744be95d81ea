/*
 * Draws the logo of a provider by its id. An id is first mapped to the one whose logo it shares,
 * then looked up among the marks of the connected services, and then among the icons listed here.
 * Colours too pale or too dark to read give way to the text colour.
 */
import {
  type SimpleIcon,
  siAuth0,
  siBitbucket,
  siClerk,
  siConvex,
  siCypress,
  siFirebase,
  siFlydotio,
  siJest,
  siLemonsqueezy,
  siPaddle,
  siPlanetscale,
  siPlausibleanalytics,
  siRailway,
  siRender,
  siVitest,
} from 'simple-icons'
import { MARKS } from '../../../../shared/icons/marks/connector-mark.tsx'
import { MarkBox } from '../../../../shared/icons/marks/tile.tsx'

/** The providers that are not among the connected services. */
const LOGOS: Record<string, SimpleIcon> = {
  auth0: siAuth0,
  bitbucket: siBitbucket,
  clerk: siClerk,
  convex: siConvex,
  cypress: siCypress,
  firebase: siFirebase,
  fly: siFlydotio,
  jest: siJest,
  lemonsqueezy: siLemonsqueezy,
  paddle: siPaddle,
  planetscale: siPlanetscale,
  plausible: siPlausibleanalytics,
  railway: siRailway,
  render: siRender,
  vitest: siVitest,
}

/**
 * Products that show the logo of their parent. Both functions below must apply it, or the check
 * and the drawing would disagree.
 */
const SAME_LOGO: Record<string, string> = { 'cloudflare-pages': 'cloudflare', 'vercel-analytics': 'vercel' }

/**
 * Both limits are exclusive and apply whatever the theme is.
 */
const PALEST = 0.8
const DARKEST = 0.2

/** From 0 for black to 1 for white. */
const brightnessOf = (hex: string) =>
  [0.3, 0.59, 0.11].reduce(
    (sum, share, at) => sum + (share * Number.parseInt(hex.slice(at * 2, at * 2 + 2), 16)) / 255,
    0,
  )

/** The logo of a provider, such as a host or a database; nothing when there is none. */
export function ProviderMark({ id }: { id: string }) {
  const key = SAME_LOGO[id] ?? id
  const Mark = MARKS.get(key)
  if (Mark) return <Mark />
  const logo = LOGOS[key]
  if (!logo) return null
  const brightness = brightnessOf(logo.hex)
  // Red "FF0000" has a brightness of 0.3 and keeps its colour. Yellow "FFFF00" comes to 0.3 + 0.59
  // = 0.89 and is drawn in the text colour, as is blue "0000FF" with 0.11.
  const isReadable = brightness > DARKEST && brightness < PALEST
  return (
    <MarkBox>
      <path d={logo.path} fill={isReadable ? `#${logo.hex}` : 'var(--text)'} />
    </MarkBox>
  )
}

/**
 * Lets a caller choose another picture beforehand, since the component itself would silently
 * render nothing.
 */
export const hasProviderMark = (id: string): boolean => {
  const key = SAME_LOGO[id] ?? id
  return MARKS.has(key) || key in LOGOS
}
