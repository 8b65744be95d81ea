import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { ANALYTICS_SERVICE_NAMED, READ_RULES } from './detect.ts'

/** Services without a rule here, whose names are no everyday words. */
const OTHER_SERVICES =
  'slack gmail asana gitlab figma miro intercom klaviyo attio netlify cloudflare webflow zapier typeform'
const SERVICE_WORD = phrase`\b${[
  ...READ_RULES.map(({ word }) => word.source),
  ...ANALYTICS_SERVICE_NAMED.map(([, service]) => service),
  ...OTHER_SERVICES.split(' '),
]}\b`
const SERVICE_WORDS = new RegExp(SERVICE_WORD, 'g')
/** "Visitors from GitHub in Mixpanel" asks for nothing in GitHub. */
const REFERRER = phrase`(\b(?:traffic|visitors?|visits|referr(?:ers?|als?)|clicks|sign-?ups?|came|coming)\b.*?) from ${SERVICE_WORD}`

export const namesSeveralServices = (ask: string): boolean =>
  new Set(ask.toLowerCase().replace(REFERRER, '$1').match(SERVICE_WORDS)).size > 1
