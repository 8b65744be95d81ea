import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import { plural } from '../answers/set-noun.ts'

export type NamedEntry = Pick<ConnectorCatalogEntry, 'id' | 'name' | 'keywords'>

export const plainAsk = (ask: string): string => ask.toLowerCase().replace(/[‘’]/g, "'")

/** Numbers count as words: "issues from 2024" asks for less than all. */
export const askWords = (ask: string): string[] => ask.match(/[\p{L}\p{N}][\p{L}\p{N}']*/gu) ?? []

/** The words that name the service, also as "Linear's". */
export function serviceWords({ id, name, keywords = [] }: NamedEntry): Set<string> {
  const words = [id, name, ...keywords].flatMap((each) => askWords(plainAsk(each)))
  return new Set(words.flatMap((word) => [word, `${word}'s`]))
}

/** The words of the nouns, in singular and plural. */
export const nounWords = (nouns: readonly string[]): Set<string> =>
  new Set(
    nouns.flatMap((noun) => [noun, `${noun}s`, plural(noun)]).flatMap((each) => askWords(plainAsk(each))),
  )
