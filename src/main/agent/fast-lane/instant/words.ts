/*
 * Splits text into comparable lower-case words and holds the word sets by which asks are refused
 * or trimmed.
 */
import { wordSet } from '../../../../shared/util/words.ts'

const CLAUSE_WORDS = wordSet(
  'and then but or so also plus after before when while if unless until because except',
)
const QUESTION_WORDS = wordSet("what what's whats which who who's whose where why how")
export const DEICTIC_WORDS = wordSet(
  'this that it these those them here there one last previous other same again',
)
export const NOT_A_NAME = wordSet('the my a an our your')

export const opensClauseOrQuestion = (word: string): boolean =>
  CLAUSE_WORDS.has(word) || QUESTION_WORDS.has(word)

/** Lower-case words. Apostrophes stay inside a word. */
export const askWords = (text: string): string[] =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .match(/[\p{L}\p{N}]+(?:'\p{L}+)?/gu) ?? []

/**
 * Curly apostrophes are straight by now, so either form of "Beacon's docs" gives "beacon" and
 * "docs".
 */
export const nameWords = (name: string): string[] => askWords(name).map((word) => word.replace(/'s$/, ''))
