import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { ANALYTICS_SERVICE_NAMED, READ_RULES } from './detect.ts'

/** What the readers of asks need of an entry of the connector catalog. */
export interface CatalogService {
  id: string
  name: string
  local?: boolean
}

const ANALYTICS_SERVICES = ANALYTICS_SERVICE_NAMED.map(([, service]) => service)
const NOT_A_SERVICE_WORD =
  'app store connect play docs drive calendar mail cloud analytics workspace the and for'
const COMMON_WORD_SERVICES = 'wise wave square polar mercury paddle box close front monday linear teams lemon'
const AMBIGUOUS_WORDS = new Set(`${NOT_A_SERVICE_WORD} ${COMMON_WORD_SERVICES}`.split(' '))

const SERVICE_WORD = phrase`\b${[...READ_RULES.map(({ word }) => word.source), ...ANALYTICS_SERVICES, 'slack', 'notion', 'linear', 'gmail']}\b`
const CONTAINER_RE = new RegExp(phrase`\b(in|on|from|inside) (?:my |our )?(${SERVICE_WORD})`, 'g')
const REFERRAL_NOUN = phrase`\b(?:traffic|visitors?|visits|referr(?:ers?|als?)|clicks|sign-?ups?|came|coming)\b`

/** Returns the service that an ask places its data in, or "". "Visitors from GitHub" places nothing in GitHub. */
export function containerServiceOf(text: string, analyticsService = ''): string {
  const isReferral = REFERRAL_NOUN.test(text)
  const words = [...text.matchAll(CONTAINER_RE)]
    .filter(([, preposition]) => !(isReferral && preposition === 'from'))
    .map(([, , word]) => word)
  return words.includes(analyticsService) ? analyticsService : (words[0] ?? '')
}

/** Of an ask about several services, returns the first clause that names one. Any other ask comes back unchanged. */
export function firstServiceClause(text: string): string {
  const clauses = text.split(/ ?(?:,|\b(?:and|also|plus)\b) /).filter((clause) => SERVICE_WORD.test(clause))
  const services = new Set(clauses.map((clause) => SERVICE_WORD.exec(clause)![0]))
  return services.size >= 2 ? clauses[0]! : text
}

export const namesSeveralServices = (text: string): boolean =>
  new Set(text.toLowerCase().match(new RegExp(SERVICE_WORD, 'g'))).size > 1

/** Returns the words that name a remote service and nothing else, sorted. */
export function remoteServiceWords(catalog: readonly CatalogService[]): string[] {
  const words = catalog
    .filter(({ local }) => !local)
    .flatMap(({ id, name }) => [id.toLowerCase(), ...(name.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? [])])
  return [...new Set([...ANALYTICS_SERVICES, ...words.filter((word) => !AMBIGUOUS_WORDS.has(word))])].sort()
}
