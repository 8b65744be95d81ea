import type { SetupStep } from '../../../shared/coding/setup-steps.ts'
import { domainOf } from '../../safety/outflow/places.ts'

/**
 * The domain at which a step starts, unless it is evidently the service's own. An agent may have read a page that put a
 * foreign address under a known name, so only "stripe.com" for Stripe and "fly.io" for Fly.io need no question.
 */
export function foreignSite({ service, url }: Pick<SetupStep, 'service' | 'url'>): string {
  if (!url) return ''
  const domain = domainOf(new URL(url))
  const words = service.toLowerCase().match(/[a-z\d][a-z\d.-]*/g) ?? []
  const isOwn = words.some(
    (word, index) => word === domain || `${words.slice(0, index + 1).join('')}.com` === domain,
  )
  return isOwn ? '' : domain
}
