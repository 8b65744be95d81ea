import { withoutDates } from './dated-text.ts'
import { rootsOf } from './keywords.ts'

/** How much a text tells of a fact. */
export type Retelling = 'all' | 'part' | null

/** Names and numbers, of which a sentence's first word, "I" and a title are none. */
const VALUES_RE = /(?<=\S\s+)["“(]*(?!(?:I|Dr|Mrs?|Ms|Prof)\b)[\p{Lu}\d]\S*/gu

const valuesIn = (fact: string) => rootsOf((fact.match(VALUES_RE) ?? []).join(' '))

export const hasNameOrNumber = (fact: string): boolean => valuesIn(withoutDates(fact)).size > 0

/**
 * Returns the check of one text. "part" is a fact's name or number, or the last word of a fact without one. "all" also
 * takes half of the fact's words: "what size are my shoes? 44" tells all of "My shoe size is 44".
 */
export function retellingOf(facts: readonly string[]): (text: string) => Retelling {
  const known = facts.map(withoutDates).map((fact) => {
    const words = [...rootsOf(fact)]
    const values = valuesIn(fact)
    const least = Math.max(Math.min(2, words.length), Math.ceil(words.length / 2))
    return { words, values: values.size > 0 ? [...values] : words.slice(-1), least }
  })
  return (text) => {
    const told = rootsOf(text)
    const isTold = (word: string) => told.has(word)
    const mentioned = known.filter(({ values }) => values.some(isTold))
    if (mentioned.some(({ words, least }) => words.filter(isTold).length >= least)) return 'all'
    return mentioned.length > 0 ? 'part' : null
  }
}
