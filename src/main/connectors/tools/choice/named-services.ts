import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { placeOf, spacedWords, topicWordsOf } from './ask-words.ts'

/** Words that say nothing about which service is meant. */
const GENERIC_KEYWORDS = wordSet('file files document')
/** Names of services that are also common words. */
const COMMON_WORDS = wordSet(
  'monday linear close square box render wise mercury neon ramp railway polar sanity front teams',
)
/** "On monday" and "from monday" mean the day. */
const BEFORE_NAME = /(?: in| into| using| via| my| our| through| connected) $/
const BEFORE_NAME_NOT_DAY = /(?: on| from| to| with| at| check| open| search| ask) $/

/** Whether a common word stands for the service: "in linear", "linear issues", "ask Linear", but not "on monday". */
function meansService(
  word: string,
  place: number,
  words: string,
  text: string,
  topics: readonly string[],
): boolean {
  const before = words.slice(0, place + 1)
  if (BEFORE_NAME.test(before)) return true
  const after = words.slice(place + 1 + word.length)
  if (topics.some((topic) => placeOf(after, topic) === 0)) return true
  if (word === 'monday') return false
  const capitalised = word.charAt(0).toUpperCase() + word.slice(1)
  return BEFORE_NAME_NOT_DAY.test(before) || new RegExp(`[a-z,] ${capitalised}\\b`).test(text)
}

/** Returns where a text first names the service, counted in its words as `spacedWords` gives them, or -1. */
export function namedAt(
  text: string,
  { id, name, keywords = [], topicWords = [] }: ConnectorCatalogEntry,
): number {
  const words = spacedWords(text)
  const places = [id, name, ...keywords]
    .filter((each) => !GENERIC_KEYWORDS.has(each.toLowerCase()))
    .flatMap((each) => {
      const place = words.indexOf(spacedWords(each))
      const word = each.toLowerCase()
      if (place < 0 || (COMMON_WORDS.has(word) && !meansService(word, place, words, text, topicWords)))
        return []
      return place
    })
  return places.length > 0 ? Math.min(...places) : -1
}

/** Whether a text holds one of the words of what the service is about. */
export function touchesTopic(text: string, { topicWords = [] }: ConnectorCatalogEntry): boolean {
  const words = topicWordsOf(text)
  return topicWords.some((topic) => placeOf(words, topic) >= 0)
}
