import type { SetupStep } from '../../../shared/coding/setup-steps.ts'
import { CONNECTOR_CATALOG } from '../../../shared/connectors/catalog/catalog.ts'
import { matchesHostSuffix } from '../../safety/gate/facts/hosts.ts'
import { domainOf } from '../../safety/outflow/places.ts'

/** Anybody can register "stripedashboard.com". */
const PAGE_WORD = /dashboard|console|portal|account|log-?in|sign-?in|keys?\b|api\b|support|settings/i

/** Where anybody can publish pages, so that only single hosts are the service's own. */
const OPEN_DOMAIN = 'google.com'
const GOOGLE_HOSTS = `console.cloud.google.com cloud.google.com console.firebase.google.com firebase.google.com
  accounts.google.com analytics.google.com aistudio.google.com developers.google.com`

/** The hosts of services whose names don't tell them, by the beginning of the name. */
const SERVICE_HOSTS: readonly [name: RegExp, hosts: string][] = [
  [/^(?:google|gcp|firebase|gemini)\b/i, GOOGLE_HOSTS],
  [/^(?:aws|amazon)\b/i, 'aws.amazon.com'],
  [/^(?:apple|app store connect|testflight)\b/i, 'developer.apple.com appstoreconnect.apple.com'],
  [/^(?:expo|eas)\b/i, 'expo.dev'],
  [/^fly\b/i, 'fly.io'],
  [/^hugging ?face\b/i, 'huggingface.co'],
  [/^neon\b/i, 'neon.tech'],
  [/^npm\b/i, 'npmjs.com'],
  [/^plausible\b/i, 'plausible.io'],
  [/^sentry\b/i, 'sentry.io'],
]

const knownHosts = (service: string): string[] =>
  SERVICE_HOSTS.flatMap(([name, hosts]) => (name.test(service) ? hosts.split(/\s+/) : []))

/** The domains of a service that Jarn can connect. */
function knownDomains(service: string): string[] {
  const named = service.toLowerCase()
  const row = CONNECTOR_CATALOG.find(({ name, keywords = [] }) =>
    [name, ...keywords].some((each) => `${named} `.startsWith(`${each.toLowerCase()} `)),
  )
  return row ? [domainOf(new URL(row.endpoint)), ...(row.sites ?? [])] : []
}

/**
 * The site at which a step starts, unless it is evidently the service's own. An agent may have read a page that put a
 * foreign address under a known name, so only "stripe.com" for Stripe and "fly.io" for Fly.io need no question.
 */
export function foreignSite({ service, url }: Pick<SetupStep, 'service' | 'url'>): string {
  if (!url) return ''
  const { hostname } = new URL(url)
  if (knownHosts(service.trim()).some((host) => matchesHostSuffix(hostname, host))) return ''
  const domain = domainOf(new URL(url))
  if (domain === OPEN_DOMAIN) return hostname
  const words = service.toLowerCase().match(/[a-z\d][a-z\d.-]*/g) ?? []
  const [first = ''] = words
  const own = [first, `${first}.com`, ...(PAGE_WORD.test(service) ? [] : [`${words.join('')}.com`])]
  return [...own, ...knownDomains(service)].includes(domain) ? '' : domain
}
