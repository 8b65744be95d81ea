import type { MemoryItem } from './item.ts'
import { tokenizeForScore } from './keywords.ts'

const ADDRESS_RE = /(?<![\w.%+-])[\w.%+-]+@(?:[a-z\d-]+\.)+[a-z]{2,}/gi
const ROLE_OVERLAP = 0.6

const addressesIn = (text: string): string[] => text.toLowerCase().match(ADDRESS_RE) ?? []
const domainOf = (address: string) => address.split('@')[1]
const roleWordsOf = (text: string) => tokenizeForScore(text.replace(ADDRESS_RE, ' '))

/** The ids of the items that give another mail address of the same domain for the role that the fact names. */
export function contradictedLearned(fact: string, items: readonly MemoryItem[]): string[] {
  const addresses = addressesIn(fact)
  const domains = addresses.map(domainOf)
  const role = roleWordsOf(fact)
  if (addresses.length === 0 || role.size < 2) return []
  return items
    .filter(({ text }) => {
      const others = addressesIn(text)
      if (others.some((other) => addresses.includes(other))) return false
      if (!others.some((other) => domains.includes(domainOf(other)))) return false
      const words = roleWordsOf(text)
      const shared = [...words].filter((word) => role.has(word)).length
      return shared / (words.size + role.size - shared) >= ROLE_OVERLAP
    })
    .map(({ id }) => id)
}
