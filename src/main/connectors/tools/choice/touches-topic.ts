import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import { placeOf, topicWordsOf } from './ask-words.ts'

/** Whether a text holds one of the words of what the service is about. */
export function touchesTopic(text: string, { topicWords = [] }: ConnectorCatalogEntry): boolean {
  const words = topicWordsOf(text)
  return topicWords.some((topic) => placeOf(words, topic) >= 0)
}
