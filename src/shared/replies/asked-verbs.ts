import { phrase } from '../util/phrase-pattern.ts'

/** Verbs that approve the same act. */
const SYNONYMS = [
  ['delete', 'remove', 'trash', 'erase'],
  ['publish', 'post'],
  ['pay', 'pay for', 'buy', 'order'],
]
const LEAD_RE = phrase`^(?:(?:is it )?(?:ok|okay) to|(?:do you )?want me to|(?:should|shall|may|can) I) `

export const withSynonyms = (verbs: readonly string[]): string[] => [
  ...new Set([...verbs, ...SYNONYMS.filter((group) => group.some((verb) => verbs.includes(verb))).flat()]),
]

/** Returns the verb of a question such as "Okay to delete this?" or "Send it to Mara?", with its synonyms. */
export function verbsAsked(question: string): string[] {
  const [, verb] = /^(\p{L}+)\b/u.exec(question.trim().replace(LEAD_RE, '').toLowerCase()) ?? []
  return verb ? withSynonyms([verb]) : []
}
