import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import { placeOf } from './ask-words.ts'

/** Whether an ask's words, as `topicWordsOf` returns them, hold one of what the service is about. */
export const touchesTopic = (words: string, { topicWords = [] }: ConnectorCatalogEntry): boolean =>
  topicWords.some((topic) => placeOf(words, topic) >= 0)
