import { phrase } from '../util/phrase-pattern.ts'

/** Verbs that approve the same act. */
const SYNONYMS = [
  ['delete', 'remove', 'trash', 'erase', 'bin', 'throw', 'get rid of'],
  ['publish', 'post'],
  ['submit', 'send'],
  ['complete', 'pay', 'pay for', 'buy', 'order', 'purchase', 'book'],
]
/** "Should I send this to example.com?" is also asked about buttons of these names. */
const SENDS = ['post', 'publish', 'share', 'comment', 'reply', 'merge', 'fire']
const LEAD_RE = phrase`^(?:(?:is it )?(?:ok|okay) to|(?:do you )?want me to|(?:should|shall|may|can) I) `

export const withSynonyms = (verbs: readonly string[]): string[] => [
  ...new Set([
    ...verbs,
    ...(verbs.includes('send') ? SENDS : []),
    ...SYNONYMS.filter((group) => group.some((verb) => verbs.includes(verb))).flat(),
  ]),
]

/** Reads a question such as "Okay to delete this?" or "Should I post or submit this to Mara?". */
export function askedBy(question: string): { verbs: string[] } {
  const asked = question.trim().replace(LEAD_RE, '').toLowerCase()
  const [, verb, other] = /^(\p{L}+)(?: or (\p{L}+))?/u.exec(asked) ?? []
  // "Refund her" approves the press of "Refund € 48".
  const [, ofLabel] = /^(?:complete|allow|proceed with) "(\p{L}+)/u.exec(asked) ?? []
  const isTrashed = /^move [^?"]* to the trash\?/.test(asked)
  return {
    verbs: withSynonyms(
      [verb, other, ofLabel, isTrashed ? 'trash' : undefined].filter((each) => each !== undefined),
    ),
  }
}
