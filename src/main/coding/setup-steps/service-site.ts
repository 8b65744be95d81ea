import type { SetupStep } from '../../../shared/coding/setup-steps.ts'
import { domainOf } from '../../safety/outflow/places.ts'

/** Anybody can register "stripedashboard.com". */
const PAGE_WORD = /dashboard|console|portal|account|log-?in|sign-?in|keys?\b|api\b|support|settings/i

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
  return own.includes(domain) ? '' : domain
}
