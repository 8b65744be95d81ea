/*
 * Mines texts for capitalised first names that stand beside a relation, or after a word such as
 * "with" or "tell".
 */
import { firstOfEach, isAskWord } from '../words.ts'

/**
 * Must stay a non-capturing group, since the name is read as the first group of each pattern.
 */
const RELATION =
  '(?:co-?founder|partner|wife|husband|boss|manager|friend|teammate|colleague|coworker|brother|sister|mom|dad|son|daughter|designer|engineer|assistant|investor|advisor|client|roommate)'
const NAME = '([A-Z][a-z]{2,12})\\b'
const PERSON_PATTERNS = [
  `\\b(?:[Mm]y|[Oo]ur)\\s+${RELATION}\\s+${NAME}`,
  `\\b(?:with|to|from|named|called|ask|tell|text|message|email|call)\\s+${NAME}(?=\\s+(?:about|on|and|re|regarding|today|tomorrow|yesterday|at|in|from)\\b|\\s*[,.])`,
  `\\b${NAME}\\s+(?:is|was)\\s+(?:my|our)\\s+${RELATION}\\b`,
].map((source) => new RegExp(source, 'g'))

/** Returns the first names that the texts mention. */
export function minePeople(texts: readonly string[], max = 60): string[] {
  // Names come out text by text, so the limit keeps those of the earliest texts.
  const matches = texts.flatMap((text) => PERSON_PATTERNS.flatMap((pattern) => [...text.matchAll(pattern)]))
  return firstOfEach(matches.map(([, name]) => name!).filter((name) => !isAskWord(name))).slice(0, max)
}
