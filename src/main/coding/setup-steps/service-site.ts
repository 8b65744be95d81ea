import type { SetupStep } from '../../../shared/coding/setup-steps.ts'
import { CONNECTOR_CATALOG } from '../../../shared/connectors/catalog/catalog.ts'
import { domainOf } from '../../safety/outflow/places.ts'

/** Anybody can register "stripedashboard.com". */
const PAGE_WORD = /dashboard|console|portal|account|log-?in|sign-?in|keys?\b|api\b|support|settings/i

/** The domains of a service that Jarn can connect. */
function knownDomains(service: string): string[] {
  const named = service.toLowerCase()
  const row = CONNECTOR_CATALOG.find(({ name, keywords = [] }) =>
    [name, ...keywords].some((each) => `${named} `.startsWith(`${each.toLowerCase()} `)),
  )
  return row ? [domainOf(new URL(row.endpoint)), ...(row.sites ?? [])] : []
}

/**
 * The domain at which a step starts, unless it is evidently the service's own. An agent may have read a page that put a
 * foreign address under a known name, so only "stripe.com" for Stripe and "fly.io" for Fly.io need no question.
 */
export function foreignSite({ service, url }: Pick<SetupStep, 'service' | 'url'>): string {
  if (!url) return ''
  const domain = domainOf(new URL(url))
  const words = service.toLowerCase().match(/[a-z\d][a-z\d.-]*/g) ?? []
  const [first = ''] = words
  const own = [first, `${first}.com`, ...(PAGE_WORD.test(service) ? [] : [`${words.join('')}.com`])]
  return [...own, ...knownDomains(service)].includes(domain) ? '' : domain
}
