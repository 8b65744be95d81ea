/*
 * Turns single-path logos of the simple-icons package into mark components. `simpleMark` takes a
 * logo's path and brand colour from the table, applies the exceptions below it and returns a
 * component with the colour built in. The stylesheet's theme picks between the light and dark
 * colour.
 */
import {
  siAppstore,
  siAsana,
  siAtlassian,
  siBox,
  siCalendly,
  siCloudflare,
  siDropbox,
  siFigma,
  siGithub,
  siGitlab,
  siGmail,
  siGooglecalendar,
  siGoogledrive,
  siHubspot,
  siIntercom,
  siLinear,
  siMiro,
  siMixpanel,
  siModelcontextprotocol,
  siNeon,
  siNetlify,
  siNotion,
  siObsidian,
  siPaypal,
  siPosthog,
  siResend,
  siRevenuecat,
  siSentry,
  siShopify,
  siSpotify,
  siSquare,
  siStripe,
  siSupabase,
  siTodoist,
  siVercel,
  siWebflow,
  siWix,
  siZapier,
  siZoom,
} from 'simple-icons'
import { MarkBox } from './tile.tsx'

/**
 * The keys are the icon keys of the services, and `SimpleKey` and the `MARKS` table are derived
 * from them. A logo added here needs no other entry unless its colour needs an exception.
 */
export const SIMPLE_ICONS = {
  appstore: siAppstore,
  asana: siAsana,
  atlassian: siAtlassian,
  box: siBox,
  calendly: siCalendly,
  cloudflare: siCloudflare,
  dropbox: siDropbox,
  figma: siFigma,
  github: siGithub,
  gitlab: siGitlab,
  gmail: siGmail,
  googlecalendar: siGooglecalendar,
  googledrive: siGoogledrive,
  hubspot: siHubspot,
  intercom: siIntercom,
  linear: siLinear,
  miro: siMiro,
  mixpanel: siMixpanel,
  mcp: siModelcontextprotocol,
  neon: siNeon,
  netlify: siNetlify,
  notion: siNotion,
  obsidian: siObsidian,
  paypal: siPaypal,
  posthog: siPosthog,
  resend: siResend,
  revenuecat: siRevenuecat,
  sentry: siSentry,
  shopify: siShopify,
  spotify: siSpotify,
  square: siSquare,
  stripe: siStripe,
  supabase: siSupabase,
  todoist: siTodoist,
  vercel: siVercel,
  webflow: siWebflow,
  wix: siWix,
  zapier: siZapier,
  zoom: siZoom,
}

type SimpleKey = keyof typeof SIMPLE_ICONS

/** Black logos, which are drawn in the text's colour so that they read in both themes. */
const INK_MARKS: SimpleKey[] = ['notion', 'vercel', 'github', 'mcp', 'posthog', 'resend', 'square']

/** For brand colours that are too pale for the light theme. */
const CONNECTOR_BRAND: Partial<Record<SimpleKey, string>> = { intercom: '#1f8ded' }

/**
 * Replacements for the dark theme only. A key without one keeps its light colour there.
 */
const CONNECTOR_BRAND_DARK: Partial<Record<SimpleKey, string>> = {
  atlassian: '#4c9aff',
  miro: '#ffd02f',
  paypal: '#60cdff',
  sentry: '#a99be0',
}

export function simpleMark(key: SimpleKey) {
  const { path, hex } = SIMPLE_ICONS[key]
  // `hex` comes without the "#", while the overrides include it.
  const brand = CONNECTOR_BRAND[key] ?? `#${hex}`
  // Ink marks skip both override tables. PayPal gets its own brand colour in light and #60cdff in
  // dark, while Intercom gets #1f8ded in both.
  const fill = INK_MARKS.includes(key)
    ? 'var(--text)'
    : `light-dark(${brand}, ${CONNECTOR_BRAND_DARK[key] ?? brand})`
  // The fill is a CSS value, so a change of theme recolours the mark without a new render.
  return () => (
    <MarkBox>
      <path d={path} style={{ fill }} />
    </MarkBox>
  )
}
