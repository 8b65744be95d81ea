/*
 * Finds likely names in free text by spelling and capitals, without a dictionary of names. Each
 * word is judged by itself and as the start of a run of capitalised words, and both results add
 * weight to the same count. The start of a sentence is tracked, because a capital there is weaker
 * evidence.
 */
import { wordsOf } from '../../../../shared/speech/word-count.ts'
import { cleanVocabularyTerm, VOCABULARY_MAX } from '../../../../shared/voice/vocabulary-term.ts'
import { isAskWord, isCommonWord } from '../words.ts'
import { looksNonDictionary } from './non-dictionary.ts'

const RUN_MAX_WORDS = 4
const CAPITALISED_RE = /^[A-Z](?:[a-z]*|[A-Za-z]*[A-Z][A-Za-z]*)$/

/**
 * Strips punctuation from both ends but keeps what is inside, so "(Karl)," gives "Karl" and
 * "post-hog" stays whole.
 */
const coreOf = (word: string) => /[A-Za-z\d](?:.*[A-Za-z\d])?/.exec(word)?.[0] ?? ''
const isNameWord = (core: string) => CAPITALISED_RE.test(core) && !isCommonWord(core)

function capitalisedRun(words: string[]): string[] {
  const run: string[] = []
  for (const word of words) {
    if (!isNameWord(coreOf(word))) break
    run.push(coreOf(word))
    // Punctuation after a name closes the run, so names in a comma-separated list are not joined
    // into one.
    if (/[.!?;:,]$/.test(word)) break
  }
  return run
}

/** Returns the names in the texts, the most frequent first. */
export function mineEntities(texts: readonly string[], max = VOCABULARY_MAX): string[] {
  const counted = new Map<string, { term: string; weight: number }>()
  function count(candidate: string, weight: number) {
    // The first cleaned spelling is kept, and later ones that differ only in case add to its
    // weight.
    const term = counted.get(candidate.toLowerCase())?.term ?? cleanVocabularyTerm(candidate)
    if (!term) return
    const key = term.toLowerCase()
    counted.set(key, { term, weight: weight + (counted.get(key)?.weight ?? 0) })
  }

  for (const words of texts.map(wordsOf)) {
    let atSentenceStart = true
    for (const [at, word] of words.entries()) {
      const core = coreOf(word)
      if (!isAskWord(core)) {
        // Unusual spelling weighs 1 anywhere. An ordinary capitalised word weighs 0.5 and only
        // inside a sentence, as Karl does in "My friend Karl likes tea".
        if (looksNonDictionary(core)) count(core, 1)
        else if (!atSentenceStart && /^[A-Z][a-z]{2,}$/.test(core)) count(core, 0.5)
      }
      const run = capitalisedRun(words.slice(at, at + RUN_MAX_WORDS))
      // In "Check Gmail", the first word is what to do.
      const startsWithVerb = atSentenceStart && isAskWord(core)
      if (run.length > 1 && !startsWithVerb) count(run.join(' '), atSentenceStart ? 0.5 : 1)
      // A token without letters or digits, such as a dash, also makes the next word a sentence
      // start.
      atSentenceStart = !core || /[.!?;:]$/.test(word)
    }
  }
  // Equal weights fall back to alphabetical order, which keeps the result stable.
  return [...counted.values()]
    .sort((a, b) => b.weight - a.weight || a.term.localeCompare(b.term))
    .slice(0, max)
    .map(({ term }) => term)
}
